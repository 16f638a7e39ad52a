/** What pages of the hosted service leave in the session for the home screen. */
import { isRecord, parseJson } from '../../../../shared/json'
import { findSampleBySlug } from './samples'
import type { TaskMode, TaskSample } from './task-modes'

const HANDOFF_KEY = 'vekko.consoleHandoff'
const WELCOME_KEY = 'vekko.signupWelcome'
/**
 * Ten minutes, counted from the entry's own time stamp.
 */
export const CONSOLE_HANDOFF_MAX_AGE_MS = 600_000
export const SIGNUP_WELCOME_MAX_AGE_MS = 600_000

/**
 * Mode and sample are either both set or both null, and start can be set only when no sample was
 * found.
 */
export interface ConsoleEntry {
  readonly entrySource: 'console'
  readonly mode: TaskMode | null
  readonly sample: TaskSample | null
  readonly start: 'own-work' | null
  readonly placement: 'gallery' | 'sign-in' | null
  /** Its arrival has been told already. */
  readonly recorded: boolean
}

type SessionStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

/** Storage can be switched off: then there is no entry. */
function attempt<Result>(act: () => Result): Result | null {
  // Turns a throw into null, which callers treat like an entry that is not there.
  try {
    return act()
  } catch {
    return null
  }
}

const oneOf = <Value extends string>(value: unknown, values: readonly Value[]): Value | null =>
  values.find((known) => known === value) ?? null

export function readConsoleEntry(
  storage: SessionStore = sessionStorage,
  now = Date.now(),
): ConsoleEntry | null {
  const entry = attempt(() => parseJson(storage.getItem(HANDOFF_KEY) ?? ''))
  if (!isRecord(entry) || entry.entrySource !== 'console' || typeof entry.at !== 'number') {
    return null
  }
  // An entry of exactly the greatest age still counts.
  if (now - entry.at > CONSOLE_HANDOFF_MAX_AGE_MS) return null
  // Both ids are needed, and the sample must belong to that mode. An unknown pair does not void
  // the entry: it only leaves mode and sample empty, and start may then apply.
  const { modeId, sampleId } = entry
  const found =
    typeof modeId === 'string' && typeof sampleId === 'string'
      ? findSampleBySlug(modeId, sampleId)
      : null
  return {
    entrySource: 'console',
    mode: found?.mode ?? null,
    sample: found?.sample ?? null,
    start: found ? null : oneOf(entry.start, ['own-work']),
    placement: oneOf(entry.placement, ['gallery', 'sign-in']),
    recorded: entry.recorded === true,
  }
}

/** Its arrival is told once, though the entry may wait for a provider. */
export function markConsoleHandoffRecorded(storage: SessionStore = sessionStorage): void {
  // Everything else is written back as it was, including the time stamp, so marking an entry does
  // not lengthen its life.
  attempt(() => {
    const entry = parseJson(storage.getItem(HANDOFF_KEY) ?? '')
    if (isRecord(entry)) storage.setItem(HANDOFF_KEY, JSON.stringify({ ...entry, recorded: true }))
  })
}

export function takeConsoleHandoff(
  storage: SessionStore = sessionStorage,
  now = Date.now(),
): ConsoleEntry | null {
  // Read before the removal, which would leave nothing to read. If the removal throws, the answer
  // is null, so an entry that could not be cleared is not handed out.
  const entry = readConsoleEntry(storage, now)
  return attempt(() => {
    storage.removeItem(HANDOFF_KEY)
    return entry
  })
}

/** Where the account that was just made came from. Told once. */
export function takeSignupWelcome(
  storage: SessionStore = sessionStorage,
  now = Date.now(),
): 'desktop' | 'web' | null {
  // Removed before it is parsed and checked, so that a stale or malformed welcome is gone after
  // one call too.
  const welcome = attempt(() => {
    const stored = storage.getItem(WELCOME_KEY)
    storage.removeItem(WELCOME_KEY)
    return parseJson(stored ?? '')
  })
  if (!isRecord(welcome) || typeof welcome.at !== 'number') return null
  if (now - welcome.at > SIGNUP_WELCOME_MAX_AGE_MS) return null
  return oneOf(welcome.from, ['desktop', 'web'])
}
