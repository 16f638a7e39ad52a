import { cellText, normalizeColumnName } from '../cells'
import type { DocChart, DocTab } from '../document'

/** A chart as a table of its numbers, for formats that don't draw. */
export function chartRows(
  chart: DocChart,
  { blocks }: Pick<DocTab, 'blocks'>,
): readonly (readonly string[])[] {
  const { source } = chart
  const table = blocks.find(({ id }) => id === source?.table)
  if (source && table?.type === 'table') {
    const wanted = [source.x, ...source.y].map(normalizeColumnName)
    const columns = wanted.flatMap((name) =>
      table.columns.filter((column) => normalizeColumnName(column.name) === name),
    )
    const rows = table.rows.map(({ cells }) => columns.map(({ id }) => cellText(cells, id)))
    return [columns.map(({ name }) => name), ...rows]
  }
  const head = ['', ...chart.series.map(({ name }) => name)]
  const rows = chart.x.map((label, at) => [
    label,
    ...chart.series.map(({ values }) => String(values[at] ?? '')),
  ])
  return [head, ...rows]
}
