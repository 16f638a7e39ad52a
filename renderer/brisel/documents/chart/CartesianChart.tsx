import { useState } from 'react'
import { drawChart } from '../../../../shared/documents/chart/draw-chart'
import { ChartTooltip } from './ChartLegend'
import { ChartPicture } from './ChartPicture'
import type { DrawingProps } from './drawing'

export interface CartesianChartProps extends DrawingProps {
  readonly kind: string
}

/** Everything with axes. */
export function CartesianChart({ title, unit, ...view }: CartesianChartProps) {
  const [hover, setHover] = useState<number | null>(null)
  const drawing = drawChart({ ...view, hover })
  return (
    <ChartPicture drawing={drawing} width={view.width} title={title} onPoint={setHover}>
      <ChartTooltip {...view} unit={unit} hover={hover} pos={drawing.tip} />
    </ChartPicture>
  )
}
