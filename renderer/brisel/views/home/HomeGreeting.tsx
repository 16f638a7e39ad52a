import type { CSSProperties, RefObject } from 'react'
import { useDelayedFlag } from '../../../lib/use-delayed-flag'
import { cx, OrbitMark } from '../../../ui'
import type { HandOffPhase } from './use-hand-off-animation'
import './home.css'

interface HomeGreetingProps {
  readonly phase: HandOffPhase
  readonly text: string
  readonly typedCount: number
  /** Somebody writes, or the agent works. */
  readonly busy: boolean
  readonly skipIntro: boolean
  readonly orb: RefObject<HTMLSpanElement | null>
  /** How far the mark is from the middle. Null until that is measured. */
  readonly offset: number | null
}

const MOVES: Readonly<Partial<Record<HandOffPhase, string>>> = {
  collapsing: '500ms cubic-bezier(0.4, 0, 0.2, 1)',
  traveling: '700ms cubic-bezier(0.34, 1.56, 0.64, 1)',
}

/** The agent's mark comes from the middle of the screen and says hello. */
export function HomeGreeting(props: HomeGreetingProps) {
  const { phase, text, typedCount, busy, skipIntro, orb, offset } = props
  const isCentered = phase === 'loading' || phase === 'collapsing'
  const place: CSSProperties = {
    transform: isCentered ? `translateX(${offset ?? 0}px)` : undefined,
    opacity: offset === null && !skipIntro ? 0 : 1,
    transition: `transform ${MOVES[phase] ?? '320ms cubic-bezier(0.4, 0, 0.2, 1)'}, opacity 200ms`,
  }
  const isTyping = phase === 'typing'
  const isSaid = isTyping || phase === 'settling' || phase === 'idle'
  return (
    <h1 className="home-greeting-row" aria-label={text}>
      <span ref={orb} className="home-orb" style={place} aria-hidden="true">
        {phase !== 'idle' && <LoadingMark phase={phase} />}
        <span className={cx('home-orb-marks', (isSaid || phase === 'morphing') && 'is-shown')}>
          <FadingMark state="idle" shown={!(phase === 'idle' && busy)} />
          <FadingMark state="thinking" shown={phase === 'idle' && busy} />
        </span>
      </span>
      <span aria-hidden="true" className={cx('home-greeting-text', isSaid && 'is-shown')}>
        {isTyping ? text.slice(0, typedCount) : text}
        {/* It has its place from the start: what stands below must not move. */}
        {isTyping && <span className="home-greeting-rest">{text.slice(typedCount)}</span>}
      </span>
    </h1>
  )
}

function LoadingMark({ phase }: { readonly phase: HandOffPhase }) {
  const isShown = phase === 'loading'
  const isDot = phase === 'collapsing' || phase === 'traveling'
  return (
    <>
      <span className={cx('home-orb-loading', isShown && 'is-shown')}>
        <OrbitMark state="thinking" size={64} paused={useDelayedFlag(!isShown, 500)} />
      </span>
      <span className={cx('home-orb-dot', isDot && 'is-shown')} />
    </>
  )
}

const FADE_MS = 800

function FadingMark(props: { readonly state: 'idle' | 'thinking'; readonly shown: boolean }) {
  const { state, shown } = props
  return (
    <span className={cx('home-orb-mark', shown && 'is-shown')}>
      <OrbitMark state={state} size={42} paused={useDelayedFlag(!shown, FADE_MS)} />
    </span>
  )
}
