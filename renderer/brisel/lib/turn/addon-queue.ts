/**
 * Messages that a person writes while the agent works. Each is offered to the running turn, which
 * takes it in, or it waits in the queue until that turn has ended.
 */
import type { JsonRecord } from '../../../../shared/json'
import { isRecord, isText } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { isTemporaryId } from '../../../lib/temporary-id'
import { randomText } from '../random-text'
import { textOf } from '../records'
import type {
  AddonDecider,
  AddonState,
  AddonStep,
  AddonStepData,
  DisplayMessage,
  MessageAttachment,
  QueuedMessage,
  TurnStep,
} from './types'

/** What came of an offer that can no longer change. */
const FINAL_STATES: readonly AddonState[] = ['read', 'returned', 'withdrawn']

export const isAddonStep = (step: TurnStep): step is AddonStep => step.badge === 'Addon'

/** Some servers number their ids. */
const idText = (value: unknown): string | null => textOf(value) || null

function readDecider(value: unknown): AddonDecider | null {
  const decider = idText(value)
  return decider === null || decider === 'user' ? decider : 'tavik'
}

// --- Keys of this window --------------------------------------------------------------------

/** The server takes a key of ours only in this form. */
export const isAddonKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value)

export const makeAddonLocalKey = (): string => `a_${Date.now().toString(36)}_${randomText(8)}`

const OWN_KEYS = 'vekko.ownAddonKeys'

/**
 * The keys and ids of what this window offered, by conversation. Only those may be taken back, and
 * only this window puts them back in its queue: also when it was loaded anew while the turn ran.
 */
const ownKeys = new Map<string, readonly string[]>(readOwnKeys())

function readOwnKeys(): readonly (readonly [string, readonly string[]])[] {
  const stored = readStoredJson(OWN_KEYS, 'sessionStorage')
  return Object.entries(isRecord(stored) ? stored : {}).map(([id, keys]) => [
    id,
    Array.isArray(keys) ? keys.filter(isText) : [],
  ])
}

const keepOwnKeys = (): void =>
  void writeStored(OWN_KEYS, JSON.stringify(Object.fromEntries(ownKeys)), 'sessionStorage')

export function registerOwnAddonKey(key: unknown, conversationId = ''): void {
  const text = idText(key)
  if (text === null) return
  ownKeys.set(conversationId, [...(ownKeys.get(conversationId) ?? []), text])
  keepOwnKeys()
}

export function isOwnAddonKey(key: unknown): boolean {
  const text = idText(key)
  return text !== null && [...ownKeys.values()].some((keys) => keys.includes(text))
}

export function forgetOwnAddonKeys(conversationId = ''): void {
  if (ownKeys.delete(conversationId)) keepOwnKeys()
}

// --- Offering a message ---------------------------------------------------------------------

export type AddonRefusal =
  | 'empty'
  | 'attachments'
  | 'no_conversation'
  | 'no_live_stream'
  | 'turn_ending'
export type AddonEligibility =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: AddonRefusal }

export interface AddonSituation {
  readonly conversationId: string | null | undefined
  readonly text: string
  readonly attachments: readonly MessageAttachment[]
  readonly hasLiveStream: boolean
  readonly isTurnEnding: boolean
}

/** Whether a message may be offered to the running turn at all. */
export function addonEligibility(situation: AddonSituation): AddonEligibility {
  const { conversationId, text, attachments, hasLiveStream, isTurnEnding } = situation
  if (text.trim() === '') return { ok: false, reason: 'empty' }
  if (attachments.length > 0) return { ok: false, reason: 'attachments' }
  if (!conversationId || isTemporaryId(conversationId)) {
    return { ok: false, reason: 'no_conversation' }
  }
  if (!hasLiveStream) return { ok: false, reason: 'no_live_stream' }
  return isTurnEnding ? { ok: false, reason: 'turn_ending' } : { ok: true }
}

/** Such a message asks for work on a document, which the running turn was not started for. */
export function holdsDocumentRequest({
  output,
  docContext,
}: Pick<QueuedMessage, 'output' | 'docContext'>): boolean {
  return Boolean(output || docContext?.request || docContext?.selection)
}

export type AddonResult =
  | { readonly action: 'added'; readonly addonId: string; readonly decidedBy: AddonDecider }
  /** Unclear: the server may have taken the message all the same. */
  | { readonly action: 'queue'; readonly reason: string; readonly unclear: boolean }

export function mapAddonResult(answer: unknown): AddonResult {
  const { status, addon_id: id, decided_by: by, reason } = isRecord(answer) ? answer : {}
  const addonId = idText(id)
  if (status === 'added' && addonId !== null) {
    return { action: 'added', addonId, decidedBy: readDecider(by) ?? 'tavik' }
  }
  switch (status) {
    case 'queued':
      return { action: 'queue', reason: idText(reason) ?? 'tavik', unclear: false }
    case 'not_found':
    case 'unsupported':
      return { action: 'queue', reason: status, unclear: false }
    case 'timeout':
    case 'error':
      return { action: 'queue', reason: status, unclear: true }
    default:
      return { action: 'queue', reason: 'unknown', unclear: true }
  }
}

