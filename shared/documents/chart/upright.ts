import { gridLine, sideBySide, wordsAt } from './drawing'
import type { ChartView, Drawing, Shape } from './drawing'
import { truncateLabel } from './numbers'
import { niceScale, stackedExtents } from './scale'
import { circlePath, roundedBarPath } from './shapes'

const LEFT = 44
const RIGHT = 12
const TOP = 8
const BOTTOM = 192
const LEAST_PLOT = 60
/** A label wants so much room, and a letter so much of it. */
const LABEL_PX = 64
const LETTER_PX = 7
const TOOLTIP_PX = 150

/** A drawing whose values go up, and where things lie in it. */
interface Plot extends ChartView {
  readonly band: number
  /** The middle of a label's band. */
  readonly centre: (index: number) => number
  readonly y: (value: number) => number
}

/** Columns, piled columns, lines and areas, which share their axes. */
export function drawUpright(view: ChartView): Drawing {
  const { kind, labels, series, width, fmt, hover = null } = view
  const values = series.flatMap((one) => one.values)
  const extents = kind === 'stacked' ? stackedExtents(labels, series).flat() : values
  const { lo, hi, ticks } = niceScale(extents)
  const room = Math.max(LEAST_PLOT, width - LEFT - RIGHT)
  const band = room / Math.max(1, labels.length)
  const centre = (index: number) => LEFT + band * (index + 0.5)
  const y = (value: number) => TOP + (BOTTOM - TOP) * (1 - (value - lo) / (hi - lo))
  const plot: Plot = { ...view, band, centre, y }

  const every = Math.max(1, Math.ceil((labels.length * LABEL_PX) / room))
  const letters = Math.max(6, Math.floor((band * every) / LETTER_PX))
  const names = labels.map((label, at) => wordsAt(centre(at), 211, truncateLabel(label, letters)))
  const grid = ticks.map((tick) => gridLine(`M${LEFT},${y(tick)}H${width - RIGHT}`))
  const isLine = kind === 'line' || kind === 'area'
  const middle = centre(hover ?? 0)
  const pointed: Shape = isLine
    ? gridLine(`M${middle},${TOP}V${BOTTOM}`)
    : { path: `M${middle - band / 2},${TOP}h${band}V${BOTTOM}h${-band}Z`, fill: 'hover' }
  const shown = hover === null ? [] : [pointed]
  return {
    height: 220,
    shapes: isLine
      ? [...grid, ...lines(plot, y(Math.max(lo, 0))), ...shown]
      : [...grid, ...shown, ...(kind === 'stacked' ? piles(plot) : columns(plot))],
    words: [
      ...ticks.map((tick) => wordsAt(LEFT - 8, y(tick) + 3.5, fmt(tick), 'end')),
      ...names.filter((_, at) => at % every === 0),
    ],
    labelAt: (x) => Math.min(labels.length - 1, Math.max(0, Math.floor((x - LEFT) / band))),
    tip: { x: Math.min(middle + 12, width - TOOLTIP_PX), y: 12 },
  }
}

const OF_BAND = 0.72
const RADIUS = 4

const columns = (plot: Plot): readonly Shape[] =>
  sideBySide(plot, plot.band * OF_BAND).map(({ at, ink, value, start, size }) => {
    const y = plot.y(Math.max(0, value))
    const height = Math.max(1, plot.y(Math.min(0, value)) - y)
    const box = { x: plot.centre(at) + start, y, width: size, height }
    return { path: roundedBarPath(box, RADIUS, value < 0 ? 'down' : 'up'), fill: ink }
  })

const WIDEST_PILE = 24
const OF_PILED_BAND = 0.6
const GAP = 2

/** Columns of a label stand on each other; those below zero hang. */
function piles({ labels, series, band, centre, y }: Plot): readonly Shape[] {
  const width = Math.min(WIDEST_PILE, band * OF_PILED_BAND)
  const pile = (at: number, sign: 1 | -1) => {
    const all = series.map(({ values }, fill) => ({ value: values[at] ?? 0, fill }))
    const parts = all.filter(({ value }) => value * sign > 0)
    let top = 0
    return parts.map(({ value, fill }, place): Shape => {
      // A line of the ground parts it from the one below.
      const near = y(top) - (place === 0 ? 0 : sign * GAP)
      top += value
      const height = Math.max(1, Math.abs(near - y(top)))
      const box = { x: centre(at) - width / 2, y: Math.min(near, y(top)), width, height }
      const radius = place === parts.length - 1 ? RADIUS : 0
      return { path: roundedBarPath(box, radius, sign > 0 ? 'up' : 'down'), fill }
    })
  }
  return labels.flatMap((_, at) => [...pile(at, 1), ...pile(at, -1)])
}

const MOST_DOTS = 24

/** A missing value breaks a line, and what it fills down to its floor. */
function lines({ kind, labels, series, hover, centre, y }: Plot, floor: number): readonly Shape[] {
  const last = labels.length - 1
  return series.flatMap(({ values }, ink) => {
    const points = labels.flatMap((_, at) => {
      const value = values[at] ?? null
      return value === null ? [] : [{ at, place: [centre(at), y(value)] as const }]
    })
    const known = new Set(points.map(({ at }) => at))
    const way = points.map(({ at, place }) => `${known.has(at - 1) ? 'L' : 'M'}${place}`).join('')
    const area = way.replaceAll(/M([^,]+)[^M]+/g, `$&V${floor}H$1Z`)
    const isAlone = (at: number) => !known.has(at - 1) && !known.has(at + 1)
    const dots = points.filter(({ at }) => {
      return last < MOST_DOTS || at === last || at === hover || isAlone(at)
    })
    return [
      ...(kind === 'area' ? [{ path: area, fill: ink, opacity: 0.1 }] : []),
      { path: way, stroke: ink, strokeWidth: 2 },
      ...dots.map(({ at, place }): Shape => {
        const path = circlePath(...place, at === hover ? 5 : 4)
        return { path, fill: ink, stroke: 'surface', strokeWidth: 2 }
      }),
    ]
  })
}
