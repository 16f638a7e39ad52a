/** What the chat says of a message to a running turn. */

/** The texts under `chatView.addon` of the chat. */
export type AddonStateKey = 'sending' | 'added' | 'withdrawing' | 'read' | 'returned'
export interface AddonStateView {
  readonly key: AddonStateKey
  /** Whether the person may move it back to the queue. */
  readonly canMove: boolean
}

export function addonStateView(state: string): AddonStateView {
  switch (state) {
    case 'sending':
    case 'withdrawing':
    case 'read':
    case 'returned':
      return { key: state, canMove: false }
    case 'withdrawn':
      return { key: 'returned', canMove: false }
    default:
      return { key: 'added', canMove: state === 'added' }
  }
}

/** The texts under `chatView.addon.queued` of the chat. */
export type QueuedReasonKey =
  | 'separate'
  | 'unsure'
  | 'unchecked'
  | 'unavailable'
  | 'files'
  | 'notRead'

const QUEUED_REASONS: ReadonlyMap<string, QueuedReasonKey> = new Map([
  ['next_task', 'separate'],
  ['low_confidence', 'unsure'],
  ['tavik', 'unsure'],
  ['tavik_off', 'unchecked'],
  ['tavik_error', 'unchecked'],
  ['tavik_timeout', 'unchecked'],
  ['attachments', 'files'],
  ['returned', 'notRead'],
])

/** Why a message waits, where that is worth a hint. */
export function queuedReasonKey(reason: string | null | undefined): QueuedReasonKey | null {
  if (!reason || reason === 'empty' || reason === 'moved') return null
  return QUEUED_REASONS.get(reason) ?? 'unavailable'
}
