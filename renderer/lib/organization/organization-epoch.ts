import { isRecord, parseJson } from '../../../shared/json'

/**
 * A change of the active organisation is announced to every tab of this browser by one record.
 * The id of the last finished change is the epoch: what a page keeps for an organisation belongs to
 * the epoch in which the page was loaded.
 */
export const TRANSITION_KEY = 'vekko.organizationTransition'

interface RecordFields {
  readonly version: 1
  readonly id: string
  /** Who changed organisation. */
  readonly subject: string | null
  readonly startedAt: number
}
/** A finished change: tabs of older epochs must reload. */
export interface ReloadRecord extends RecordFields {
  readonly phase: 'reload'
}
/** An announced change. Until it is finished the change before it stays in force. */
export interface PendingRecord extends RecordFields {
  readonly phase: 'pending'
  readonly previousReload: ReloadRecord | null
}
export type TransitionRecord = PendingRecord | ReloadRecord

function fieldsOf(value: unknown): RecordFields | null {
  if (!isRecord(value)) return null
  const { id, subject, startedAt } = value
  if (typeof id !== 'string' || !/^[\w-]{1,128}$/.test(id)) return null
  if (typeof startedAt !== 'number') return null
  return { version: 1, id, subject: typeof subject === 'string' ? subject : null, startedAt }
}

export function parseTransition(text: string | null): TransitionRecord | null {
  const value = parseJson(text ?? '')
  const fields = fieldsOf(value)
  if (!isRecord(value) || !fields || value['version'] !== 1) return null
  if (value['phase'] === 'reload') return { ...fields, phase: 'reload' }
  if (value['phase'] !== 'pending') return null
  const previous = fieldsOf(value['previousReload'])
  return {
    ...fields,
    phase: 'pending',
    previousReload: previous && { ...previous, phase: 'reload' },
  }
}

let storageWorks = true
/** Serves alone once storage has failed. */
let held: TransitionRecord | null = null

export function readTransition(): TransitionRecord | null {
  if (!storageWorks) return held
  try {
    held = parseTransition(localStorage.getItem(TRANSITION_KEY))
  } catch {
    storageWorks = false
    held = null
  }
  return held
}

/** Holds what another tab wrote. */
export function noteTransition(text: string | null): TransitionRecord | null {
  held = parseTransition(text)
  return held
}

/** False when storage did not keep it. The other tabs then do not know. */
export function writeTransition(record: TransitionRecord): boolean {
  held = record
  try {
    localStorage.setItem(TRANSITION_KEY, JSON.stringify(record))
    const kept = parseTransition(localStorage.getItem(TRANSITION_KEY))
    storageWorks = kept?.id === record.id && kept.phase === record.phase
  } catch {
    storageWorks = false
  }
  return storageWorks
}

export function removeTransition(): void {
  held = null
  try {
    localStorage.removeItem(TRANSITION_KEY)
  } catch {
    storageWorks = false
  }
}

export const epochOf = (record: TransitionRecord | null): string | null =>
  record?.phase === 'pending' ? (record.previousReload?.id ?? null) : (record?.id ?? null)

export const currentOrganizationEpoch = (): string | null => epochOf(readTransition())

/** The epoch that this page was loaded in. Only a reload moves a page on. */
export const PAGE_EPOCH = currentOrganizationEpoch()

/** Whether what this page keeps still belongs to the organisation in force. */
export const isPageCurrent = (): boolean => currentOrganizationEpoch() === PAGE_EPOCH

export const scopedStorageKey = (base: string, epoch: string | null): string =>
  epoch === null ? base : `${base}:organization:${encodeURIComponent(epoch)}`
