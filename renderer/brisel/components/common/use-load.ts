import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { onServerBack } from '../../state/store/server'

/** What was read last of the subjects that were shown last: whoever comes back sees it at once. */
export type Seen<Value> = Map<string, Value>
const MOST_SEEN = 50

interface Outcome<Value> {
  readonly value?: Value
  readonly error: unknown
}

interface Known<Value> extends Outcome<Value> {
  readonly subject: string
  /** What it was read for. Null while it is read anew for somebody who waits. */
  readonly details: string | null
}

export interface Load<Value> {
  /** The last that was read of this subject, also while it is read anew, or when that fails. */
  readonly value: Value | undefined
  /** Why the last reading failed, until another one has ended. */
  readonly error: unknown
  /** What is asked for has not come yet. An earlier value may be there. */
  readonly isLoading: boolean
  /** Reads it again, for somebody who waits for it. */
  readonly reload: () => Promise<void>
  /** Reads it again behind what shows. Answers it, too; undefined where it could not be had. */
  readonly refresh: () => Promise<Value | undefined>
  /** Takes what the server answered to a change. */
  readonly replace: (value: Value) => void
}

/**
 * Reads something of a subject from the server: again with each change of the details, and when the server
 * is back. Only the latest answer counts.
 * @param subject null where there is nothing to read
 */
export function useLoad<Value>(
  subject: string | null,
  details: string,
  load: () => Promise<Value>,
  seen?: Seen<Value>,
): Load<Value> {
  const [last, setLast] = useState<Known<Value> | null>(null)
  const begun = useRef(0)
  const refreshing = useRef<{
    readonly after: number
    readonly answer: Promise<Value | undefined>
  }>(undefined)
  // Whoever has waited for something else may call what was handed out for an earlier subject.
  const wanted = useRef({ subject, details, load })
  useEffect(() => {
    wanted.current = { subject, details, load }
  })

  const keep = (of: typeof wanted.current, outcome: Outcome<Value>) => {
    const { subject: about, details: asked } = of
    if (about === null) return
    if (seen && outcome.value !== undefined) remember(seen, about, outcome.value)
    setLast((before) => ({
      ...(before?.subject === about && before),
      subject: about,
      details: asked,
      ...outcome,
    }))
  }
  const read = async (): Promise<void> => {
    const now = wanted.current
    if (now.subject === null) return
    begun.current += 1
    const own = begun.current
    const outcome = await now.load().then(
      (value) => ({ value, error: undefined }),
      (error: unknown) => ({ error }),
    )
    if (own === begun.current) keep(now, outcome)
  }
  const begin = useEffectEvent(() => void read())
  useEffect(() => begin(), [subject, details])
  useEffect(() => onServerBack(begin), [])

  const refresh = async (): Promise<Value | undefined> => {
    const now = wanted.current
    const after = begun.current
    if (now.subject === null) return undefined
    if (refreshing.current?.after === after) return refreshing.current.answer
    const answer = now.load().catch(() => undefined)
    refreshing.current = { after, answer }
    const value = await answer
    if (refreshing.current?.answer === answer) refreshing.current = undefined
    if (value !== undefined && after === begun.current) keep(now, { value, error: undefined })
    return value
  }
  const replace = (value: Value) => {
    const now = wanted.current
    if (now.subject !== subject || now.details !== details) return
    begun.current += 1
    keep(now, { value, error: undefined })
  }
  const known = last?.subject === subject ? last : null
  const isRead = known !== null && 'value' in known
  return {
    value: isRead ? known.value : subject === null ? undefined : seen?.get(subject),
    error: known?.error,
    isLoading: subject !== null && known?.details !== details,
    reload: () => {
      setLast((before) => before && { ...before, details: null })
      return read()
    },
    refresh,
    replace,
  }
}

export function remember<Value>(seen: Seen<Value>, subject: string, value: Value): void {
  seen.delete(subject)
  seen.set(subject, value)
  if (seen.size > MOST_SEEN) seen.delete(seen.keys().next().value ?? '')
}
