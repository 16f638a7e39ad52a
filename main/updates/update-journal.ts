import { IPC } from '../../shared/ipc-channels'
import type { UpdateJournalEntry } from '../../shared/ipc-records'
import { answer } from '../system/ipc'

/** Outcomes of updates, for the page to report. This build makes none. */
export function registerUpdateJournalHandlers(): void {
  answer(IPC.UPDATE_JOURNAL_DRAIN, () => [])
  answer(IPC.UPDATE_JOURNAL_ACK, () => {})
}

export const recordUpdatePhase = (
  _outcome: Omit<UpdateJournalEntry, 'id' | 'at' | 'buildKind'>,
): void => {}
