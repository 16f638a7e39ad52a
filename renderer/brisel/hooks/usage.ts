import { createContext, useContext, useEffect } from 'react'
import { createStore, useStore } from '../../lib/store'
import type { UsageRecord } from '../lib/usage/usage-record'

/** The latest figures of the account, for every screen that speaks of them. */
export interface UsageContextValue {
  readonly usage: UsageRecord | null
  /** The kind of provider that is set up. */
  readonly providerType: string
  readonly refresh: () => void
}

export const UsageContext = createContext<UsageContextValue | null>(null)
export const useUsageContext = (): UsageContextValue | null => useContext(UsageContext)

// --- Notices that were put away ---------------------------------------------------------------

const DISMISSED_KEY = 'vekko.usageBar.dismissed'

function readDismissed(): readonly string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(DISMISSED_KEY) ?? '[]')
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
  } catch {
    return []
  }
}

const dismissed = createStore(readDismissed())

function setDismissed(keys: readonly string[]): void {
  dismissed.set(keys)
  try {
    if (keys.length === 0) localStorage.removeItem(DISMISSED_KEY)
    else localStorage.setItem(DISMISSED_KEY, JSON.stringify(keys))
  } catch {
    // They stay away until the window closes.
  }
}

/** @param resetWhenClear what they told of is over: the next time they come back */
export function useDismissedNotices(resetWhenClear = false) {
  const keys = useStore(dismissed)
  const isOver = resetWhenClear && keys.length > 0
  useEffect(() => {
    if (isOver) setDismissed([])
  }, [isOver])
  const dismiss = (key: string) => {
    if (key !== '' && !keys.includes(key)) setDismissed([...keys, key])
  }
  return [keys, dismiss] as const
}
