/*
 * Draws the pieces of a breadcrumb trail: a button for a place above, a span for the current
 * place, and a separator hidden from screen readers. Both crumbs take out their own fields and
 * hand the other props to the element.
 */
import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { cx } from '../../../ui'
import './breadcrumbs.css'

interface Crumb {
  readonly label: string
  readonly title?: string
  readonly maxWidth?: number
}
type With<Tag extends 'button' | 'span'> = Crumb & Omit<ComponentPropsWithRef<Tag>, keyof Crumb>

/**
 * The caller's style is spread last, so a maxWidth in it wins over the prop.
 */
const widthOf = (maxWidth: number | undefined, style: CSSProperties | undefined) => ({
  maxWidth,
  ...style,
})

/** A place above the one that is shown. */
export function BreadcrumbButton(props: With<'button'>) {
  // The title falls back to the label, so a label cut short can still be read in full.
  const { label, title = label, maxWidth, className, style, ...rest } = props
  return (
    <button
      type="button"
      className={cx('crumb cut', className)}
      title={title}
      style={widthOf(maxWidth, style)}
      {...rest}
    >
      {label}
    </button>
  )
}

/** The place that is shown. */
export function BreadcrumbCurrent(props: With<'span'>) {
  const { label, title = label, maxWidth, className, style, ...rest } = props
  return (
    <span
      className={cx('crumb-now cut', className)}
      title={title}
      style={widthOf(maxWidth, style)}
      {...rest}
    >
      {label}
    </span>
  )
}

export const BreadcrumbSeparator = () => (
  <span className="crumb-sep" aria-hidden="true">
    ›
  </span>
)
