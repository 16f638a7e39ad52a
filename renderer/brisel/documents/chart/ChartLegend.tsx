import type { DocSeries } from '../../../../shared/documents/document'
import { cx } from '../../../ui'
import { seriesColor } from './drawing'
import { parseUnit, type NumberFormat } from '../../../../shared/documents/chart/numbers'
import './chart.css'

interface SwatchProps {
  readonly index: number
  readonly line?: boolean
}

export const Swatch = ({ index, line = false }: SwatchProps) => (
  <span
    className={cx('chart-swatch', line && 'is-line')}
    style={{ background: seriesColor(index) }}
  />
)

interface ChartLegendProps {
  readonly series: readonly DocSeries[]
  readonly line: boolean
}

export function ChartLegend({ series, line }: ChartLegendProps) {
  if (series.length < 2) return null
  return (
    <div className="chart-legend" aria-hidden="true">
      {series.map(({ name }, at) => (
        <span key={name}>
          <Swatch index={at} line={line} />
          {name}
        </span>
      ))}
    </div>
  )
}

export interface TooltipPlace {
  readonly x: number
  readonly y: number
}

interface ChartTooltipProps {
  readonly hover: number | null
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
  readonly unit?: string
  readonly pos: TooltipPlace | null
  readonly fmt: NumberFormat
}

export function ChartTooltip({ hover, labels, series, unit, pos, fmt }: ChartTooltipProps) {
  if (hover === null || !pos) return null
  const { word } = parseUnit(unit)
  return (
    <div className="chart-tip popup" style={{ left: pos.x, top: pos.y }}>
      <b>{labels[hover]}</b>
      {series.map(({ name, values }, at) => (
        <span key={name}>
          <Swatch index={at} />
          {name}
          <span className="chart-tip-value">
            {fmt(values[hover])}
            {word && ` ${word}`}
          </span>
        </span>
      ))}
    </div>
  )
}
