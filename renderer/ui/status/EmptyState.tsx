/*
 * Stacks an icon, a title, a description, one button and further children, leaving out the parts
 * that are not given. The small size reaches both the class of the box and the button.
 */
import type { CSSProperties, ReactNode } from 'react'
import { Button, type ButtonProps } from '../button/Button'
import { cx } from '../cx'
import './status.css'

/**
 * Plain data instead of a ready button, so that EmptyState can match the button's size to its own.
 */
export interface EmptyStateAction {
  readonly label: ReactNode
  readonly onClick?: ButtonProps['onClick']
  readonly disabled?: boolean
  readonly className?: string
  /**
   * Without it the button has the default variant.
   */
  readonly primary?: boolean
}

export interface EmptyStateProps {
  readonly icon?: ReactNode
  readonly title?: ReactNode
  readonly description?: ReactNode
  readonly action?: EmptyStateAction
  readonly size?: 'md' | 'sm'
  readonly style?: CSSProperties
  readonly className?: string
  /**
   * Comes last, below the button, for what the other parts cannot hold.
   */
  readonly children?: ReactNode
}

/** What will be here, and the one way to fill it. */
export function EmptyState(props: EmptyStateProps) {
  const { icon, title, description, action, size, style, className, children } = props
  return (
    <div className={cx('empty', size === 'sm' && 'sm', className)} style={style}>
      {icon && <div data-empty-icon="">{icon}</div>}
      {title && <div className="empty-title">{title}</div>}
      {description && <div className="empty-description">{description}</div>}
      {action && (
        <Button
          variant={action.primary ? 'primary' : 'default'}
          size={size === 'sm' ? 'sm' : 'md'}
          className={action.className}
          disabled={action.disabled}
          onClick={action.onClick}
        >
          {action.label}
        </Button>
      )}
      {children}
    </div>
  )
}
