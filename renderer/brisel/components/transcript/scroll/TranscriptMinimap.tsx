/*
 * Draws the turns of a scroll box as a column of tick buttons and scrolls the box to the turn
 * whose tick is clicked. Measuring reads the turns from the DOM after mounting, after a new
 * `version` and when the box changes size; too few turns or too little room leave nothing to draw.
 * Scrolling does not measure again: it only looks up the active turn among the tops found last, at
 * most once a frame. A click reports through `onLeave` before the box moves.
 */
import {
  memo,
  useCallback,
  useEffect,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type RefObject,
} from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, TooltipPopup, usePrefersReducedMotion } from '../../../../ui'
import { observeSize } from '../../../../lib/page/observe-size'
import {
  activeTurnIndex,
  answerPreview,
  minimapGeometry,
  thinOut,
  turnMinimapEntries,
  type MinimapEntry,
} from './minimap-turns'
import './scroller.css'

const FEWEST = 3
/**
 * Compared with the count after thinning, so ticks that stand for several turns count once.
 */
const DENSE_OVER = 24
const ABOVE_TURN = 16

export interface TranscriptMinimapProps {
  readonly scrollRef: RefObject<HTMLElement | null>
  /** Another number after each change of the turns. */
  readonly version: number
  /** The person goes elsewhere: what comes in meanwhile must not bring them back. */
  readonly onLeave: () => void
}

interface Measured {
  readonly entries: readonly MinimapEntry[]
  readonly geometry: ReturnType<typeof minimapGeometry>
}
/**
 * One shared object: setting it again lets React skip the render, and its `entries` stay the same
 * array for the effect that depends on them.
 */
const NOTHING: Measured = { entries: [], geometry: null }

function measure(box: HTMLElement): Measured {
  const entries = thinOut(turnMinimapEntries(box))
  const column = entries[0]?.element.closest('.chat-column')
  if (!column || entries.length < FEWEST) return NOTHING
  // The free strip left of the column: with the column at 360 and the box at 300 it is 60, which
  // gives an inset of 12. Below 54 the geometry is null and the map goes.
  const space = column.getBoundingClientRect().left - box.getBoundingClientRect().left
  return { entries, geometry: minimapGeometry(space) }
}

/** What the map shows, and which turn is being read. */
function useTurns({ scrollRef, version }: TranscriptMinimapProps) {
  const [{ entries, geometry }, setMeasured] = useState(NOTHING)
  const [active, setActive] = useState(0)
  const remeasure = useCallback(() => {
    if (scrollRef.current) setMeasured(measure(scrollRef.current))
  }, [scrollRef])
  // `version` isn't read in `remeasure`; it is listed so that changed turns are measured even
  // where the box keeps its size.
  useEffect(remeasure, [remeasure, version])
  useEffect(() => {
    const box = scrollRef.current
    return box ? observeSize(box, remeasure) : undefined
  }, [scrollRef, remeasure])
  useEffect(() => {
    const box = scrollRef.current
    if (!box) return
    const tops = entries.map(({ top }) => top)
    let frame = 0
    const follow = () => {
      // Cleared first, or `schedule` would take the frame for pending and never ask for another.
      frame = 0
      setActive(activeTurnIndex(tops, box.scrollTop, box.clientHeight))
    }
    const schedule = () => {
      frame ||= requestAnimationFrame(follow)
    }
    // No scroll event follows a new measurement, so the active turn is looked up once here.
    follow()
    box.addEventListener('scroll', schedule, { passive: true })
    return () => {
      box.removeEventListener('scroll', schedule)
      cancelAnimationFrame(frame)
    }
  }, [scrollRef, entries])
  return { entries, geometry, active }
}

