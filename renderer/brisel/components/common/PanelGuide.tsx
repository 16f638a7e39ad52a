import type { ReactNode } from 'react'
import { cx } from '../../../ui'
import './common.css'

interface PanelGuideProps {
  readonly title: string
  readonly text?: string
  readonly placement?: 'center' | 'bottom'
  readonly isError?: boolean
  /** Read out when it appears. */
  readonly status?: boolean
  /** What can be done about it. */
  readonly children?: ReactNode
}

/** Says in a side panel what it is for: in place of its content, or below it. */
export function PanelGuide(props: PanelGuideProps) {
  const { title, text, placement = 'center', isError = false, status = false, children } = props
  return (
    <div
      className={cx('side-guide', placement === 'bottom' && 'is-bottom')}
      role={status ? 'status' : undefined}
    >
      <strong>{title}</strong>
      {text && <p className={cx(isError && 'is-error')}>{text}</p>}
      {children && <div className="side-guide-actions">{children}</div>}
    </div>
  )
}
