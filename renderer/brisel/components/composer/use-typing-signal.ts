import { useEffect, useEffectEvent, useRef } from 'react'

const TYPING_ENDS_MS = 1000

type Listener = ((typing: boolean) => void) | undefined

/** Tells when somebody begins to type, and when they have paused. Gives back what each edit calls. */
export function useTypingSignal(onTypingChange: Listener): () => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const stop = useEffectEvent(() => {
    if (timer.current === undefined) return
    clearTimeout(timer.current)
    timer.current = undefined
    onTypingChange?.(false)
  })
  useEffect(() => stop, [])
  return () => {
    if (timer.current === undefined) onTypingChange?.(true)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      timer.current = undefined
      onTypingChange?.(false)
    }, TYPING_ENDS_MS)
  }
}
