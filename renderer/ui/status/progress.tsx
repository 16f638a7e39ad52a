import type { CSSProperties } from 'react'
import { cx } from '../cx'
import './status.css'

export interface ProgressBarProps {
  /** From 0 to 1. */
  readonly value?: number
  readonly tone?: 'accent' | 'warning' | 'danger'
  readonly label?: string
  readonly className?: string
}

const percent = (value = 0): number =>
  Number.isFinite(value) ? Math.round(Math.min(1, Math.max(0, value)) * 100) : 0

export function ProgressBar({ value, tone, label, className }: ProgressBarProps) {
  const now = percent(value)
  return (
    <div
      // The native element cannot be drawn as a track with a round fill.
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={now}
      className={cx('progress', tone, className)}
    >
      <div style={{ width: `${now}%` }} />
    </div>
  )
}

export interface SkeletonBarProps {
  readonly width?: CSSProperties['width']
  readonly height?: CSSProperties['height']
  readonly className?: string
}

/** Stands where a line of text will be. Bars of uneven length read as text. */
export function SkeletonBar({ width, height, className }: SkeletonBarProps) {
  return <div className={cx('skeleton', className)} style={{ width, height }} aria-hidden="true" />
}

/** The dot of a task at work. */
export function RunningDot({ className }: { readonly className?: string }) {
  return <span className={cx('running', className)} aria-hidden="true" />
}
