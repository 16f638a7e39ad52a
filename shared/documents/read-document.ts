import { isRecord, type JsonRecord } from '../json'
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
  const tabs = records(value['tabs']).map(readTab)
  if (tabs.length === 0) return null
  return {
    ...value,
    title: text(value['title']),
    rev: Number(value['rev']) || 0,
    updated_at: text(value['updated_at']),
    tabs,
  }
}

const text = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
const records = (value: unknown): readonly JsonRecord[] => list(value).filter(isRecord)

const readTab = (tab: JsonRecord): DocTab => ({
  ...tab,
  id: text(tab['id']),
  title: text(tab['title']),
  blocks: readBlocks(tab['blocks']),
})

export const readBlocks = (value: unknown): readonly DocBlock[] =>
  records(value)
    .filter((block) => text(block['id']) !== '')
    .map(readBlock)

function readBlock(block: JsonRecord): DocBlock {
  const fields = readFields(block)
  // A block of a type that only a newer server knows passes through; nothing draws it.
  return (fields ? { ...block, ...fields } : block) as unknown as DocBlock
}

function readFields(block: JsonRecord): object | null {
  const type = text(block['type'])
  if (isTextType(type)) return typeof block['text'] === 'string' ? null : { text: '' }
  switch (type) {
    case 'table':
      return { columns: records(block['columns']).map(readColumn), rows: readRows(block['rows']) }
    case 'chart':
      return readChart(block)
    case 'metrics':
      return { items: records(block['items']).map(readMetric) }
    case 'code':
      return { language: text(block['language']), code: text(block['code']) }
    case 'image':
      return { src: text(block['src']), alt: text(block['alt']) }
    case 'pending':
      return { intent: text(block['intent']) }
    default:
      return null
  }
}

/** Empty where none is given. */
export const readColumnKind = (value: unknown) => text(value) as DocColumn['kind'] | ''

const readColumn = (column: JsonRecord): DocColumn => ({
  ...column,
  id: text(column['id']),
  name: text(column['name']),
  kind: readColumnKind(column['kind']) || 'text',
})

export const readRows = (value: unknown): readonly DocRow[] =>
  records(value).map((row) => ({
    ...row,
    id: text(row['id']),
    cells: isRecord(row['cells'])
      ? Object.fromEntries(Object.entries(row['cells']).map(([id, cell]) => [id, text(cell)]))
      : {},
  }))

const readMetric = (metric: JsonRecord): DocMetric => ({
  ...metric,
  label: text(metric['label']),
  value: text(metric['value']),
})

const readSeries = (series: JsonRecord): DocSeries => ({
  ...series,
  name: text(series['name']),
  values: list(series['values']).map((value) => (typeof value === 'number' ? value : null)),
})

function readChart(chart: JsonRecord): Omit<DocChart, 'id' | 'type'> {
  const source = chart['source']
  return {
    chart: text(chart['chart']) || 'bar',
    title: text(chart['title']),
    x: list(chart['x']).map(text),
    series: records(chart['series']).map(readSeries),
    ...(isRecord(source) && {
      source: {
        table: text(source['table']),
        x: text(source['x']),
        y: list(source['y']).map(text),
      },
    }),
  }
}
