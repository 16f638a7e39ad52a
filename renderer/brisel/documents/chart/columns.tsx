import type { DocSeries } from '../../../../shared/documents/document'
import { seriesColor } from './drawing'
import { roundedBarPath } from '../../../../shared/documents/chart/shapes'

/** Where things lie in a drawing whose values go up. */
export interface Plot {
  readonly band: number
  /** The middle of a label's band. */
  readonly centre: (index: number) => number
  readonly y: (value: number) => number
}

interface ColumnsProps {
  readonly plot: Plot
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
}

const WIDEST = 24
const GAP = 2
const RADIUS = 4

/** Columns of a label stand side by side. */
export function GroupedColumns({ plot, labels, series }: ColumnsProps) {
  const count = series.length
  const width = Math.min(WIDEST, (plot.band * 0.72 - GAP * (count - 1)) / count)
  const group = width * count + GAP * (count - 1)
  return series.flatMap(({ name, values }, one) =>
    labels.map((label, at) => {
      const value = values[at]
      if (value === null || value === undefined) return null
      const x = plot.centre(at) - group / 2 + one * (width + GAP)
      const y = plot.y(Math.max(0, value))
      const height = Math.max(1, plot.y(Math.min(0, value)) - y)
      const path = roundedBarPath({ x, y, width, height }, RADIUS, value < 0 ? 'down' : 'up')
      return <path key={`${name} ${at} ${label}`} d={path} fill={seriesColor(one)} />
    }),
  )
}

interface Segment {
  readonly series: number
  readonly from: number
  readonly to: number
  readonly isFirst: boolean
  readonly isLast: boolean
}

/** The values of a label that point one way, piled from zero. */
function pile(series: readonly DocSeries[], at: number, sign: 1 | -1): readonly Segment[] {
  let from = 0
  const segments: Omit<Segment, 'isLast'>[] = []
  for (const [index, { values }] of series.entries()) {
    const value = values[at] ?? 0
    if (value * sign <= 0) continue
    segments.push({ series: index, from, to: from + value, isFirst: segments.length === 0 })
    from += value
  }
  return segments.map((segment, place) => ({ ...segment, isLast: place === segments.length - 1 }))
}

/** Columns of a label stand on each other; those below zero hang. */
export function StackedColumns({ plot, labels, series }: ColumnsProps) {
  const width = Math.min(WIDEST, plot.band * 0.6)
  return labels.flatMap((label, at) =>
    ([1, -1] as const).flatMap((sign) =>
      pile(series, at, sign).map((segment) => {
        const [near, far] = [plot.y(segment.from), plot.y(segment.to)]
        // A line of the ground parts it from the one below.
        const base = segment.isFirst ? near : near - sign * GAP
        const x = plot.centre(at) - width / 2
        const y = Math.min(base, far)
        const box = { x, y, width, height: Math.max(1, Math.abs(base - far)) }
        const side = sign > 0 ? 'up' : 'down'
        const key = `${label} ${at} ${segment.series}`
        const path = roundedBarPath(box, segment.isLast ? RADIUS : 0, side)
        return <path key={key} d={path} fill={seriesColor(segment.series)} />
      }),
    ),
  )
}
