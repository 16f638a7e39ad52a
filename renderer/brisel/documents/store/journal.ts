import { asList, isRecord, recordsOf } from '../../../../shared/json'
import { pageRecords } from '../../../lib/drafts/page-records'
import { lastingRecord } from '../../../lib/organization/organization-storage'
import type { Batch, Step } from './batch'

/** A change as it is kept for the next start. */
export type UnsavedBatch = Pick<Batch, 'steps' | 'tab'>

/** Keeps what is not saved yet where a closed window, or a killed app, cannot take it along. */
export interface Journal {
  readonly keep: (unsaved: readonly UnsavedBatch[]) => void
  /** What earlier windows left behind. It is this window's from then on. */
  readonly takeOver: () => Promise<readonly UnsavedBatch[]>
}

const PREFIX = 'brisel.unsavedDocEdits'

const isStep = (value: unknown): value is Step => isRecord(value) && isRecord(value['op'])

const readBatches = (value: unknown): readonly UnsavedBatch[] =>
  recordsOf(value).map(({ steps, tab }) => ({
    steps: asList(steps).filter(isStep),
    tab: typeof tab === 'string' ? tab : null,
  }))

export function openJournal(documentId: string, clientId: string): Journal {
  const { own, holdLock, takeOver } = pageRecords(
    `${PREFIX}.${documentId}.`,
    clientId,
    lastingRecord,
  )
  let isEmpty = true
  let isKept = false
  let holdsLock = false
  const forget = () => {
    if (!isEmpty || !isKept) return
    own.remove()
    isKept = false
  }
  const keep = (unsaved: readonly UnsavedBatch[]) => {
    isEmpty = unsaved.length === 0
    if (isEmpty) {
      // What was being typed may become a change in the same moment, and the app may end between the two.
      queueMicrotask(forget)
      return
    }
    if (!holdsLock) holdLock()
    holdsLock = true
    isKept = true
    own.write({ batches: unsaved.map(({ steps, tab }) => ({ steps, tab })) })
  }
  return {
    keep,
    async takeOver() {
      const found: UnsavedBatch[] = []
      await takeOver((left) => {
        const batches = readBatches(left.read('batches'))
        found.push(...batches)
        // It is kept here before it is forgotten there.
        keep([...readBatches(own.read('batches')), ...batches])
      })
      return found
    },
  }
}
