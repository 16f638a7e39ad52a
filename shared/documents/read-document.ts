/*
 * Turns unknown data into a document whose known fields have the kinds that other code counts on.
 * readDocument goes down from tabs to blocks to the parts of each block type. On the way the
 * original fields are spread first and the checked ones over them, so fields that are unknown here
 * survive.
 */
import { asList, isRecord, type JsonRecord, recordsOf, textOf } from '../json'
import { withoutStars } from './cells'
import {
  isTextType,
  type DocBlock,
  type DocChart,
  type DocColumn,
  type DocMetric,
  type DocRecord,
  type DocRow,
  type DocSeries,
  type DocTab,
} from './document'

/**
 * Reads a document from outside. Whatever is missing in it or of another kind than it should be
 * gets an empty value, so that nobody who draws it has to ask. All else stays as it came.
 */
export function readDocument(value: unknown): DocRecord | null {
  if (!isRecord(value)) return null
  const tabs = recordsOf(value['tabs']).map(readTab)
  // Without a single tab there is nothing to show or edit, so the value counts as no document.
  if (tabs.length === 0) return null
  return {
    ...value,
    title: textOf(value['title']),
    rev: Number(value['rev']) || 0,
    updated_at: textOf(value['updated_at']),
    tabs,
  }
}

const readTab = (tab: JsonRecord): DocTab => ({
  ...tab,
  id: textOf(tab['id']),
  title: textOf(tab['title']),
  blocks: readBlocks(tab['blocks']),
})

/**
 * Operations address blocks by id, so a block without one is dropped before it is read.
 */
export const readBlocks = (value: unknown): readonly DocBlock[] =>
  recordsOf(value)
    .filter((block) => textOf(block['id']) !== '')
    .map(readBlock)

function readBlock(block: JsonRecord): DocBlock {
  const fields = readFields(block)
  // A block of a type that only a newer server knows passes through; nothing draws it.
  return (fields ? { ...block, ...fields } : block) as unknown as DocBlock
}

/**
 * Null means that there is nothing to put right, and readBlock then passes the block on as the
 * same object. That goes for unknown types and for text blocks whose text is a string already.
 */
function readFields(block: JsonRecord): object | null {
  const type = textOf(block['type'])
  if (isTextType(type)) return typeof block['text'] === 'string' ? null : { text: '' }
  switch (type) {
    case 'table':
      return { columns: recordsOf(block['columns']).map(readColumn), rows: readRows(block['rows']) }
    case 'chart':
      return readChart(block)
    case 'metrics':
      return { items: recordsOf(block['items']).map(readMetric) }
    case 'code':
      return { language: textOf(block['language']), code: textOf(block['code']) }
    case 'image':
      return { src: textOf(block['src']), alt: textOf(block['alt']) }
    case 'pending':
      return { intent: textOf(block['intent']) }
    default:
      return null
  }
}

/** Empty where none is given. */
export const readColumnKind = (value: unknown) => textOf(value) as DocColumn['kind'] | ''

/**
 * Only an empty kind becomes 'text'; one that is unknown here is kept as it came.
 */
const readColumn = (column: JsonRecord): DocColumn => ({
  ...column,
  id: textOf(column['id']),
  name: withoutStars(textOf(column['name'])),
  kind: readColumnKind(column['kind']) || 'text',
})

/**
 * Unlike blocks, rows with an empty id are kept. Cells that are no record become an empty one, so
 * lookups by column id still work.
 */
export const readRows = (value: unknown): readonly DocRow[] =>
  recordsOf(value).map((row) => ({
    ...row,
    id: textOf(row['id']),
    cells: isRecord(row['cells'])
      ? Object.fromEntries(Object.entries(row['cells']).map(([id, cell]) => [id, textOf(cell)]))
      : {},
  }))

const readMetric = (metric: JsonRecord): DocMetric => ({
  ...metric,
  label: textOf(metric['label']),
  value: textOf(metric['value']),
})

/**
 * A value that is no number becomes null instead of being dropped, so the others keep their
 * places: ['3', 4] gives [null, 4].
 */
const readSeries = (series: JsonRecord): DocSeries => ({
  ...series,
  name: textOf(series['name']),
  values: asList(series['values']).map((value) => (typeof value === 'number' ? value : null)),
})

function readChart(chart: JsonRecord): Omit<DocChart, 'id' | 'type'> {
  const source = chart['source']
  return {
    chart: textOf(chart['chart']) || 'bar',
    title: textOf(chart['title']),
    x: asList(chart['x']).map(textOf),
    series: recordsOf(chart['series']).map(readSeries),
    ...(isRecord(source) && {
      source: {
        table: textOf(source['table']),
        x: textOf(source['x']),
        y: asList(source['y']).map(textOf),
      },
    }),
  }
}
