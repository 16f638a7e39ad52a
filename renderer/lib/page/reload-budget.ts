import { asRecord } from '../../../shared/json'
import { readStoredJson, writeStored } from '../storage'

const KEY = 'vekko.organizationReloadBudget'
const WINDOW_MS = 10_000
const MAX_IN_A_ROW = 3

/** Keeps a tab from reloading for ever. False when it has just done so too often. */
export function takeReloadBudget(): boolean {
  const now = Date.now()
  const stored = readStoredJson(KEY, 'sessionStorage')
  const { at, count } = asRecord(stored)
  const recent = typeof at === 'number' && typeof count === 'number' && now - at < WINDOW_MS
  const before = recent ? count : 0
  if (before >= MAX_IN_A_ROW) return false
  writeStored(KEY, JSON.stringify({ count: before + 1, at: now }), 'sessionStorage')
  return true
}
