/**
 * The browser's storage. It can be full, or forbidden altogether: then nothing is kept, and
 * everything goes on.
 */
import { parseJson } from '../../shared/json'
import { STORAGE_CHANGES_KEY } from '../../shared/web-page/page-storage'

type Area = 'localStorage' | 'sessionStorage'

export function readStored(key: string, area: Area = 'localStorage'): string | null {
  try {
    return globalThis[area].getItem(key)
  } catch {
    return null
  }
}

/** Undefined where nothing was kept that can be read. */
export const readStoredJson = (key: string, area?: Area): unknown =>
  parseJson(readStored(key, area) ?? '')

/**
 * The desktop keeps a copy, since the browser writes its own down late. The count goes first: a copy that
 * has it may miss a change, but never takes an older one for the newest.
 */
function countChange(): void {
  if (!('vekkotron' in globalThis)) return
  const count = Number(localStorage.getItem(STORAGE_CHANGES_KEY))
  localStorage.setItem(STORAGE_CHANGES_KEY, String(Number.isSafeInteger(count) ? count + 1 : 1))
}

/** Whether it was kept. */
export function writeStored(key: string, value: string, area: Area = 'localStorage'): boolean {
  do {
    try {
      if (area === 'localStorage') countChange()
      globalThis[area].setItem(key, value)
      return true
    } catch {
      // Full, or forbidden.
    }
  } while (area === 'localStorage' && !key.startsWith(EXPENDABLE) && makeRoom())
  return false
}

/** The steps of turns that ended: every answer adds some, and most servers bring them anyway. */
const EXPENDABLE = 'vekko:conv-turns:'

/** What people write must find room, however many answers this window has seen. */
function makeRoom(): boolean {
  try {
    const key = Object.keys(localStorage).find((one) => one.startsWith(EXPENDABLE))
    if (key !== undefined) localStorage.removeItem(key)
    return key !== undefined
  } catch {
    return false
  }
}

export const removeStored = (key: string): void => void removeAllStored((one) => one === key)

/** Whether there was any. */
export function removeAllStored(fits: (key: string) => boolean): boolean {
  try {
    const keys = Object.keys(localStorage).filter(fits)
    if (keys.length > 0) countChange()
    for (const key of keys) localStorage.removeItem(key)
    return keys.length > 0
  } catch {
    // Nothing can be read from there either.
    return false
  }
}
