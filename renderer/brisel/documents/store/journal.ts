import { isRecord } from '../../../../shared/json'
import { organizationRecord } from '../../../lib/organization/organization-storage'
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

const lockOf = (clientId: string): string => `${PREFIX}.${clientId}`

const isStep = (value: unknown): value is Step => isRecord(value) && isRecord(value['op'])

const readBatches = (value: unknown): readonly UnsavedBatch[] =>
  (Array.isArray(value) ? value : []).filter(isRecord).map(({ steps, tab }) => ({
    steps: Array.isArray(steps) ? steps.filter(isStep) : [],
    tab: typeof tab === 'string' ? tab : null,
  }))

/** A window holds its lock for as long as it lives. What belongs to a free one was left behind. */
const holdLock = (clientId: string): void =>
  void navigator.locks?.request(lockOf(clientId), () => new Promise(() => undefined))

async function isLeftBehind(clientId: string): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {}
  return !held.some(({ name }) => name === lockOf(clientId))
}

const recordOf = (documentId: string, clientId: string) =>
  organizationRecord(`${PREFIX}.${documentId}.${clientId}`)

/** The clients that left a record of this document, by the names under which records are kept. */
function clientsWithRecords(documentId: string): readonly string[] {
  const beginning = `${PREFIX}.${documentId}.`
  try {
    return Object.keys(localStorage).flatMap((key) => {
      const at = key.indexOf(beginning)
      const client = at < 0 ? undefined : /^client_\w+/.exec(key.slice(at + beginning.length))?.[0]
      return client ? [client] : []
    })
  } catch {
    return []
  }
}

export function openJournal(documentId: string, clientId: string): Journal {
  const own = recordOf(documentId, clientId)
  let isEmpty = true
  let holdsLock = false
  return {
    keep(unsaved) {
      if (unsaved.length === 0) {
        if (!isEmpty) own.remove()
        isEmpty = true
        return
      }
      if (!holdsLock) holdLock(clientId)
      holdsLock = true
      isEmpty = false
      own.write({ batches: unsaved.map(({ steps, tab }) => ({ steps, tab })) })
    },
    async takeOver() {
      const found: UnsavedBatch[] = []
      for (const client of clientsWithRecords(documentId)) {
        if (client === clientId || !(await isLeftBehind(client))) continue
        const record = recordOf(documentId, client)
        found.push(...readBatches(record.read('batches')))
        record.remove()
      }
      return found
    },
  }
}
