/*
 * Draws a span with an optional dot, an icon and the children, in that order. The default variant
 * and the "md" size add no class, so the plain badge class must carry their look.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from '../cx'
import './status.css'

export interface BadgeProps extends ComponentPropsWithRef<'span'> {
  readonly variant?: 'default' | 'accent' | 'success' | 'warning' | 'danger' | 'muted' | 'inverse'
  readonly size?: 'xs' | 'sm' | 'md' | 'lg'
  readonly dot?: boolean
  readonly icon?: ReactNode
}

/** A state that changes. A fixed fact is plain text. */
export function Badge({
  variant = 'default',
  size = 'md',
  dot = false,
  icon,
  className,
  children,
  ...rest
}: BadgeProps) {
  // The caller's class is taken out of the rest, so it joins the badge's own instead of replacing
  // them.
  return (
    <span
      className={cx('badge', variant !== 'default' && variant, size !== 'md' && size, className)}
      {...rest}
    >
      {dot && <span className="badge-dot" />}
      {icon}
      {children}
    </span>
  )
}
