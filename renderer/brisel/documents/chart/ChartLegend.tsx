import { cx } from '../../../ui'
import { seriesColor } from './drawing'
import type { Drawing, Figures } from '../../../../shared/documents/chart/drawing'
import { parseUnit } from '../../../../shared/documents/chart/numbers'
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

interface ChartLegendProps extends Pick<Figures, 'series'> {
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

interface ChartTooltipProps extends Figures {
  readonly hover: number | null
  readonly unit?: string
  readonly pos?: Drawing['tip']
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
