import { expect, test } from 'vitest'
import type { DocColumn, DocTab } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { defaultChartSource, resolveChartData } from './chart-data'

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
