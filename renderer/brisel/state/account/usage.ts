import { createContext, useContext, useEffect } from 'react'
import { textsOf } from '../../../../shared/json'
import { readStoredJson, removeStored, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'
import type { UsageRecord } from '../../lib/usage/usage-record'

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

const dismissed = createStore(textsOf(readStoredJson(DISMISSED_KEY)))

function setDismissed(keys: readonly string[]): void {
  dismissed.set(keys)
  if (keys.length === 0) removeStored(DISMISSED_KEY)
  else writeStored(DISMISSED_KEY, JSON.stringify(keys))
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