// --- What the chat says of it ---------------------------------------------------------------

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

// --- The steps of a turn --------------------------------------------------------------------

interface AddonEvent {
  readonly state: unknown
  readonly addonId: string | null
  readonly localKey: string | null
  readonly text: string
  readonly decidedBy: AddonDecider | null
  readonly isRevert: boolean
}

const readEvent = (event: JsonRecord): AddonEvent => ({
  state: event.state,
  addonId: idText(event.addon_id),
  localKey: idText(event.local_key),
  text: typeof event.text === 'string' ? event.text : '',
  decidedBy: readDecider(event.decided_by),
  isRevert: event.revert === true,
})

function makeStep(key: string, data: AddonStepData, at: number | null): AddonStep {
  return {
    id: `addon-${key}`,
    label: '',
    badge: 'Addon',
    icon: null,
    status: 'completed',
    startedAt: at,
    completedAt: at,
    data,
    output: null,
    result: null,
  }
}

const withData = (step: AddonStep, data: Partial<AddonStepData>): AddonStep => ({
  ...step,
  data: { ...step.data, ...data },
})

type IsOwn = (key: unknown) => boolean

/** The steps after a `response.addon` event; the same list when it changes nothing. */
export function applyAddonEvent(
  steps: readonly TurnStep[],
  event: JsonRecord,
  at: number,
  isOwn: IsOwn = isOwnAddonKey,
): readonly TurnStep[] {
  const read = readEvent(event)
  return markOwn(applyState(steps, read, at, isOwn), read, isOwn)
}

function applyState(
  steps: readonly TurnStep[],
  event: AddonEvent,
  at: number,
  isOwn: IsOwn,
): readonly TurnStep[] {
  const { state, addonId, localKey } = event
  const addons = steps.filter(isAddonStep)
  const byId = addonId === null ? undefined : addons.find((s) => s.data.addon_id === addonId)
  const byKey = localKey === null ? undefined : addons.find((s) => s.data.local_key === localKey)
  const target = byId ?? byKey

  switch (state) {
    case 'sending':
      if (byKey || localKey === null || !isOwn(localKey)) return steps
      return append(steps, event, state, at)
    case 'discarded':
      return byKey?.data.state === 'sending' ? steps.filter((step) => step !== byKey) : steps
    case 'added': {
      if (!target) return addonId === null ? steps : append(steps, event, state, at)
      const rest = byId && byKey && byId !== byKey ? steps.filter((step) => step !== byKey) : steps
      return replace(rest, target, addedData(target.data, event))
    }
    case 'read':
    case 'returned':
    case 'withdrawn':
      if (!target) return append(steps, event, state, at)
      if (FINAL_STATES.includes(target.data.state)) return steps
      return replace(steps, target, { state, ...missingIds(target.data, event) })
    case 'withdrawing':
      return target?.data.state === 'added' ? replace(steps, target, { state }) : steps
    default:
      return steps
  }
}

function append(
  steps: readonly TurnStep[],
  { addonId, localKey, text, decidedBy }: AddonEvent,
  state: AddonState,
  at: number,
): readonly TurnStep[] {
  const key = addonId ?? localKey
  if (key === null || text === '') return steps
  const data = { addon_id: addonId, local_key: localKey, text, state, decided_by: decidedBy }
  return [...steps, makeStep(key, data, at)]
}

function replace(
  steps: readonly TurnStep[],
  target: AddonStep,
  data: Partial<AddonStepData>,
): readonly TurnStep[] {
  if (Object.keys(data).length === 0) return steps
  return steps.map((step) => (step === target ? withData(target, data) : step))
}

/** "Added" settles an offer, or takes back a move to the queue that failed. */
function addedData(data: AddonStepData, event: AddonEvent): Partial<AddonStepData> {
  const isSettled = data.state === 'sending' || (data.state === 'withdrawing' && event.isRevert)
  return {
    ...(isSettled && { state: 'added', decided_by: event.decidedBy ?? data.decided_by }),
    ...missingIds(data, event),
  }
}

const missingIds = (
  data: AddonStepData,
  { addonId, localKey }: AddonEvent,
): Partial<AddonStepData> => ({
  ...(data.addon_id === null && addonId !== null && { addon_id: addonId }),
  ...(data.local_key === null && localKey !== null && { local_key: localKey }),
})

function markOwn(
  steps: readonly TurnStep[],
  { addonId, localKey }: AddonEvent,
  isOwn: IsOwn,
): readonly TurnStep[] {
  if (![addonId, localKey].some((key) => key !== null && isOwn(key))) return steps
  const step = steps.find(
    (candidate): candidate is AddonStep =>
      isAddonStep(candidate) &&
      ((addonId !== null && candidate.data.addon_id === addonId) ||
        (localKey !== null && candidate.data.local_key === localKey)),
  )
  return step && !step.data.own ? replace(steps, step, { own: true }) : steps
}

