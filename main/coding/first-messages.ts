import { join } from 'node:path'
import { readTextOf } from '../../node/files'
import { updateRecordAtomic } from '../../node/write-file-atomic'
import { parseRecord, textOrNull } from '../../shared/json'
import { accountDataRoot, ensureAccountDataRoot } from '../home/brisel-home'

/** What people wrote to begin tasks of the coding tool, by the tasks' ids, until the tool has taken it. */
const FILE = 'coding-tool-messages.json'

export const keepFirstMessage = (taskId: string, text: string): Promise<void> =>
  updateRecordAtomic(join(ensureAccountDataRoot(), FILE), (all) => ({ ...all, [taskId]: text }))

/** Since this program began: the page can still offer them. */
const taken = new Set<string>()

/**
 * What the tool has yet to hear of a task, or null.
 *
 * @param given by the page, which knows it as long as its window stands
 */
export function untakenMessage(taskId: string, given = ''): string | null {
  const all = parseRecord(readTextOf(join(accountDataRoot(), FILE)) ?? '')
  return textOrNull(all?.[taskId]) ?? (taken.has(taskId) ? null : textOrNull(given))
}

export async function forgetFirstMessage(taskId: string): Promise<void> {
  taken.add(taskId)
  if (untakenMessage(taskId) === null) return
  await updateRecordAtomic(join(accountDataRoot(), FILE), (all) =>
    Object.fromEntries(Object.entries(all).filter(([id]) => id !== taskId)),
  )
}
