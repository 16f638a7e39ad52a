import type { ComponentType, SVGAttributes } from 'react'
import { cx } from '../cx'
import { type IconName, icons } from './icons'
import './icon.css'

/** Any drawing of the icon library, for the rare icon that has no name of its own yet. */
export type IconDrawing = ComponentType<
  SVGAttributes<SVGSVGElement> & {
    readonly size?: number | string
    readonly absoluteStrokeWidth?: boolean
  }
>

export interface IconProps extends SVGAttributes<SVGSVGElement> {
  readonly of: IconName | IconDrawing
  readonly size?: number
}

const STROKE = 1.25

/** Draws an icon on whole pixels, with lines that are equally thin at every size. */
export function Icon({ of, size = 16, className, ...rest }: IconProps) {
  const Drawing: IconDrawing = typeof of === 'string' ? icons[of] : of
  return (
    <Drawing
      size={Math.max(8, Math.round(size))}
      strokeWidth={STROKE}
      absoluteStrokeWidth
      className={cx('i', className)}
      {...rest}
    />
  )
}
