import type { UpdateJournalEntry } from '../../shared/ipc-records'

/** Notes an outcome, for the page to report. This build makes none. */
export const recordUpdatePhase = (
  _outcome: Omit<UpdateJournalEntry, 'id' | 'at' | 'buildKind'>,
): void => {}
