import { expect, test } from 'vitest'
import type { DocColumn, DocTab } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { defaultChartSource, resolveChartData } from './chart-data'
import { chartNumberFormat, truncateLabel } from '../../../../shared/documents/chart/numbers'
import { niceScale, stackedExtents } from '../../../../shared/documents/chart/scale'
import { donutArcs, roundedBarPath } from '../../../../shared/documents/chart/shapes'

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
  expect(truncateLabel('東京本社営業部', 9)).toBe('東京本社…')
  expect(roundedBarPath({ x: 0, y: 0, width: 0, height: 5 }, 4, 'up')).toBe('')
  const series = [
    { name: 'a', values: [5, -1] },
    { name: 'b', values: [-2, null] },
  ]
  expect(stackedExtents(['x', 'y'], series)).toEqual([
    [-2, 5],
    [-1, 0],
  ])
  expect(donutArcs([0, 4], 10, 6)[1]?.path.match(/M/g)).toHaveLength(2)
})

const column = (id: string, name: string, kind: DocColumn['kind']) => ({ id, name, kind })
const table = createBlock<'table'>('table', {
  id: 't',
  columns: [column('c1', 'Reason  given', 'text'), column('c2', 'Left', 'number')],
  rows: [{ id: 'r', cells: { c1: '**Seats**', c2: '31' } }],
})
const tabWith = (...blocks: DocTab['blocks']): DocTab => ({ id: 'tab', title: '', blocks })

test('a chart draws from its table, or from one that has the same columns', () => {
  const source = { table: 'gone', x: 'reason given', y: ['left'] }
  const chart = createBlock('chart', { source })
  expect(resolveChartData(chart, tabWith(table, chart))).toEqual({
    labels: ['Seats'],
    series: [{ name: 'Left', values: [31] }],
    table,
  })
  expect(resolveChartData(chart, tabWith(chart))).toMatchObject({ missing: 'table' })
  const other = createBlock('chart', { source: { table: 't', x: 'Plan', y: ['Left'] } })
  expect(resolveChartData(other, tabWith(table, other))).toMatchObject({ table, missing: 'x' })
  expect(defaultChartSource(table)).toEqual({ table: 't', x: 'Reason  given', y: ['Left'] })
})
