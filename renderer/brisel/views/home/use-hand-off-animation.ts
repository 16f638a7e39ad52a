/** How the greeting takes over from the loading mark. */
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { onEvent } from '../../../lib/page/on-event'

export type HandOffPhase =
  | 'loading'
  | 'collapsing'
  | 'traveling'
  | 'morphing'
  | 'typing'
  | 'settling'
  | 'idle'

/** How long each phase lasts, and what follows. Loading ends when the server is there. */
const STEPS: Readonly<Partial<Record<HandOffPhase, readonly [ms: number, next: HandOffPhase]>>> = {
  collapsing: [500, 'traveling'],
  traveling: [700, 'morphing'],
  morphing: [420, 'typing'],
  settling: [520, 'idle'],
}
const CHARACTER_MS = 22
const TYPED_PAUSE_MS = 380

interface HandOff {
  readonly serverOnline: boolean
  readonly configReady: boolean | null
  readonly greeting: string
  readonly skipIntro: boolean
}

export function useHandOffAnimation({ serverOnline, configReady, greeting, skipIntro }: HandOff) {
  const [phase, setPhase] = useState<HandOffPhase>(skipIntro ? 'idle' : 'loading')
  const [typed, setTyped] = useState(0)
  const isStarting = phase === 'loading' && serverOnline && configReady !== false
  if (isStarting) setPhase('collapsing')

  useEffect(() => {
    const step = STEPS[phase]
    if (!step) return
    const timer = setTimeout(() => setPhase(step[1]), step[0])
    return () => clearTimeout(timer)
  }, [phase])

  const isTyped = typed >= greeting.length
  useEffect(() => {
    if (phase !== 'typing') return
    const timer = isTyped
      ? setTimeout(() => setPhase('settling'), TYPED_PAUSE_MS)
      : setTimeout(() => setTyped((count) => count + 1), CHARACTER_MS)
    return () => clearTimeout(timer)
  }, [phase, typed, isTyped])

  return { phase, typedCount: phase === 'typing' ? typed : 0 }
}

/** How far an element is from the middle of another. Null until both are laid out. */
export function useCenterOffset(
  orb: RefObject<HTMLElement | null>,
  container: RefObject<HTMLElement | null>,
): number | null {
  const [offset, setOffset] = useState<number | null>(null)
  useLayoutEffect(() => {
    const measure = () => {
      if (!orb.current || !container.current) return
      const { transform, transition } = orb.current.style
      // Where it stands by itself, not where the animation has it.
      Object.assign(orb.current.style, { transform: 'none', transition: 'none' })
      const own = centerOf(orb.current)
      Object.assign(orb.current.style, { transform, transition })
      setOffset(centerOf(container.current) - own)
    }
    measure()
    return onEvent(window, 'resize', measure)
  }, [orb, container])
  return offset
}

const centerOf = (element: HTMLElement): number => {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}
