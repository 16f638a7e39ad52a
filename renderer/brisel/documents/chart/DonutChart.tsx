import { useState } from 'react'
import { drawChart } from '../../../../shared/documents/chart/draw-chart'
import { sharesOf } from '../../../../shared/documents/chart/ring'
import { formatNumber, useTexts } from '../../../lib/i18n'
import { Swatch } from './ChartLegend'
import { ChartPicture } from './ChartPicture'
import type { DrawingProps } from './drawing'
import './chart.css'

/** The shares of the first series. */
export function DonutChart({ title, unit, ...view }: DrawingProps) {
  const t = useTexts('docs')
  const [hover, setHover] = useState<number | null>(null)
  const whole = unit ? t('chart.totalUnit', { unit }) : t('chart.total')
  const drawing = drawChart({ ...view, kind: 'donut', hover, whole })
  return (
    <ChartPicture
      className="chart-donut"
      drawing={drawing}
      width={drawing.height}
      title={title}
      onPoint={setHover}
    >
      <ul>
        {sharesOf(view).map(({ value, share }, at) => (
          <li
            // Two labels can read the same.
            // oxlint-disable-next-line react/no-array-index-key
            key={at}
            style={{ opacity: hover === null || hover === at ? 1 : 0.55 }}
            onPointerEnter={() => setHover(at)}
          >
            <Swatch index={at} />
            {view.labels[at]}
            <span className="chart-share">
              {view.fmt(value)} · {formatNumber(share, { style: 'percent' })}
            </span>
          </li>
        ))}
      </ul>
    </ChartPicture>
  )
}
