import { isRecord, parseJson } from '../../shared/json'

const KEY = 'vekko.organizationReloadBudget'
const WINDOW_MS = 10_000
const MAX_IN_A_ROW = 3

/** Keeps a tab from reloading for ever. False when it has just done so too often. */
export function takeReloadBudget(): boolean {
  try {
    const now = Date.now()
    const stored = parseJson(sessionStorage.getItem(KEY) ?? '')
    const { at, count } = isRecord(stored) ? stored : {}
    const recent = typeof at === 'number' && typeof count === 'number' && now - at < WINDOW_MS
    const before = recent ? count : 0
    if (before >= MAX_IN_A_ROW) return false
    sessionStorage.setItem(KEY, JSON.stringify({ count: before + 1, at: now }))
    return true
  } catch {
    return true
  }
}