// --- What goes back to the queue ------------------------------------------------------------

export interface ReturnedAddon {
  readonly addonId: string
  readonly keys: readonly string[]
  readonly text: string
  readonly reason: 'returned' | 'moved'
}

/** A set of keys, however the caller keeps it. */
export interface KeySet {
  readonly has: (key: string) => boolean
}

/** The messages of this window that the turn did not read, each once. */
export function collectReturnedAddons(
  steps: readonly TurnStep[],
  handled: KeySet,
  isOwn: IsOwn,
  withdrawRequested: KeySet,
): readonly ReturnedAddon[] {
  return steps.filter(isAddonStep).flatMap(({ data }) => {
    const keys = [data.addon_id, data.local_key].filter((key) => key !== null)
    const [addonId] = keys
    if (addonId === undefined || data.text === '' || !keys.some(isOwn)) return []
    if (keys.some((key) => handled.has(key))) return []
    const wasMoved = data.state === 'withdrawn' && keys.some((key) => withdrawRequested.has(key))
    if (data.state !== 'returned' && !wasMoved) return []
    return [{ addonId, keys, text: data.text, reason: wasMoved ? 'moved' : 'returned' }]
  })
}

// --- Saved histories ------------------------------------------------------------------------

type SavedField = 'addon_of_turn' | 'addon_id' | 'local_key' | 'decided_by'

/** Servers keep what they know of such a message beside its text or on the message itself. */
const savedField = (message: DisplayMessage, name: SavedField): string | null =>
  idText(message.metadata?.[name]) ?? idText(message[name])

/** The response that a stored message joined while it ran. */
const addonTurnOf = (message: DisplayMessage): string | null =>
  message.role === 'user' ? savedField(message, 'addon_of_turn') : null

/** Shows the messages that joined a running turn as steps of it, where they were when it ran. */
export function mergeSavedAddons(messages: readonly DisplayMessage[]): readonly DisplayMessage[] {
  if (!messages.some((message) => addonTurnOf(message) !== null)) return messages

  const joined = new Map<number, AddonStep[]>()
  const attached = new Set<number>()
  for (const [index, message] of messages.entries()) {
    const turn = addonTurnOf(message)
    const home = turn === null ? -1 : homeOf(messages, index, turn)
    if (home === -1) continue
    attached.add(index)
    const steps = joined.get(home) ?? []
    joined.set(home, steps)
    if (message.content) steps.push(savedStep(message, `saved-${home}-${steps.length}`))
  }

  return messages.flatMap((message, index) => {
    if (attached.has(index)) return []
    const saved = joined.get(index)
    if (saved) return [{ ...message, steps: saved.reduce(insertSaved, message.steps ?? []) }]
    if (addonTurnOf(message) === null) return [message]
    const decidedBy = readDecider(savedField(message, 'decided_by'))
    return [{ ...message, _addon: { decidedBy } }]
  })
}

/** The answer that a message joined, else the next one before anybody wrote anew. */
function homeOf(messages: readonly DisplayMessage[], index: number, turn: string): number {
  const named = messages.findIndex(
    ({ role, _responseId }) => role === 'assistant' && _responseId === turn,
  )
  if (named !== -1) return named
  const next = messages.findIndex(
    (message, at) =>
      at > index &&
      (message.role === 'assistant' || (message.role === 'user' && addonTurnOf(message) === null)),
  )
  return messages[next]?.role === 'assistant' ? next : -1
}

function savedStep(message: DisplayMessage, fallbackKey: string): AddonStep {
  const created = new Date(message.created_at ?? message.createdAt ?? Number.NaN).getTime()
  return makeStep(
    message.id ?? fallbackKey,
    {
      addon_id: savedField(message, 'addon_id'),
      local_key: savedField(message, 'local_key'),
      text: message.content ?? '',
      state: 'saved',
      decided_by: readDecider(savedField(message, 'decided_by')),
    },
    Number.isNaN(created) ? null : created,
  )
}

/** The replayed events may already have told of the message. */
function insertSaved(steps: readonly TurnStep[], saved: AddonStep): readonly TurnStep[] {
  const { addon_id: addonId, local_key: localKey } = saved.data
  const isKnown = steps.some(
    (step) =>
      isAddonStep(step) &&
      (step.id === saved.id ||
        (addonId !== null && step.data.addon_id === addonId) ||
        (localKey !== null && step.data.local_key === localKey)),
  )
  if (isKnown) return steps
  const { startedAt } = saved
  const later =
    startedAt === null
      ? -1
      : steps.findIndex((step) => step.startedAt !== null && step.startedAt > startedAt)
  return later === -1 ? [...steps, saved] : steps.toSpliced(later, 0, saved)
}
