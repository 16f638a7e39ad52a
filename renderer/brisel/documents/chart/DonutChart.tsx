import { useState } from 'react'
import { formatNumber, useTexts } from '../../../lib/i18n'
import { Swatch } from './ChartLegend'
import { seriesColor, type DrawingProps } from './drawing'
import { truncateLabel } from '../../../../shared/documents/chart/numbers'
import { donutArcs } from '../../../../shared/documents/chart/shapes'
import './chart.css'

const WIDEST = 200
const OF_WIDTH = 0.45
const HOLE = 0.62
const LONGEST_LABEL = 18

/** The shares of the first series. */
export function DonutChart({ labels, series, width, unit, title, fmt }: DrawingProps) {
  const t = useTexts('docs')
  const [hover, setHover] = useState<number | null>(null)
  const values = labels.map((_, at) => Math.max(0, series[0]?.values[at] ?? 0))
  const total = values.reduce((sum, value) => sum + value, 0)
  const size = Math.min(WIDEST, width * OF_WIDTH)
  const radius = size / 2
  const whole = unit ? t('chart.totalUnit', { unit }) : t('chart.total')
  const below = hover === null ? whole : truncateLabel(labels[hover] ?? '', LONGEST_LABEL)
  return (
    <div className="chart-donut" onPointerLeave={() => setHover(null)}>
      <div className="chart-drawing">
        <svg width={size} height={size} aria-label={title}>
          {donutArcs(values, radius, radius * HOLE).map(
            ({ path, index, value }) =>
              value > 0 && (
                <path
                  key={index}
                  d={path}
                  fill={seriesColor(index)}
                  stroke="var(--chart-surface)"
                  strokeWidth={2}
                  opacity={hover === null || hover === index ? 1 : 0.45}
                  onPointerEnter={() => setHover(index)}
                />
              ),
          )}
          <text className="chart-sum" x={radius} y={radius - 2} textAnchor="middle">
            {fmt(hover === null ? total : values[hover])}
          </text>
          <text x={radius} y={radius + 15} textAnchor="middle">
            {below}
          </text>
        </svg>
      </div>
      <ul>
        {labels.map((label, at) => (
          <li
            // Two labels can read the same.
            // oxlint-disable-next-line react/no-array-index-key
            key={at}
            style={{ opacity: hover === null || hover === at ? 1 : 0.55 }}
            onPointerEnter={() => setHover(at)}
          >
            <Swatch index={at} />
            {label}
            <span className="chart-share">
              {fmt(values[at])} ·{' '}
              {formatNumber(total === 0 ? 0 : (values[at] ?? 0) / total, { style: 'percent' })}
            </span>
          </li>
        ))}
      </ul>
    </div>
  )
}
