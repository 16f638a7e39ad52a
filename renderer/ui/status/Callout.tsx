/*
 * Draws a message box whose tone picks the class, the default icon and the default role. Warning
 * and danger become alerts unless the caller gives another role.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import type { IconName } from '../icon/icons'
import './status.css'

type Tone = 'info' | 'success' | 'warning' | 'danger'

export interface CalloutProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  readonly variant?: Tone
  /** In place of the tone's own; null for none. */
  readonly icon?: ReactNode
  /**
   * The native title is omitted from the props above because this one is content: it is drawn as a
   * line and never reaches the div as an attribute.
   */
  readonly title?: ReactNode
  readonly actions?: ReactNode
}

/**
 * Keyed by Tone, so a new tone without a glyph does not compile.
 */
const GLYPHS: Readonly<Record<Tone, IconName>> = {
  info: 'info',
  success: 'done',
  warning: 'warning',
  danger: 'alert',
}

/** What went wrong or will cost something, and what can be done about it. */
export function Callout({
  variant = 'info',
  icon = <Icon of={GLYPHS[variant]} />,
  title,
  actions,
  role = variant === 'danger' || variant === 'warning' ? 'alert' : undefined,
  className,
  children,
  ...rest
}: CalloutProps) {
  // Defaults replace only undefined, so null gets here and drops the icon with its wrapper.
  return (
    <div className={cx('callout', variant, className)} role={role} {...rest}>
      {icon !== null && icon !== false && <span className="callout-icon">{icon}</span>}
      <div className="grow">
        {title && <div className="callout-title">{title}</div>}
        {children}
        {actions && <div className="callout-actions">{actions}</div>}
      </div>
    </div>
  )
}
