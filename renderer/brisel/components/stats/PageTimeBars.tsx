/*
 * Draws seconds per page as a row of buttons scaled against a shared axis, with clock ticks at the
 * side and page numbers below. Two pieces of state drive it: the bar that holds the single tab
 * stop, and the bar whose tip is showing. Pointer and focus both set the second, but only focus
 * moves the first. Arrow keys change neither directly; they focus another button, and its focus
 * handler updates both.
 */
import { useRef, useState, type CSSProperties, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import type { StatsSection } from '../../lib/sharing/stats'
import {
  axisScale,
  formatPercent,
  formatStatsClock,
  formatStatsDuration,
} from '../../lib/sharing/stats-format'
import './stats.css'

interface PageTimeBarsProps {
  readonly bars: readonly StatsSection[]
  /** The time of one reader, or the average of all. */
  readonly mode?: 'spent' | 'avg'
  readonly label: string
}

/**
 * The plot is marked as crowded only above this count, so 24 bars are still plain and 25 are not.
 */
const MANY = 24
/**
 * Upper limit for the page numbers printed under the bars, not for the bars themselves.
 */
const NUMBERS = 8

/**
 * Each move takes the current index and the last one and returns the next. The ends clamp instead
 * of wrapping, so ArrowRight on the last bar stays there.
 */
const MOVES: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowRight: (at, last) => Math.min(last, at + 1),
  ArrowDown: (at, last) => Math.min(last, at + 1),
  ArrowLeft: (at) => Math.max(0, at - 1),
  ArrowUp: (at) => Math.max(0, at - 1),
  Home: () => 0,
  End: (_, last) => last,
}

/** How long people stay on each page. One bar is in the tab order; arrows lead to the others. */
export function PageTimeBars({ bars, mode = 'spent', label }: PageTimeBarsProps) {
  const t = useTexts('artifacts')
  const [focused, setFocused] = useState(0)
  const [active, setActive] = useState<number | null>(null)
  const plot = useRef<HTMLDivElement>(null)
  // The leading 0 gives Math.max a result for an empty list, where it would otherwise return
  // -Infinity. The hooks and this scale run before the empty check below.
  const { top, ticks, fraction } = axisScale(Math.max(0, ...bars.map(({ seconds }) => seconds)))
  // Step between printed numbers: 30 bars give ceil(30 / 8) = 4, so 1, 5, 9 and so on up to 29
  // appear, eight in all. Up to 8 bars give 1, and each is numbered.
  const every = Math.max(1, Math.ceil(bars.length / NUMBERS))
  const nameOf = (bar: StatsSection, at: number) =>
    bar.label || t('stats.pages.untitled', { number: at + 1 })
  // Spoken text of a bar. It carries position, name and time because the ticks, numbers and tip
  // are all hidden from assistive technology.
  const describe = (bar: StatsSection, at: number) => {
    const values = {
      number: at + 1,
      total: bars.length,
      name: nameOf(bar, at),
      time: formatStatsDuration(bar.seconds),
    }
    if (mode === 'spent') return t('stats.pages.barSpent', values)
    return bar.reach === null
      ? t('stats.pages.barAvg', values)
      : t('stats.pages.barAvgReach', { ...values, reach: formatPercent(bar.reach) })
  }
  const move = (event: KeyboardEvent) => {
    // A key outside the table yields undefined and keeps its default action, so Tab still leaves
    // the group.
    const next = MOVES[event.key]?.(focused, bars.length - 1)
    if (next === undefined) return
    event.preventDefault()
    // The index is matched to DOM order, so the bars must stay the only buttons inside the plot.
    plot.current?.querySelectorAll('button')[next]?.focus()
  }
  const shown = active === null ? undefined : bars[active]
  if (bars.length === 0) return null
  return (
    <div className="bars" data-many={bars.length > MANY || undefined}>
      <div className="bars-ticks" aria-hidden="true">
        {ticks.map((tick) => (
          <span key={tick} style={{ bottom: `${(tick / top) * 100}%` }}>
            {formatStatsClock(tick, { fraction })}
          </span>
        ))}
      </div>
      {/* The bars take the focus; the group only moves it among them. */}
      {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus, jsx-a11y/no-noninteractive-element-interactions */}
      <div
        ref={plot}
        className="bars-plot"
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- no field is in it
        role="group"
        aria-label={label}
        onKeyDown={move}
        onPointerLeave={() => setActive(null)}
      >
        {bars.map((bar, at) => (
          <button
            key={bar.key}
            type="button"
            className="bar"
            style={{ '--height': `${(bar.seconds / top) * 100}%` } as CSSProperties}
            data-active={at === active || undefined}
            data-empty={bar.seconds === 0 || undefined}
            tabIndex={at === focused ? 0 : -1}
            aria-label={describe(bar, at)}
            onPointerEnter={() => setActive(at)}
            onFocus={() => {
              // Blur clears the tip but not this index, so tabbing back lands on the bar that was
              // last focused.
              setFocused(at)
              setActive(at)
            }}
            onBlur={() => setActive(null)}
          />
        ))}
        {shown && active !== null && (
          <BarTip bar={shown} at={active} total={bars.length} mode={mode} />
        )}
      </div>
      <div className="bars-numbers" aria-hidden="true">
        {bars.map(({ key }, at) => (
          <span key={key}>{at % every === 0 && at + 1}</span>
        ))}
      </div>
    </div>
  )
}

interface BarTipProps extends Required<Pick<PageTimeBarsProps, 'mode'>> {
  readonly bar: StatsSection
  readonly at: number
  readonly total: number
}

/** Never leaves the panel: near an end it grows away from that. */
function BarTip({ bar, at, total, mode }: BarTipProps) {
  const t = useTexts('artifacts')
  // Centre of the bar in percent of the width: the first of 10 sits at 5, the last at 95.
  const place = ((at + 0.5) / total) * 100
  // With 10 bars, the third (25) opens from its start, the fourth (35) is centred and the eighth
  // (75) is aligned to its end.
  const side = place < 30 ? 'start' : place > 70 ? 'end' : 'center'
  return (
    <div className="bar-tip" style={{ left: `${place}%` }} data-side={side} aria-hidden="true">
      <span>{t('stats.pages.position', { number: at + 1, total })}</span>
      {bar.label && <b>{bar.label}</b>}
      <span>
        {t(mode === 'avg' ? 'stats.pages.avgTime' : 'stats.pages.timeSpent')}
        <span>{formatStatsClock(bar.seconds, { fraction: true })}</span>
      </span>
      {mode === 'avg' && bar.reach !== null && (
        <span>
          {t('stats.pages.reached')}
          <span>{formatPercent(bar.reach)}</span>
        </span>
      )}
    </div>
  )
}
