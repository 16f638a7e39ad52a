import { dirname, resolve } from 'node:path'
import type { FolderPick } from '../../shared/ipc-records'
import { texts } from '../system/language'
import { messageOf } from '../../node/fetch-error'
import { personsHome } from '../../shell/os/run'

/** The next folder is most often a neighbour of the last one. */
export const folderPickerDefaultPath = (lastPicked: string | null, home: string): string =>
  lastPicked === null ? home : dirname(lastPicked)

export type PickFolder = (options: {
  readonly title: string
  readonly start: string
}) => Promise<string | null>

let lastPicked: string | null = null

/** Asks for a folder. `pick` is null while there is no window to ask in. */
export async function pickCodeFolder(pick: PickFolder | null): Promise<FolderPick> {
  if (!pick) return { ok: false, reason: 'window unavailable' }
  const start = folderPickerDefaultPath(lastPicked, personsHome())
  try {
    const picked = await pick({ title: texts()('chooseFolder'), start })
    if (!picked) return { ok: false, cancelled: true }
    lastPicked = resolve(picked)
    return { ok: true, path: lastPicked }
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}
