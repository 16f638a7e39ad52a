import { escapeHtml } from '../../../shared/text/escape-html'
import { drawChart } from '../../../shared/documents/chart/draw-chart'
import { wordsAt } from '../../../shared/documents/chart/drawing'
import type { Drawing, Figures, Ink, Shape, Words } from '../../../shared/documents/chart/drawing'
import { parseUnit, truncateLabel } from '../../../shared/documents/chart/numbers'
import { sharesOf } from '../../../shared/documents/chart/ring'
import { chartData, figuresOf } from '../../../shared/documents/chart/table'
import type { DocChart, DocTab } from '../../../shared/documents/document'
import type { ChipText } from '../../../shared/documents/inline/render'
import { roomFor } from '../../../shared/text/text-room'

/** It is drawn as on the screen, and shown larger: as wide as the texts of an exported page. */
const WIDTH = 560
const SHOWN = 704

/** The page's colours by day. */
const SERIES = '#43474b #84898e #b5b8ba #b3a382 #8aa99b #b5948d #a098b9 #82a2b5'.split(' ')
const USES = { none: 'none', hover: 'none', grid: '#e6e6e4', surface: '#fff' } as const
const LOOKS = {
  title: 'fill="#1b1d1f" font-size="13" font-weight="600"',
  axis: 'fill="#64696e" font-size="10.5"',
  name: 'fill="#43474b" font-size="12"',
  value: 'fill="#1b1d1f" font-size="11"',
  sum: 'fill="#1b1d1f" font-size="18" font-weight="600"',
} as const

const colorOf = (ink: Ink) => (typeof ink === 'number' ? SERIES[ink % SERIES.length] : USES[ink])

const shapeSvg = ({ path, fill = 'none', stroke = 'none', strokeWidth = 1, opacity = 1 }: Shape) =>
  `<path d="${path}" fill="${colorOf(fill)}" stroke="${colorOf(stroke)}" stroke-width="${strokeWidth}" opacity="${opacity}"/>`

const wordsSvg = ({ text, x, y, align, look }: Words) =>
  `<text x="${x}" y="${y}" text-anchor="${align}" ${LOOKS[look]}>${escapeHtml(text)}</text>`

const keySvg = (index: number, name: string) =>
  `<tspan fill="${colorOf(index)}">■</tspan> ${escapeHtml(name)}`

/** What a letter takes where a program lacks the page's fonts. */
const LETTER_PX = 6.5
const BETWEEN = '\u00A0\u00A0\u00A0 '

/** Texts after each other, in as many lines as they need. */
function inLines(texts: readonly string[], svgOf: (text: string, at: number) => string) {
  const lines: string[] = []
  let left = 0
  for (const [at, text] of texts.entries()) {
    const width = roomFor(text) * LETTER_PX
    const isNext = width >= left
    left = (isNext ? WIDTH : left) - width
    lines.push((isNext ? '' : (lines.pop() ?? '')) + svgOf(text, at))
  }
  return lines
}

const LINE = 18

/** The title, and the names of several series. */
function headSvg({ title, unit, chart }: DocChart, series: Figures['series']): readonly string[] {
  const { word } = parseUnit(unit)
  const heading = [title, word && `(${word})`].filter(Boolean).join(' ')
  // Chinese and Japanese have no spaces, and go on in the next line anywhere.
  const words = heading.split(/(?<=[\s\u2E80-\u{10FFFF}])/u).filter(Boolean)
  const names = chart === 'donut' || series.length < 2 ? [] : series.map(({ name }) => name)
  const keys = inLines(
    names.map((name) => `■ ${name}${BETWEEN}`),
    (_, at) => `${keySvg(at, names[at] ?? '')}${BETWEEN}`,
  )
  return [
    ...inLines(words, escapeHtml).map((line) => [LOOKS.title, line]),
    ...keys.map((line) => [LOOKS.name, line]),
  ].map(([look, line], at) => `<text y="${(at + 0.75) * LINE}" ${look}>${line}</text>`)
}

const RING_GAP = 24
const ROW = 26
const LONGEST_LABEL = 34

/** The list beside a ring, which the page writes itself. */
function sharesSvg(figures: Figures, ring: Pick<Drawing, 'height'>): string {
  const top = Math.max(0, (ring.height - figures.labels.length * ROW) / 2)
  const rows = sharesOf(figures).map(({ value, share }, at) => {
    const y = top + ROW * (at + 0.5) + 4
    const name = truncateLabel(figures.labels[at] ?? '', LONGEST_LABEL)
    const amount = `${figures.fmt(value)} · ${Math.round(share * 100)}%`
    return `<text x="${ring.height + RING_GAP}" y="${y}" ${LOOKS.name}>${keySvg(at, name)}</text>${wordsSvg(wordsAt(WIDTH, y, amount, 'end', 'name'))}`
  })
  return rows.join('')
}

/** Long amounts reach beyond their axis. */
const EDGE = 16
/** A missing figure reads the same. Axes without any would look like a fault. */
const NOTHING = { height: LINE, shapes: [], words: [wordsAt(0, 10, '—', 'start')] }

/** One of these, as word processors leave them in what they copy, and the picture would be none. */
const NO_XML = /[\p{Cc}\uFFFE\uFFFF]/gu

/** A chart for paper and for other programs: by day, with its title and its names. */
export function chartSvg(chart: DocChart, tab: DocTab, chipText: ChipText): string {
  const { chart: kind, unit } = chart
  const figures = figuresOf(chartData(chart, tab, chipText), unit)
  const head = headSvg(chart, figures?.series ?? [])
  const top = head.length * LINE + 4
  const [left, list] = kind === 'donut' ? [0, (figures?.labels.length ?? 0) * ROW] : [EDGE, 0]
  const view = { kind, width: WIDTH - left, isPaper: true }
  const drawing = figures ? drawChart({ ...figures, ...view }) : NOTHING
  const height = top + Math.max(drawing.height, list) + 4
  const shares = figures && list > 0 ? sharesSvg(figures, drawing) : ''
  const svg = [...drawing.shapes.map(shapeSvg), ...drawing.words.map(wordsSvg), shares].join('')
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${SHOWN}" height="${(height * SHOWN) / WIDTH}" viewBox="0 0 ${WIDTH} ${height}" font-family="system-ui, 'Segoe UI', 'Liberation Sans', 'DejaVu Sans', sans-serif" stroke-linejoin="round"><rect width="100%" height="100%" fill="#fff"/>${head.join('')}<g transform="translate(${left} ${top})">${svg}</g></svg>`
  return picture.replaceAll(NO_XML, ' ')
}
