import { type CSSProperties, useEffect, useRef } from 'react'
import { cx } from '../cx'
import { usePrefersReducedMotion } from '../motion'
import { drawOrbit, type OrbitState } from './drawing'
import './orbit.css'

export interface OrbitMarkProps {
  readonly state?: OrbitState
  /** Fixed colours; without it the mark takes the page's. */
  readonly theme?: 'light' | 'dark'
  readonly size?: number | string
  readonly className?: string
  readonly style?: CSSProperties
  readonly title?: string
  readonly orbitPeriodMs?: number
  readonly paused?: boolean
}

const PERIODS_MS: Readonly<Record<string, number>> = { thinking: 1400, idle: 4500 }

/** Each picture is laid out and painted anew. For something so small this is smooth. */
const FRAME_MS = 40
/** Nobody is there. Whoever comes back finds it at work. */
const AWAY_FRAME_MS = 250

/** Draws again and again, until the returned function is called. */
function keepDrawing(draw: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const next = () => {
    draw()
    const pause = document.body.hasAttribute('data-away') ? AWAY_FRAME_MS : FRAME_MS
    timer = setTimeout(() => {
      frame = requestAnimationFrame(next)
    }, pause)
  }
  let frame = requestAnimationFrame(next)
  return () => {
    clearTimeout(timer)
    cancelAnimationFrame(frame)
  }
}

/** A long answer moves the mark above it off the screen, where nobody needs its frames. */
function watchSight(picture: Element | null, look: (isSeen: boolean) => void): () => void {
  if (!picture || typeof IntersectionObserver === 'undefined') return () => undefined
  const observer = new IntersectionObserver((entries) =>
    look(entries.at(-1)?.isIntersecting ?? true),
  )
  observer.observe(picture)
  return () => observer.disconnect()
}

/** Drawn apart from the page, whose rules would be asked about each new shape in each frame. */
function pictureIn(host: HTMLElement): Element {
  const root = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
  if (!root.firstElementChild)
    root.innerHTML =
      '<svg viewBox="0 0 24 24" style="display:block;width:100%;height:100%;overflow:visible"></svg>'
  return root.firstElementChild as Element
}

/** The agent's mark: a dot that circles slowly at rest, and fast around a figure at work. */
export function OrbitMark(props: OrbitMarkProps) {
  const { state = 'idle', theme, size = 18, paused = false, className, style, title } = props
  const period = props.orbitPeriodMs ?? PERIODS_MS[state] ?? 1400
  const still = usePrefersReducedMotion() || paused
  const start = useRef<number>(undefined)
  const picture = useRef<HTMLSpanElement>(null)
  const layer = useRef<HTMLSpanElement>(null)

  useEffect(() => {
    const from = (start.current ??= performance.now())
    const draw = () => {
      const elapsed = performance.now() - from
      if (picture.current) pictureIn(picture.current).innerHTML = drawOrbit(state, elapsed, period)
    }
    draw()
    if (state !== 'thinking' || still) return
    let rest = keepDrawing(draw)
    const endWatch = watchSight(picture.current, (isSeen) => {
      rest()
      if (isSeen) rest = keepDrawing(draw)
    })
    return () => {
      endWatch()
      rest()
    }
  }, [state, period, still])

  // At rest nothing is drawn: the stylesheet turns the dot. It starts from where the time since
  // the mark appeared puts it, so that another period makes no jump.
  useEffect(() => {
    if (state !== 'idle' || !layer.current) return
    const elapsed = performance.now() - (start.current ?? 0)
    layer.current.style.animationDelay = `${-Math.round(elapsed % period)}ms`
  }, [state, period])

  const length = typeof size === 'number' ? `${size}px` : size
  return (
    <span
      className={cx('orbit-morph', className)}
      data-state={state}
      data-theme={theme}
      title={title}
      aria-hidden="true"
      style={{ '--om-size': length, ...style } as CSSProperties}
    >
      <span ref={picture} className="orbit-picture" />
      {state === 'idle' && (
        <span
          key={period}
          ref={layer}
          className="orbit-layer"
          style={{
            animationDuration: `${period}ms`,
            animationPlayState: still ? 'paused' : 'running',
          }}
        >
          <svg viewBox="0 0 24 24">
            <circle cx="20.5" cy="12" r="1" />
          </svg>
        </span>
      )}
    </span>
  )
}
