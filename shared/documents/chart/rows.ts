import { gridLine, sideBySide, wordsAt } from './drawing'
import type { ChartView, Drawing, Shape } from './drawing'
import { truncateLabel } from './numbers'
import { niceScale } from './scale'
import { roundedBarPath } from './shapes'

const OF_WIDTH = 0.34
const WIDEST_LABELS = 160
const LABEL_GAP = 10
const LEAST_PLOT = 60
const VALUE_ROOM = 44
const LEAST_ROW = 28
const BAR_ROOM = 14
const ROW_GAP = 10
const RADIUS = 4
const LONGEST_LABEL = 24
const LETTER_PX = 6.5

/** One row a label, with its values as bars. */
export function drawRows(view: ChartView): Drawing {
  const { labels, series, width, fmt, hover = null, isPaper } = view
  const labelsEnd = Math.min(Math.round(width * OF_WIDTH), WIDEST_LABELS)
  const start = labelsEnd + LABEL_GAP
  const room = Math.max(LEAST_PLOT, width - start - VALUE_ROOM)
  const row = Math.max(LEAST_ROW, series.length * BAR_ROOM + 12)
  const end = labels.length * row
  const { lo, hi, ticks } = niceScale(series.flatMap(({ values }) => values))
  const x = (value: number) => start + ((value - lo) / (hi - lo)) * room

  const grid = ticks.map((tick) => gridLine(`M${x(tick)},0V${end}`))
  const amounts = ticks.map((tick) => wordsAt(x(tick), end + 16, fmt(tick)))
  const longest = Math.max(...amounts.map(({ text }) => text.length + 1))
  const every = Math.ceil((longest * LETTER_PX * (ticks.length - 1)) / room)
  const letters = Math.min(LONGEST_LABEL, Math.floor(labelsEnd / LETTER_PX))
  const names = labels.map((label, at) =>
    wordsAt(labelsEnd, row * (at + 0.5) + 4, truncateLabel(label, letters), 'end', 'name'),
  )
  const bars = sideBySide(view, row - ROW_GAP).map((bar) => {
    const { at, ink, value, start: above, size } = bar
    const [left, right] = [x(Math.min(0, value)), x(Math.max(0, value))]
    const y = row * (at + 0.5) + above
    const box = { x: left, y, width: Math.max(1, right - left), height: size }
    return {
      shape: { path: roundedBarPath(box, RADIUS, value < 0 ? 'left' : 'right'), fill: ink },
      words: wordsAt(right + 6, y + size / 2 + 4, fmt(value), 'start', 'value'),
    }
  })
  const pointed: Shape = { path: `M0,${row * (hover ?? 0)}h${width}v${row}H0Z`, fill: 'hover' }
  return {
    height: end + 24,
    shapes: [...grid, ...(hover === null ? [] : [pointed]), ...bars.map(({ shape }) => shape)],
    words: [
      ...amounts.filter((_, at) => at % every === 0),
      ...names,
      ...(series.length === 1 || isPaper ? bars.map(({ words }) => words) : []),
    ],
    labelAt: (_, y) => Math.min(labels.length - 1, Math.max(0, Math.floor(y / row))),
    tip: { x: start + 12, y: row * ((hover ?? 0) + 1) },
  }
}
