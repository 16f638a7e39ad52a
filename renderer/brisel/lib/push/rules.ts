/** What a phone's notifications lead to, and when people are asked whether they want them. */
import { asRecord, isRecord, parseJson, trimmed } from '../../../../shared/json'

/** A tap that came before the App could follow it. */
export const PENDING_TAP_KEY = 'brisel.mobilePush.pendingTap'
export const PENDING_TAP_MAX_AGE_MS = 600_000
/** When the person last said "not now". */
export const SOFT_PROMPT_SNOOZE_KEY = 'brisel.mobilePush.softPromptSnoozedAt'
export const SOFT_PROMPT_SNOOZE_MS = 14 * 24 * 3_600_000

const LONGEST_PATH = 2048

/** Null for everything that could lead out of the app. */
export function safeInAppPath(value: unknown): string | null {
  const path = trimmed(value)
  // oxlint-disable-next-line no-control-regex -- they are what must not be there
  const isSafe = path.length <= LONGEST_PATH && /^\/(?!\/)[^\\\u0000-\u001f\u007f]*$/.test(path)
  return isSafe ? path : null
}

export function safeExternalUrl(value: unknown): string | null {
  const address = trimmed(value)
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  return url.protocol === 'https:' ? url.href : null
}

type NotificationAction =
  | { readonly type: 'navigate'; readonly path: string }
  | { readonly type: 'open-url'; readonly url: string }
  | { readonly type: 'none' }

/** A project and an artifact, by their ids. */
const ARTIFACT_REF = /^[\da-f-]{36}\/[\da-f]{32}$/i

/** @param data what came with the notification, from wherever it was sent */
export function actionForNotification(data: unknown): NotificationAction {
  const told = asRecord(data)
  const path = safeInAppPath(told['path'])
  if (path) return { type: 'navigate', path }
  if (told['kind'] === 'artifact_shared') {
    const ref = told['artifact_ref']
    const isKnown = typeof ref === 'string' && ARTIFACT_REF.test(ref)
    const query = new URLSearchParams({ shared: '', ...(isKnown && { ref }) })
    return { type: 'navigate', path: `/artifacts#${query}` }
  }
  const url = safeExternalUrl(told['url'])
  return url ? { type: 'open-url', url } : { type: 'none' }
}

/** @param permission what the phone says about the app's notifications */
export function decideOnSignIn(permission: string | null): 'register' | 'wait' | 'none' {
  if (permission === 'granted') return 'register'
  return permission === 'prompt' || permission === 'prompt-with-rationale' ? 'wait' : 'none'
}

export type Store = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

function read(storage: Store, key: string): string | null {
  try {
    return storage.getItem(key)
  } catch {
    return null
  }
}

function write(storage: Store, key: string, value: string | null): void {
  try {
    if (value === null) storage.removeItem(key)
    else storage.setItem(key, value)
  } catch {
    // Then it is asked again.
  }
}

export function isSoftPromptSnoozed(storage: Store, now: number): boolean {
  const text = read(storage, SOFT_PROMPT_SNOOZE_KEY)
  const at = text ? Number(text) : NaN
  // A clock that was ahead must not silence it for longer.
  return Number.isFinite(at) && now - Math.min(at, now) < SOFT_PROMPT_SNOOZE_MS
}

export const snoozeSoftPrompt = (storage: Store, now: number): void =>
  write(storage, SOFT_PROMPT_SNOOZE_KEY, String(now))

interface Offer {
  readonly supported: boolean
  readonly permission: string | null
  readonly offeredThisSession: boolean
  readonly snoozed: boolean
}

export const shouldOfferSoftPrompt = (offer: Offer): boolean =>
  offer.supported &&
  decideOnSignIn(offer.permission) === 'wait' &&
  !offer.offeredThisSession &&
  !offer.snoozed

/** What a server answers that knows nothing of push notifications. */
export const isPushUnavailableStatus = (status: number): boolean => [404, 405, 501].includes(status)

export function readPendingTap(storage: Store, now: number): string | null {
  const tap = parseJson(read(storage, PENDING_TAP_KEY) ?? '')
  if (!isRecord(tap) || typeof tap['at'] !== 'number') return null
  const age = now - tap['at']
  return age >= 0 && age <= PENDING_TAP_MAX_AGE_MS ? safeInAppPath(tap['path']) : null
}

export const writePendingTap = (storage: Store, path: string | null, now: number): void =>
  write(storage, PENDING_TAP_KEY, path === null ? null : JSON.stringify({ path, at: now }))