/** The turns of a conversation as ticks on a ruler, to see where one is and to go to another. */
export const TranscriptMinimap = memo(function TranscriptMinimap(props: TranscriptMinimapProps) {
  const { scrollRef, onLeave } = props
  const t = useTexts('chat')
  const isStill = usePrefersReducedMotion()
  const { entries, geometry, active } = useTurns(props)
  const [pointed, setPointed] = useState<{ index: number; element: Element } | null>(null)
  // Must stay below the hooks, which have to run in the same order on each render.
  if (!geometry) return null

  const goTo = ({ element }: MinimapEntry) => {
    onLeave()
    if (scrollRef.current) scrollToTurn(scrollRef.current, element, isStill ? 'auto' : 'smooth')
  }
  const { inset, peak } = geometry
  const style = {
    '--minimap-inset': `${inset}px`,
    '--minimap-peak': `${peak}px`,
    '--minimap-step': `${(peak - 6) / 6}px`,
  } as CSSProperties
  // The index may be past the end once a new measurement has found fewer turns; then there is no
  // card.
  const shown = pointed && entries[pointed.index]
  return (
    // The pointer only tells what to preview.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <nav
      className={cx(
        'chat-minimap',
        entries.length > DENSE_OVER && 'is-dense',
        pointed && 'is-pointed',
      )}
      aria-label={t('minimap.ariaLabel')}
      style={style}
      onKeyDown={moveFocus}
      onPointerLeave={() => setPointed(null)}
    >
      {entries.map((entry, index) => (
        <button
          key={entry.id}
          type="button"
          className={cx('chat-minimap__tick', index === active && 'is-active')}
          aria-current={index === active ? 'location' : undefined}
          aria-label={t('minimap.goTo', { index: entry.place, snippet: entry.snippet })}
          tabIndex={index === active ? 0 : -1}
          style={
            pointed
              ? ({ '--tick-distance': Math.abs(index - pointed.index) } as CSSProperties)
              : undefined
          }
          onPointerEnter={({ currentTarget }) => setPointed({ index, element: currentTarget })}
          onClick={() => goTo(entry)}
        />
      ))}
      {shown && (
        <TooltipPopup
          key={shown.id}
          anchor={pointed.element}
          side="right"
          sideOffset={10}
          className="chat-minimap__card"
        >
          <strong>{shown.snippet || t('minimap.message')}</strong>
          <span>{answerPreview(shown.element)}</span>
        </TooltipPopup>
      )}
    </nav>
  )
})

const BY_PERSON = ['wheel', 'pointerdown', 'touchstart', 'keydown'] as const

function scrollToTurn(box: HTMLElement, turn: Element, behavior: ScrollBehavior): void {
  // Measured anew at each call: the way still to go, near 0 once the turn stands in its place.
  const distance = () =>
    turn.getBoundingClientRect().top - box.getBoundingClientRect().top - ABOVE_TURN
  const end = box.scrollHeight - box.clientHeight
  // Kept within what the box can scroll: from 200 with 384 to go and an end at 450, the aim is 450
  // and not 584.
  const top = Math.min(Math.max(0, box.scrollTop + distance()), end)
  // Without a move no `scrollend` would come, and the listeners would wait for a later, unrelated
  // one and pull the view back.
  if (Math.abs(top - box.scrollTop) < 1) return
  const way = new AbortController()
  const { signal } = way
  const arrive = () => {
    // Takes off all the listeners first, so that the correction below cannot set off another.
    way.abort()
    // On the way there the heights of turns became known that were only guessed.
    box.scrollTop += distance()
  }
  box.addEventListener('scrollend', arrive, { signal })
  // Whoever goes elsewhere meanwhile is not brought back.
  for (const type of BY_PERSON) {
    // The ticks lie outside the box, so the press that started the move does not end it.
    box.addEventListener(type, () => way.abort(), { signal, passive: true })
  }
  box.scrollTo({ top, behavior })
}

/** One stop for the Tab key; the arrows go from turn to turn. */
function moveFocus(event: KeyboardEvent): void {
  const { target, key } = event
  if (!(target instanceof HTMLElement)) return
  const next =
    key === 'ArrowDown'
      ? target.nextElementSibling
      : key === 'ArrowUp'
        ? target.previousElementSibling
        : null
  if (!(next instanceof HTMLElement)) return
  // Only where the focus moves: at the first tick the up arrow keeps its usual effect.
  event.preventDefault()
  next.focus()
}
