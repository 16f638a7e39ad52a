import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { refuse, type Reply } from '../../node/http/replies'

/** A network drive may have to wake up first. */
const PATIENCE_MS = 10_000

const answers = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => true,
  )

/**
 * Answers a question about a folder only if its disk does. A browser waits for six answers at a time: as many
 * folders on a drive that is gone would keep it from asking anything else.
 */
export function openReach(look = answers, patienceMs = PATIENCE_MS) {
  const looking = new Map<string, Promise<boolean>>()
  return async (folder: string, answer: () => Promise<Reply>): Promise<Reply> => {
    const known = looking.get(folder)
    const found = known ?? look(folder).finally(() => looking.delete(folder))
    if (!known) looking.set(folder, found)
    const isThere = await Promise.race([found, wait(patienceMs, false, { ref: false })])
    return isThere ? answer() : refuse(504, 'The disk with these files doesn’t answer.')
  }
}

export const withinReach = openReach()
