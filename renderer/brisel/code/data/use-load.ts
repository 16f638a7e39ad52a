import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isWindowVisible } from '../../../lib/page/window-visibility'
import { onAnswer } from '../../../lib/on-answer'
import { workspace } from '../../state/store/frame'

interface Settled<Value> {
  readonly subject: string
  readonly value?: Value
  /** What it was read for. */
  readonly request: string
  readonly error?: unknown
}

export interface Load<Value> {
  /** The last that was read of this subject, also while it is read anew. */
  readonly value: Value | undefined
  readonly error: unknown
  readonly isLoading: boolean
  /** Reads it again, for somebody who waits for it. */
  readonly reload: () => void
  /** Reads it again behind what shows. Answers it, too; undefined where it could not be had. */
  readonly refresh: () => Promise<Value | undefined>
  readonly replace: (value: Value) => void
}

/**
 * Reads something of a subject, and again with each change of the details. Only the latest answer counts.
 * @param subject null where there is nothing to read
 */
export function useLoad<Value>(
  subject: string | null,
  details: string,
  load: () => Promise<Value>,
): Load<Value> {
  const [round, setRound] = useState(0)
  const [settled, setSettled] = useState<Settled<Value> | null>(null)
  const request = `${round} ${details}`
  const begin = useEffectEvent(load)
  useEffect(() => {
    if (subject === null) return
    return onAnswer(
      begin(),
      (value) => setSettled({ subject, request, value }),
      (error) =>
        setSettled((before) => ({
          ...(before?.subject === subject && before),
          subject,
          request,
          error,
        })),
    )
  }, [subject, request])

  const known = settled?.subject === subject ? settled : null
  const isLoading = subject !== null && known?.request !== request
  const replace = (value: Value) =>
    setSettled((before) =>
      before?.subject === subject && before.request === request
        ? { subject, request, value }
        : before,
    )
  const refreshing = useRef<{ readonly of: string; readonly answer: Promise<Value | undefined> }>(
    undefined,
  )
  const refresh = () => {
    const of = `${subject} ${request}`
    if (refreshing.current?.of === of) return refreshing.current.answer
    const answer = load()
      .then(
        (value) => {
          replace(value)
          return value
        },
        () => undefined,
      )
      .finally(() => {
        if (refreshing.current?.answer === answer) refreshing.current = undefined
      })
    refreshing.current = { of, answer }
    return answer
  }
  return {
    value: known?.value,
    error: isLoading ? undefined : known?.error,
    isLoading,
    reload: () => setRound((before) => before + 1),
    refresh,
    replace,
  }
}

/** Nobody else has to know how it stands with a new task. */
export const isCodeInView = (): boolean => isWindowVisible() && workspace.get() === 'code'

const AGAIN_MS = 5000

/** Tries something again and again for as long as it is of use and the person sees the workspace. */
export function useRetry(isOfUse: boolean, retry: () => unknown): void {
  const tryAgain = useEffectEvent(retry)
  useEffect(() => {
    if (!isOfUse) return
    const timer = setInterval(() => {
      if (isCodeInView()) void tryAgain()
    }, AGAIN_MS)
    return () => clearInterval(timer)
  }, [isOfUse])
}
