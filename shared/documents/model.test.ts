import { describe, expect, test } from 'vitest'
import { normalizeDocDate, parseCellNumber } from './cells'
import { chartData } from './chart/table'
import { createBlock } from './new-block'
import { readDocument } from './read-document'
import { statusTone, syncStatusOptions } from './status'

test.each([
  ['Shipped', 'green'],
  [' On Hold ', 'yellow'],
  ['Not started yet', 'blue'],
  ['not started', 'gray'],
  ['no', 'red'],
  ['nobody', 'gray'],
  ['Käse', 'gray'],
])('the tone of %s is %s', (word, tone) => expect(statusTone(word)).toBe(tone))

test.each([
  ['2025-03-05', '2025-03-05'],
  ['**March 5th, 2025**', '2025-03-05'],
  ['Tue, Mar. 4 2025', '2025-03-04'],
  ['5 Sept 2025', '2025-09-05'],
  ['Monday 3rd march, 2025', '2025-03-03'],
  ['2025-02-30', null],
  ['30 February 2025', null],
  ['5 Smarch 2025', null],
  ['0050-01-01', null],
  ['', null],
])('the date %s', (text, date) => expect(normalizeDocDate(text)).toBe(date))

test.each([
  ['-$1,234.5', -1234.5],
  ['−3', -3],
  ['12.5k', 12_500],
  ['1.1k', 1100],
  ['3B', 3_000_000_000],
  ['40%', 40],
  ['*7*', 7],
  [8, 8],
  ['1,23', null],
  ['1e5', null],
  ['', null],
  [Number.NaN, null],
])('the number %s', (value, number) => expect(parseCellNumber(value)).toBe(number))

describe('a new block', () => {
  test('has what its type needs, and what it was given', () => {
    expect(createBlock('heading')).toMatchObject({ type: 'heading', level: 2, text: '' })
    expect(createBlock('hologram')).toMatchObject({ type: 'paragraph', text: '' })
    expect(createBlock('task', { id: 'b_mine', done: true })).toMatchObject({
      id: 'b_mine',
      done: true,
      indent: 0,
    })
  })

  test('a table has ids of its own for everything in it', () => {
    const { id, columns, rows } = createBlock('table')
    expect(columns.map(({ name }) => name)).toEqual(['Name', 'Status', 'Notes'])
    const ids = [id, ...columns, ...rows].map((one) => (typeof one === 'string' ? one : one.id))
    expect(new Set(ids).size).toBe(7)
  })
})

test('values of a status column become its options, each once', () => {
  const column = {
    id: 'c',
    name: 'State',
    kind: 'status',
    options: [{ name: 'Done', tone: 'green' }],
  }
  const values = ['done', 'Blocked', '', ' ', 'blocked']
  const rows = values.map((value, at) => ({ id: `r${at}`, cells: { c: value } }))
  const table = createBlock('table', { columns: [column as never], rows })
  expect(syncStatusOptions(table).columns[0]?.options).toEqual([
    { name: 'Done', tone: 'green' },
    { name: 'Blocked', tone: 'red' },
  ])
})

test('a column that was once named with stars has none, and its chart still follows it', () => {
  const columns = [
    { id: 'a', name: '**Guest**' },
    { id: 'b', name: '**Portions**', kind: 'number' },
  ]
  const table = {
    id: 't',
    type: 'table',
    columns,
    rows: [{ id: 'r', cells: { a: 'Ann', b: '12' } }],
  }
  const source = { table: 't', x: '**Guest**', y: ['**Portions**'] }
  const blocks = [table, { id: 'c', type: 'chart', source }]
  const [tab] = readDocument({ tabs: [{ id: 'one', blocks }] })?.tabs ?? []
  const chart = tab?.blocks[1]
  if (!tab || chart?.type !== 'chart') throw new Error('The chart is gone.')
  expect(chartData(chart, tab, (_, value) => value)).toMatchObject({
    labels: ['Ann'],
    series: [{ name: 'Portions', values: [12] }],
  })
})
