import { join } from 'node:path'
import { readTextOf } from '../../node/files'
import { updateRecordAtomic } from '../../node/write-file-atomic'
import { parseRecord, textOrNull } from '../../shared/json'
import { accountDataRoot, ensureAccountDataRoot } from '../home/brisel-home'

/** What people wrote to begin tasks of the coding tool, by the tasks' ids, until the tool has taken it. */
const FILE = 'coding-tool-messages.json'

export const keepFirstMessage = (taskId: string, text: string): Promise<void> =>
  updateRecordAtomic(join(ensureAccountDataRoot(), FILE), (all) => ({ ...all, [taskId]: text }))

/** Null where the tool has it, or the task is from before these were kept. */
export function untakenMessage(taskId: string): string | null {
  const all = parseRecord(readTextOf(join(accountDataRoot(), FILE)) ?? '')
  return textOrNull(all?.[taskId])
}

export async function forgetFirstMessage(taskId: string): Promise<void> {
  if (untakenMessage(taskId) === null) return
  await updateRecordAtomic(join(accountDataRoot(), FILE), (all) =>
    Object.fromEntries(Object.entries(all).filter(([id]) => id !== taskId)),
  )
}
