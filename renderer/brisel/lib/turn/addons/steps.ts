/** Messages to a running turn are steps of it. */
import { asText, textOf, type JsonRecord } from '../../../../../shared/json'
import type { AddonDecider, AddonState, AddonStep, AddonStepData, TurnStep } from '../types'

/** What came of an offer that can no longer change. */
const FINAL_STATES: readonly AddonState[] = ['read', 'returned', 'withdrawn']

export const isAddonStep = (step: TurnStep): step is AddonStep => step.badge === 'Addon'

/** Some servers number their ids. */
export const idText = (value: unknown): string | null => textOf(value) || null

/**
 * Any non-empty value but 'user' reads as 'tavik', so an unfamiliar name still counts as a
 * decider; null means that none was told.
 */
export function readDecider(value: unknown): AddonDecider | null {
  const decider = idText(value)
  return decider === null || decider === 'user' ? decider : 'tavik'
}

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
  text: asText(event.text),
  decidedBy: readDecider(event.decided_by),
  isRevert: event.revert === true,
})

/**
 * The id comes from the key that the step was first made with and stays when ids are filled in
 * later: an offer with local key 'k1' remains 'addon-k1' even after its addon_id becomes 'a7'.
 */
export function makeStep(key: string, data: AddonStepData, at: number | null): AddonStep {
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

/** The steps after a `response.addon` event; the same list when it changes nothing. */
export function applyAddonEvent(
  steps: readonly TurnStep[],
  told: JsonRecord,
  at: number,
): readonly TurnStep[] {
  const event = readEvent(told)
  const { state, addonId, localKey } = event
  const addons = steps.filter(isAddonStep)
  const byId = addonId === null ? undefined : addons.find((s) => s.data.addon_id === addonId)
  const byKey = localKey === null ? undefined : addons.find((s) => s.data.local_key === localKey)
  // The addon id outranks the local key where the two find different steps.
  const target = byId ?? byKey

  switch (state) {
    case 'sending':
      if (byKey || localKey === null) return steps
      return append(steps, event, state, at)
    case 'discarded':
      // Once the offer is past 'sending', a late discard removes nothing.
      return byKey?.data.state === 'sending' ? steps.filter((step) => step !== byKey) : steps
    case 'added': {
      if (!target) return addonId === null ? steps : append(steps, event, state, at)
      // One message can stand here twice, found once by its addon id and once by its local key.
      // The step with the addon id stays and the other goes, or the message would show twice.
      const rest = byId && byKey && byId !== byKey ? steps.filter((step) => step !== byKey) : steps
      return replace(rest, target, addedData(target.data, event))
    }
    case 'read':
    case 'returned':
    case 'withdrawn':
      if (!target) return append(steps, event, state, at)
      // The first outcome wins: 'returned' after 'read' changes nothing.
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
  // A step needs a name by which later events can find it, and a text to show.
  if (key === null || text === '') return steps
  const data = { addon_id: addonId, local_key: localKey, text, state, decided_by: decidedBy }
  return [...steps, makeStep(key, data, at)]
}

function replace(
  steps: readonly TurnStep[],
  target: AddonStep,
  data: Partial<AddonStepData>,
): readonly TurnStep[] {
  // A repeated 'added' brings neither a new state nor new ids, so the list passed in keeps its
  // identity.
  if (Object.keys(data).length === 0) return steps
  return steps.map((step) => (step === target ? withData(target, data) : step))
}

/** "Added" settles an offer, or takes back a move to the queue that failed. */
function addedData(data: AddonStepData, event: AddonEvent): Partial<AddonStepData> {
  // A late 'added' must not reopen a finished message: on a 'read' step it fills in ids at most.
  // On a 'withdrawing' step it needs the revert flag, else the move goes on.
  const isSettled = data.state === 'sending' || (data.state === 'withdrawing' && event.isRevert)
  return {
    ...(isSettled && { state: 'added', decided_by: event.decidedBy ?? data.decided_by }),
    ...missingIds(data, event),
  }
}

/**
 * Fills gaps without overwriting: data with addon_id null and local_key 'k1', given 'a7' and 'k2',
 * gains just the addon_id 'a7'.
 */
const missingIds = (
  data: AddonStepData,
  { addonId, localKey }: AddonEvent,
): Partial<AddonStepData> => ({
  ...(data.addon_id === null && addonId !== null && { addon_id: addonId }),
  ...(data.local_key === null && localKey !== null && { local_key: localKey }),
})
