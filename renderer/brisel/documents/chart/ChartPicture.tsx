import type { PointerEvent, ReactNode } from 'react'
import type { Drawing, Ink } from '../../../../shared/documents/chart/drawing'
import { cx } from '../../../ui'
import { seriesColor } from './drawing'
import './chart.css'

const USES = {
  none: 'none',
  grid: 'var(--chart-grid)',
  surface: 'var(--chart-surface)',
  hover: 'var(--doc-hover)',
} as const

const colorOf = (ink: Ink): string => (typeof ink === 'number' ? seriesColor(ink) : USES[ink])

interface ChartPictureProps {
  readonly drawing: Drawing
  readonly width: number
  readonly title?: string
  readonly className?: string
  readonly onPoint: (label: number | null) => void
  /** What stands beside it, or over it. */
  readonly children: ReactNode
}

/** A drawing as elements of the page, whose labels can be pointed at. */
export function ChartPicture(props: ChartPictureProps) {
  const { drawing, width, title, className, onPoint, children } = props
  const point = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect()
    const label = drawing.labelAt(clientX - left, clientY - top)
    if (label !== null) onPoint(label)
  }
  return (
    <div className={cx('chart-drawing', className)} onPointerLeave={() => onPoint(null)}>
      <svg width={width} height={drawing.height} aria-label={title} onPointerMove={point}>
        {drawing.shapes.map(({ path, fill = 'none', stroke = 'none', ...looks }, at) => (
          // Nothing in a drawing has a name, or a state.
          // oxlint-disable-next-line react/no-array-index-key
          <path key={at} d={path} fill={colorOf(fill)} stroke={colorOf(stroke)} {...looks} />
        ))}
        {drawing.words.map(({ text, align, look, x, y }, at) => (
          // oxlint-disable-next-line react/no-array-index-key
          <text key={at} className={`chart-${look}`} x={x} y={y} textAnchor={align}>
            {text}
          </text>
        ))}
      </svg>
      {children}
    </div>
  )
}
