import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useStore } from '../../../lib/store'
import { isServerOnline } from '../../state/store/server'

interface Loaded<Value> {
  readonly subject: string
  readonly value?: Value
  readonly error?: unknown
}

export interface LoadedValue<Value> extends Omit<Loaded<Value>, 'subject'> {
  /** Nothing is known of this subject yet. */
  readonly isLoading: boolean
  readonly reload: () => Promise<void>
}

/**
 * Reads something of a subject, and again whenever `refreshKey` changes and when the server is back. What
 * was read stays meanwhile, also when that fails, and only the latest answer counts.
 */
export function useLoaded<Value>(
  subject: string,
  refreshKey: string,
  load: () => Promise<Value>,
): LoadedValue<Value> {
  const [loaded, setLoaded] = useState<Loaded<Value> | null>(null)
  const latest = useRef(0)
  const reload = async () => {
    latest.current += 1
    const mine = latest.current
    const next = await load().then(
      (value) => ({ subject, value }),
      (error: unknown) => ({ subject, error }),
    )
    if (mine !== latest.current) return
    setLoaded((before) =>
      'error' in next && before?.subject === subject ? { ...before, ...next } : next,
    )
  }
  const begin = useEffectEvent(reload)
  const isOnline = useStore(isServerOnline)
  useEffect(() => {
    if (isOnline) void begin()
    return () => {
      latest.current += 1
    }
  }, [subject, refreshKey, isOnline])
  const known = loaded?.subject === subject ? loaded : undefined
  return { value: known?.value, error: known?.error, isLoading: known === undefined, reload }
}
