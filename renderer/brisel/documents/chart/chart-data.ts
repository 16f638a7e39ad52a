import { cellText, normalizeColumnName } from '../../../../shared/documents/cells'
import { columnRules } from '../../../../shared/documents/column-kinds'
import type {
  ChartSource,
  DocChart,
  DocSeries,
  DocTab,
  DocTable,
} from '../../../../shared/documents/document'
import { columnNumbers } from '../../../../shared/documents/figures'
import { inlinePlainText } from '../text/inline'

export interface ChartData {
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
  /** The table that it follows. */
  readonly table?: DocTable
  /** What its source lacks. */
  readonly missing?: 'table' | 'x'
}

const NOTHING: ChartSource = { table: '', x: '', y: [] }

const columnNamed = ({ columns }: DocTable, name: string) =>
  columns.find((column) => normalizeColumnName(column.name) === normalizeColumnName(name))

/** The table of a chart; where it is gone, the nearest one with the same columns. */
export function findChartTable(chart: DocChart, { blocks }: DocTab): DocTable | undefined {
  const { table: id, x, y } = chart.source ?? NOTHING
  const tables = blocks.filter((block): block is DocTable => block.type === 'table')
  const own = tables.find((table) => table.id === id)
  const names = [x, ...y].filter((name) => normalizeColumnName(name) !== '')
  if (own || names.length === 0) return own
  const at = blocks.findIndex((block) => block.id === chart.id)
  const isAbove = (table: DocTable) => at < 0 || blocks.indexOf(table) < at
  const nearest = [
    ...tables.filter(isAbove).toReversed(),
    ...tables.filter((table) => !isAbove(table)),
  ]
  return nearest.find((table) => names.every((name) => columnNamed(table, name)))
}

/** The labels and numbers that a chart draws: its own, or those of its table. */
export function resolveChartData(chart: DocChart, tab: DocTab): ChartData {
  if (!chart.source) return { labels: chart.x, series: chart.series }
  const table = findChartTable(chart, tab)
  if (!table) return { labels: [], series: [], missing: 'table' }
  const x = columnNamed(table, chart.source.x)
  if (!x) return { labels: [], series: [], table, missing: 'x' }
  const texts = table.rows.flatMap(({ cells }) => Object.values(cells))
  return {
    labels: table.rows.map(({ cells }) => inlinePlainText(cellText(cells, x.id))),
    series: chart.source.y.flatMap((name) => {
      const column = columnNamed(table, name)
      if (!column) return []
      const cells = table.rows.map((row) => cellText(row.cells, column.id))
      return [{ name: column.name, values: columnNumbers(cells, texts) }]
    }),
    table,
  }
}

/** What a chart draws of a table until somebody chooses otherwise. */
export function defaultChartSource({ id, columns }: DocTable): ChartSource {
  const x = columns.find(({ kind }) => !columnRules(kind).isNumeric) ?? columns[0]
  const others = columns.filter((column) => column !== x)
  const numbers = others.filter(({ kind }) => columnRules(kind).isNumeric)
  const drawn = numbers.length > 0 ? numbers : others.slice(0, 1)
  return { table: id, x: x?.name ?? '', y: drawn.map(({ name }) => name) }
}
