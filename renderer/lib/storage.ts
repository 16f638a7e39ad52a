/**
 * The browser's storage. It can be full, or forbidden altogether: then nothing is kept, and
 * everything goes on.
 */
import { parseJson } from '../../shared/json'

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

/** Whether it was kept. */
export function writeStored(key: string, value: string, area: Area = 'localStorage'): boolean {
  try {
    globalThis[area].setItem(key, value)
    return true
  } catch {
    return false
  }
}

export const removeStored = (key: string): void => void removeAllStored((one) => one === key)

/** Whether there was any. */
export function removeAllStored(fits: (key: string) => boolean): boolean {
  try {
    const keys = Object.keys(localStorage).filter(fits)
    for (const key of keys) localStorage.removeItem(key)
    return keys.length > 0
  } catch {
    // Nothing can be read from there either.
    return false
  }
}
