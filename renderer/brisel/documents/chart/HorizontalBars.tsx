import { useState } from 'react'
import { ChartTooltip } from './ChartLegend'
import { seriesColor, type DrawingProps } from './drawing'
import { truncateLabel } from '../../../../shared/documents/chart/numbers'
import { niceScale } from '../../../../shared/documents/chart/scale'
import { roundedBarPath } from '../../../../shared/documents/chart/shapes'
import './chart.css'

const OF_WIDTH = 0.34
const WIDEST_LABELS = 160
const LABEL_GAP = 10
const LEAST_PLOT = 60
const VALUE_ROOM = 44
const LEAST_ROW = 28
const THICKEST = 24
const GAP = 2
const RADIUS = 4
const LONGEST_LABEL = 24

/** One row a label, with its values as bars. */
export function HorizontalBars({ labels, series, width, unit, title, fmt }: DrawingProps) {
  const [hover, setHover] = useState<number | null>(null)
  const labelsEnd = Math.min(Math.round(width * OF_WIDTH), WIDEST_LABELS)
  const start = labelsEnd + LABEL_GAP
  const room = Math.max(LEAST_PLOT, width - start - VALUE_ROOM)
  const count = series.length
  const row = Math.max(LEAST_ROW, count * 14 + 12)
  const bar = Math.min(THICKEST, (row - 10 - GAP * (count - 1)) / count)
  const group = bar * count + GAP * (count - 1)
  const end = labels.length * row
  const { lo, hi, ticks } = niceScale(series.flatMap(({ values }) => values))
  const x = (value: number) => start + ((value - lo) / (hi - lo)) * room
  const only = count === 1 ? series[0] : undefined
  return (
    <div className="chart-drawing" onPointerLeave={() => setHover(null)}>
      <svg width={width} height={end + 24} aria-label={title}>
        {ticks.map((tick) => (
          <g key={tick}>
            <line className="chart-grid" x1={x(tick)} x2={x(tick)} y1={0} y2={end} />
            <text x={x(tick)} y={end + 16} textAnchor="middle">
              {fmt(tick)}
            </text>
          </g>
        ))}
        {labels.map((label, at) => {
          const top = at * row
          const value = only?.values[at]
          return (
            // Two labels can read the same.
            // oxlint-disable-next-line react/no-array-index-key
            <g key={at} onPointerEnter={() => setHover(at)}>
              <rect
                y={top}
                width={width}
                height={row}
                fill={at === hover ? 'var(--doc-hover)' : 'transparent'}
              />
              <text className="chart-name" x={labelsEnd} y={top + row / 2 + 4} textAnchor="end">
                {truncateLabel(label, LONGEST_LABEL)}
              </text>
              {series.map(({ name, values }, one) => {
                const size = values[at]
                if (size === null || size === undefined) return null
                const left = x(Math.min(0, size))
                const box = {
                  x: left,
                  y: top + (row - group) / 2 + one * (bar + GAP),
                  width: Math.max(1, x(Math.max(0, size)) - left),
                  height: bar,
                }
                const path = roundedBarPath(box, RADIUS, size < 0 ? 'left' : 'right')
                return <path key={name} d={path} fill={seriesColor(one)} />
              })}
              {value !== null && value !== undefined && (
                <text className="chart-value" x={x(Math.max(0, value)) + 6} y={top + row / 2 + 4}>
                  {fmt(value)}
                </text>
              )}
            </g>
          )
        })}
      </svg>
      <ChartTooltip
        hover={hover}
        labels={labels}
        series={series}
        unit={unit}
        fmt={fmt}
        pos={hover === null ? null : { x: start + 12, y: (hover + 1) * row }}
      />
    </div>
  )
}
