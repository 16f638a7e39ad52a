import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useStore } from '../../../lib/store'
import { isServerOnline } from '../../state/store/server'

/** What was read last of the subjects that were shown last: whoever comes back sees it at once. */
export type Seen<Value> = Map<string, Value>
const MOST_SEEN = 50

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
  seen?: Seen<Value>,
): LoadedValue<Value> {
  const [loaded, setLoaded] = useState<Loaded<Value> | null>(() => {
    const value = seen?.get(subject)
    return value === undefined ? null : { subject, value }
  })
  const latest = useRef(0)
  const reload = async () => {
    latest.current += 1
    const mine = latest.current
    const next = await load().then(
      (value) => ({ subject, value }),
      (error: unknown) => ({ subject, error }),
    )
    if (mine !== latest.current) return
    if (seen && 'value' in next) remember(seen, subject, next.value)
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

function remember<Value>(seen: Seen<Value>, subject: string, value: Value): void {
  seen.delete(subject)
  seen.set(subject, value)
  if (seen.size > MOST_SEEN) seen.delete(seen.keys().next().value ?? '')
}
