/*
 * Checks the chart code from its numbers up: axis ticks, number formats, cut labels and single
 * shapes, then whole drawings. `drawn` builds a view from columns of values with made-up labels
 * and names, and the tests look into the `Drawing` that comes back. Nothing is rendered, so paths
 * are judged by their text, for instance by how many M commands they hold.
 */
import { expect, test } from 'vitest'
import { drawChart } from './draw-chart'
import type { ChartView, Drawing } from './drawing'
import { chartNumberFormat, truncateLabel } from './numbers'
import { niceScale, stackedExtents } from './scale'
import { donutArcs, roundedBarPath } from './shapes'

test.each([
  [
    [12, 18, 15, 24],
    [0, 10, 20, 30],
  ],
  [
    [-5, 3],
    [-5, 0, 5],
  ],
  [[null], [0, 0.5, 1]],
  [[1234], [0, 500, 1000, 1500]],
  [[7], [0, 2, 4, 6, 8]],
  [
    [-40, -10],
    [-40, -20, 0],
  ],
  [[0.3], [0, 0.1, 0.2, 0.3]],
])('an axis for %j has the ticks %j', (values, ticks) => {
  expect(niceScale(values).ticks).toEqual(ticks)
})

// The largest size decides for all values: 10,000 turns 1500 into 1.5K, while 9,999 keeps full
// figures. A currency stands behind the minus sign, and a word such as "hours" is left out of the
// text.
test.each([
  [[9999, -3], undefined, ['9,999', '−3']],
  [[10_000, 1500], undefined, ['10K', '1.5K']],
  [[1500, -3], '$', ['$1,500', '−$3']],
  [[3, null], 'hours', ['3', '—']],
])('%j in %s reads %j', (values, unit, texts) => {
  expect(values.map(chartNumberFormat(values, unit))).toEqual(texts)
})

test('shapes', () => {
  expect(truncateLabel('Seat minimum', 6)).toBe('Seat …')
  // One of the 9 is kept for the ellipsis. Four of these characters fill the other 8, so length is
  // counted in room, not in characters.
  expect(truncateLabel('東京本社営業部', 9)).toBe('東京本社…')
  expect(roundedBarPath({ x: 0, y: 0, width: 0, height: 5 }, 4, 'up')).toBe('')
  const series = [
    { name: 'a', values: [5, -1] },
    { name: 'b', values: [-2, null] },
  ]
  // For x the values 5 and -2 reach to both sides of zero. For y there is only -1, as null adds
  // nothing, and the range still includes 0.
  expect(stackedExtents(['x', 'y'], series)).toEqual([
    [-2, 5],
    [-1, 0],
  ])
  expect(donutArcs([0, 4], 10, 6)[1]?.path.match(/M/g)).toHaveLength(2)
})

type Values = ChartView['series'][number]['values']

function drawn(kind: string, width: number, ...columns: readonly Values[]): Drawing {
  const labels = (columns[0] ?? []).map((_, at) => `Day ${at + 1}`)
  const series = columns.map((values, at) => ({ name: `Stall ${at}`, values }))
  return drawChart({ kind, width, labels, series, fmt: chartNumberFormat(columns.flat()) })
}

/** What is drawn in the colour of a series. */
const marks = ({ shapes }: Drawing) =>
  shapes.filter(({ fill, stroke }) => [fill, stroke].some((ink) => typeof ink === 'number'))

test('each of many bars can be seen in a narrow window', () => {
  // Values start at 1, since a bar without size has an empty path and would be missing from the 10
  // × 12 = 120.
  const year = Array.from({ length: 12 }, (_, at) => at + 1)
  const stalls = Array.from({ length: 10 }, () => year)
  for (const kind of ['bar', 'hbar', 'stacked']) {
    const bars = marks(drawn(kind, 240, ...stalls))
    expect(bars.filter(({ path }) => path !== '')).toHaveLength(120)
  }
})

test('a missing value breaks a line and its area, and one that stands alone is a dot', () => {
  // The gaps at 3 and 5 leave the runs 0–2, 4 and 6–29, hence three M commands in each path.
  const days = Array.from({ length: 30 }, (_, at) => (at === 3 || at === 5 ? null : 4))
  const [area, line, ...dots] = marks(drawn('area', 600, days))
  expect(area?.path.match(/M/g)).toHaveLength(3)
  expect(line?.path.match(/M/g)).toHaveLength(3)
  expect(dots).toHaveLength(2)
})

test.each([
  {
    kind: 'bar',
    places: [
      [0, 0, 0],
      [599, 200, 3],
      [180, 100, 1],
    ],
  },
  {
    kind: 'hbar',
    places: [
      [10, 5, 0],
      [10, 110, 3],
      [300, 40, 1],
    ],
  },
  // Clockwise from the top, a quarter each, and none in its hole.
  {
    kind: 'donut',
    places: [
      [110, 10, 0],
      [90, 10, 3],
      [110, 190, 1],
      [100, 100, null],
    ],
  },
] as const)('what is pointed at in a chart of the kind $kind', ({ kind, places }) => {
  // Upright bars are told apart by x and rows by y: (10, 5) and (10, 110) share their x, yet give
  // 0 and 3.
  const { labelAt } = drawn(kind, 600, [5, 5, 5, 5])
  for (const [x, y, label] of places) expect(labelAt(x, y)).toBe(label)
})
