/**
 * What the poll of an account's usage shares with screens: the plan that it saw last, and whether
 * somebody went off to pay, after which it should look again soon.
 */
import { textOrNull } from '../../../shared/json'
import { createStore } from '../store'

const planTier = createStore<string | null>(null)

export const currentPlanTier = planTier.get
export const setCurrentPlanTier = (tier: unknown): void => planTier.set(textOrNull(tier))
export const onCurrentPlanTierChange = (listener: (tier: string | null) => void): (() => void) =>
  planTier.subscribe(() => listener(planTier.get()))

/** Times are in milliseconds. */
export interface BillingReturnWatch {
  readonly armedAt: number | null
  /** When the present series of looks began. */
  readonly pollStart: number | null
  readonly awaySinceArm: boolean
  readonly returned: boolean
}

const AT_REST: BillingReturnWatch = {
  armedAt: null,
  pollStart: null,
  awaySinceArm: false,
  returned: false,
}
/** Who has not left by then will not. */
const MAX_WAIT_MS = 30 * 60_000

let watch = AT_REST
const changed = createStore({})
const tell = (): void => changed.set({})

export const onBillingReturnWatchChange = changed.subscribe
export const billingReturnWatchSnapshot = (): BillingReturnWatch => watch

export function armBillingReturnWatch(now = Date.now()): void {
  watch = { ...AT_REST, armedAt: now }
  tell()
}

export function disarmBillingReturnWatch(): void {
  if (watch.armedAt === null && watch.pollStart === null) return
  watch = AT_REST
  tell()
}

export function setBillingReturnPollStart(pollStart: number): void {
  watch = { ...watch, pollStart }
}

export function noteWindowBlur(): void {
  if (watch.armedAt !== null && !watch.returned) watch = { ...watch, awaySinceArm: true }
}

export function noteWindowFocus(): void {
  if (!watch.awaySinceArm) return
  watch = { ...watch, awaySinceArm: false, returned: true, pollStart: null }
}

export function billingReturnWatchActive(now = Date.now()): boolean {
  const { armedAt, pollStart, returned } = watch
  if (armedAt === null) return false
  if (pollStart !== null || returned || now - armedAt <= MAX_WAIT_MS) return true
  disarmBillingReturnWatch()
  return false
}

/** How long to wait before the next look, or null when there should be none. */
export function billingReturnPollInterval(sinceStartMs: number): number | null {
  if (sinceStartMs >= 600_000) return null
  if (sinceStartMs < 120_000) return 15_000
  return sinceStartMs < 300_000 ? 30_000 : 60_000
}
