/*
 * Turns the XML of a chart into plain data that the drawing code can use without knowing the file.
 * Each known group in the plot area gives its kind to its series, and their values come from the
 * points kept in the chart or, without those, from the cells that a formula names. Colours fall
 * back to the theme's accents. Stacking and categories are taken from the first group alone.
 */
import { colourIn, type DrawingColours } from '../drawing-colours'
import { attribute, childOf, childrenOf, numberOf, within } from '../xml'

export type SeriesKind =
  | 'column'
  | 'bar'
  | 'line'
  | 'area'
  | 'pie'
  | 'ring'
  | 'points'
  | 'radar'
  | 'filled-radar'

export interface Series {
  readonly kind: SeriesKind
  readonly name: string
  readonly colour: string
  /**
   * NaN stands for a blank or a word, so whoever draws these has to deal with it.
   */
  readonly values: readonly number[]
  /** Only for single points: where they stand from left to right. */
  readonly across: readonly number[]
  /** Whether a line leads from one to the next. */
  readonly isLinked: boolean
  /** Of single slices, which have a colour each. */
  readonly sliceColours: readonly string[]
}

export interface Chart {
  readonly title: string
  readonly categories: readonly string[]
  readonly series: readonly Series[]
  readonly stacking: 'none' | 'stacked' | 'percent'
  readonly legend: 'none' | 'right' | 'bottom'
}

/** Looks a range of cells up, for programs that don't write its values into the chart. */
export type ReadCells = (range: string) => readonly string[]

/**
 * The keys also decide which children of the plot area count as groups: axes and other elements
 * are not among them and get left out.
 */
const KINDS: Readonly<Record<string, SeriesKind>> = {
  barChart: 'column',
  bar3DChart: 'column',
  lineChart: 'line',
  line3DChart: 'line',
  areaChart: 'area',
  area3DChart: 'area',
  pieChart: 'pie',
  pie3DChart: 'pie',
  doughnutChart: 'ring',
  scatterChart: 'points',
  bubbleChart: 'points',
  radarChart: 'radar',
  ofPieChart: 'pie',
  stockChart: 'line',
}
const ACCENTS = 6

/** The values that a chart keeps, or those of the cells that it names. */
function valuesOf(holder: Element | undefined, readCells: ReadCells): readonly string[] {
  const points = within(holder, 'pt')
  // A missing or zero count falls back to the number of points.
  const count = numberOf(within(holder, 'ptCount')[0], 'val') || points.length
  if (points.length === 0) return readCells(within(holder, 'f')[0]?.textContent ?? '')
  // Blanks are filled in first, since a file may skip empty cells: a count of 4 with points at 0
  // and 3 gives two empty texts between them. The limit keeps a huge count from taking up memory,
  // and points beyond the end are dropped.
  const values = Array.from({ length: Math.min(count, 10_000) }, () => '')
  for (const point of points) {
    const index = numberOf(point, 'idx')
    if (index < values.length) values[index] = childOf(point, 'v')?.textContent ?? ''
  }
  return values
}

const textIn = (holder: Element | undefined): string =>
  within(holder, 't')
    .map(({ textContent }) => textContent ?? '')
    .join('')

const nameOf = (series: Element, readCells: ReadCells): string => {
  const name = childOf(series, 'tx')
  return childOf(name, 'v')?.textContent ?? valuesOf(name, readCells)[0] ?? ''
}

/**
 * Direction and style come before the table, which knows one kind for each element name: a
 * `barChart` is a column chart unless its `barDir` says `bar`.
 */
function kindOf(group: Element): SeriesKind {
  if (attribute(childOf(group, 'barDir'), 'val') === 'bar') return 'bar'
  if (attribute(childOf(group, 'radarStyle'), 'val') === 'filled') return 'filled-radar'
  return KINDS[group.localName] ?? 'column'
}

/** Where single points stand. Words have no place on a scale, so they count from one. */
const placesOf = (values: readonly number[]): readonly number[] =>
  values.some(Number.isFinite) ? values : values.map((_, index) => index + 1)

export function readChart(
  root: Element,
  colours: DrawingColours,
  readCells: ReadCells = () => [],
): Chart {
  const chart = childOf(root, 'chart')
  const groups = childrenOf(childOf(chart, 'plotArea')).filter(
    ({ localName }) => localName in KINDS,
  )
  // `Number('')` would be 0, so blanks are made NaN to keep a gap apart from a real zero.
  const numbers = (holder: Element | undefined) =>
    valuesOf(holder, readCells).map((value) => (value.trim() === '' ? Number.NaN : Number(value)))
  // Starts again after six: index 5 gives `accent6`, index 6 gives `accent1`.
  const accent = (index: number) =>
    `#${colours.colours.get(`accent${(index % ACCENTS) + 1}`) ?? '4472C4'}`
  // The first colour found wins: the surface, then the line, then the marker. Lines and points
  // often have no surface colour.
  const fillOf = (holder: Element | undefined) => {
    const properties = childOf(holder, 'spPr')
    return (
      colourIn(childOf(properties, 'solidFill'), colours) ||
      colourIn(childOf(properties, 'ln', 'solidFill'), colours) ||
      colourIn(childOf(holder, 'marker', 'spPr', 'solidFill'), colours)
    )
  }
  // Counts on across groups, so that a line drawn over columns doesn't begin with the first accent
  // again.
  let count = 0
  const series = groups.flatMap((group) => {
    const kind = kindOf(group)
    const isLinked = /line|smooth/i.test(attribute(childOf(group, 'scatterStyle'), 'val'))
    return childrenOf(group, 'ser').map((each): Series => {
      const index = count
      count += 1
      const values = numbers(childOf(each, 'val') ?? childOf(each, 'yVal'))
      // Colours that single slices have of their own, by their index. The others take the accent
      // of their place.
      const slices = new Map(
        childrenOf(each, 'dPt').map((point) => [
          numberOf(childOf(point, 'idx'), 'val'),
          fillOf(point),
        ]),
      )
      return {
        kind,
        name: nameOf(each, readCells),
        colour: fillOf(each) || accent(index),
        values,
        across: placesOf(numbers(childOf(each, 'xVal'))),
        isLinked: isLinked && !childOf(each, 'spPr', 'ln', 'noFill'),
        sliceColours: values.map((_, at) => slices.get(at) || accent(at)),
      }
    })
  })
  const [first] = groups
  const grouping = attribute(childOf(first, 'grouping'), 'val')
  const [firstSeries] = childrenOf(first, 'ser')
  // A place that ends in `b` or `t` puts the legend at the bottom; `r`, `l` and `tr` put it on the
  // right.
  const legend = childOf(chart, 'legend')
  const place = attribute(childOf(legend, 'legendPos'), 'val')
  return {
    title: textIn(childOf(chart, 'title')),
    categories: valuesOf(childOf(firstSeries, 'cat'), readCells),
    series,
    stacking:
      grouping === 'percentStacked' ? 'percent' : grouping === 'stacked' ? 'stacked' : 'none',
    legend: legend ? (/[bt]$/.test(place) ? 'bottom' : 'right') : 'none',
  }
}
