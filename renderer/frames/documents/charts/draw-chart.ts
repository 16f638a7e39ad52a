/*
 * Draws a chart as an SVG element of a given size: title on top, then the legend, then the drawing
 * in the room that is left. Each step takes its share of the area, so the legend must be laid out
 * before the plot. The kind of the first series picks the drawing for the whole chart. Text widths
 * are estimated from the number of letters, not measured.
 */
import { notShown } from '../language'
import { drawPlot } from './plot'
import { drawRadar } from './radar'
import type { Chart, SeriesKind } from './read-chart'
import { drawSlices } from './slices'
import { svg, type Area } from './svg'

const TEXT = 11
/**
 * Height of one row of the legend.
 */
const LINE = 18
/** What a letter takes up, so that nothing has to be laid out. */
const LETTER = 6.2

interface Entry {
  readonly name: string
  readonly colour: string
}

/**
 * Slices of a round chart are coloured by category, so its legend lists the categories with the
 * colours of the first series. Otherwise a series has a name and a colour itself and serves as an
 * entry unchanged.
 */
function entriesOf({ series, categories }: Chart): readonly Entry[] {
  const [first] = series
  const isRound = first?.kind === 'pie' || first?.kind === 'ring'
  return isRound
    ? categories.map((name, index) => ({ name, colour: first.sliceColours[index] ?? '' }))
    : series
}

/**
 * The ellipsis counts as a letter: a width of 62 holds 10, so a name of 12 keeps 9 and gets the
 * sign. At least one letter's room is assumed, even for a negative width.
 */
const cut = (text: string, width: number): string => {
  const letters = Math.max(1, Math.round(width / LETTER))
  return text.length > letters ? `${text.slice(0, letters - 1)}…` : text
}

/** Names what the colours mean, and leaves the rest of the room. */
function drawLegend(chart: Chart, area: Area): { readonly drawn: SVGElement; readonly rest: Area } {
  const drawn = svg('g')
  const entries = entriesOf(chart)
  if (chart.legend === 'none' || entries.length === 0) return { drawn, rest: area }
  const widest = Math.max(...entries.map(({ name }) => name.length)) * LETTER + 24
  // A long name may take a third of the width at most and is cut to fit, so the plot keeps the
  // larger part.
  const width = Math.min(widest, area.width / 3)
  const isBelow = chart.legend === 'bottom'
  // With names of up to 10 letters a column is 86 wide; a width of 376 then holds 4, and 6 entries
  // take 2 lines, 36 high. Beside the plot there is one entry to a line.
  const perLine = isBelow ? Math.max(1, Math.floor(area.width / width)) : 1
  const lines = Math.ceil(entries.length / perLine)
  const height = lines * LINE
  // Below the plot the block is centred by the columns it really fills, so a few entries don't
  // cling to the left.
  const left = isBelow
    ? area.left + (area.width - Math.min(entries.length, perLine) * width) / 2
    : area.left + area.width - width
  const top = isBelow ? area.top + area.height - height : area.top + (area.height - height) / 2
  for (const [index, { name, colour }] of entries.entries()) {
    const x = left + (index % perLine) * width + 8
    const y = top + Math.floor(index / perLine) * LINE + LINE / 2
    drawn.append(
      svg('rect', { x, y: y - 4, width: 8, height: 8, rx: 1, fill: colour }),
      svg('text', { x: x + 13, y: y + 4 }, cut(name, width - 24)),
    )
  }
  // The plot gives up the legend's height or its width, never both, and 4 more as a gap.
  const rest = isBelow
    ? { ...area, height: area.height - height - 4 }
    : { ...area, width: area.width - width - 4 }
  return { drawn, rest }
}

/**
 * Kinds that are not listed, such as columns, lines and points, are left to `drawPlot`.
 */
const DRAWINGS: Readonly<Partial<Record<SeriesKind, typeof drawPlot>>> = {
  pie: drawSlices,
  ring: drawSlices,
  radar: drawRadar,
  'filled-radar': drawRadar,
}

/** A chart in the colours of what is around it. */
export function drawChart(chart: Chart, width: number, height: number): Element {
  const [first] = chart.series
  if (!first) return notShown()
  const drawn = svg('svg', { width, height, viewBox: `0 0 ${width} ${height}`, role: 'img' })
  drawn.setAttribute('aria-label', chart.title)
  drawn.style.cssText = `font-size:${TEXT}px;fill:currentColor;overflow:hidden`
  const hasTitle = chart.title !== ''
  if (hasTitle) {
    const title = {
      x: width / 2,
      y: 24,
      'text-anchor': 'middle',
      'font-size': 14,
      'font-weight': 600,
    }
    drawn.append(svg('text', title, cut(chart.title, width * 0.8)))
  }
  // The title's baseline is at 24, so 38 leaves room for what hangs below it.
  const top = hasTitle ? 38 : 12
  const { drawn: legend, rest } = drawLegend(chart, {
    left: 12,
    top,
    width: width - 24,
    height: height - top - 10,
  })
  const draw = DRAWINGS[first.kind] ?? drawPlot
  drawn.append(legend, draw(chart, rest))
  return drawn
}
