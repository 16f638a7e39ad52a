import { useState, type PointerEvent } from 'react'
import { ChartTooltip } from './ChartLegend'
import { GroupedColumns, StackedColumns, type Plot } from './columns'
import type { DrawingProps } from './drawing'
import { HorizontalBars } from './HorizontalBars'
import { Lines } from './lines'
import { truncateLabel } from '../../../../shared/documents/chart/numbers'
import { niceScale, stackedExtents } from '../../../../shared/documents/chart/scale'
import './chart.css'

const LEFT = 44
const RIGHT = 12
const TOP = 8
const HEIGHT = 184
const BOTTOM = TOP + HEIGHT
const FRAME_HEIGHT = 220
const LEAST_PLOT = 60
/** A label wants so much room, and a letter so much of it. */
const LABEL_PX = 64
const LETTER_PX = 7
const TOOLTIP_PX = 150

export interface CartesianChartProps extends DrawingProps {
  readonly kind: string
}

/** Everything with axes. */
export const CartesianChart = (props: CartesianChartProps) =>
  props.kind === 'hbar' ? <HorizontalBars {...props} /> : <UprightChart {...props} />

function UprightChart({ kind, labels, series, width, unit, title, fmt }: CartesianChartProps) {
  const [hover, setHover] = useState<number | null>(null)
  const isLine = kind === 'line' || kind === 'area'
  const extents = stackedExtents(labels, series).flat()
  const values = series.flatMap((one) => one.values)
  const { lo, hi, ticks } = niceScale(kind === 'stacked' ? extents : values)
  const room = Math.max(LEAST_PLOT, width - LEFT - RIGHT)
  const band = room / Math.max(1, labels.length)
  const plot: Plot = {
    band,
    centre: (index) => LEFT + band * (index + 0.5),
    y: (value) => TOP + HEIGHT * (1 - (value - lo) / (hi - lo)),
  }
  const every = Math.max(1, Math.ceil((labels.length * LABEL_PX) / room))
  const letters = Math.max(6, Math.floor((band * every) / LETTER_PX))
  const common = { plot, labels, series }

  const point = (event: PointerEvent<SVGSVGElement>) => {
    const x = event.clientX - event.currentTarget.getBoundingClientRect().left
    const index = Math.floor((x - LEFT) / band)
    setHover(Math.min(labels.length - 1, Math.max(0, index)))
  }
  const place = hover === null ? null : Math.min(plot.centre(hover) + 12, width - TOOLTIP_PX)
  return (
    <div className="chart-drawing" onPointerLeave={() => setHover(null)}>
      <svg width={width} height={FRAME_HEIGHT} aria-label={title} onPointerMove={point}>
        {ticks.map((tick) => (
          <g key={tick}>
            <line
              className="chart-grid"
              x1={LEFT}
              x2={width - RIGHT}
              y1={plot.y(tick)}
              y2={plot.y(tick)}
            />
            <text x={LEFT - 8} y={plot.y(tick) + 3.5} textAnchor="end">
              {fmt(tick)}
            </text>
          </g>
        ))}
        {hover !== null && !isLine && (
          <rect
            x={LEFT + band * hover}
            y={TOP}
            width={band}
            height={HEIGHT}
            fill="var(--doc-hover)"
          />
        )}
        {kind === 'stacked' && <StackedColumns {...common} />}
        {kind !== 'stacked' && !isLine && <GroupedColumns {...common} />}
        {isLine && (
          <Lines
            {...common}
            hover={hover}
            baseline={kind === 'area' ? plot.y(Math.max(lo, 0)) : undefined}
          />
        )}
        {hover !== null && isLine && (
          <line
            className="chart-grid"
            x1={plot.centre(hover)}
            x2={plot.centre(hover)}
            y1={TOP}
            y2={BOTTOM}
          />
        )}
        {labels.map(
          (label, at) =>
            at % every === 0 && (
              // Two labels can read the same.
              // oxlint-disable-next-line react/no-array-index-key
              <text key={at} x={plot.centre(at)} y={211} textAnchor="middle">
                {truncateLabel(label, letters)}
              </text>
            ),
        )}
      </svg>
      <ChartTooltip
        hover={hover}
        labels={labels}
        series={series}
        unit={unit}
        fmt={fmt}
        pos={place === null ? null : { x: place, y: 12 }}
      />
    </div>
  )
}
