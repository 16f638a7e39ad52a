import { type CSSProperties, useEffect, useState } from 'react'
import { usePrefersReducedMotion } from '../../ui'
import './arcade.css'

const STEP_MS = 90
/** Cells that run through the bar together. */
const RUN = 4
const HOT = 4
const WARM = 6

interface BarProps {
  readonly cells?: number
  readonly style?: CSSProperties
}

const indexes = (cells: number): readonly number[] => Array.from({ length: cells }, (_, i) => i)

/** A bar that is nearly full glows at its end. */
function heatOf(cell: number, cells: number): string {
  if (cell >= cells - HOT) return 'hot'
  return cell >= cells - HOT - WARM ? 'warm' : 'plain'
}

export interface ArcadeProgressBarProps extends BarProps {
  /** From 0 to 1. */
  readonly value: number
  readonly label?: string
}

export function ArcadeProgressBar({ value, cells = 24, label, style }: ArcadeProgressBarProps) {
  const lit = Math.round(Math.min(1, Math.max(0, value)) * cells)
  return (
    <div
      className="arc-bar"
      // The native element cannot be drawn as cells.
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(value * 100)}
      style={style}
    >
      {indexes(cells).map((cell) => (
        <i key={cell} data-lit={cell < lit ? heatOf(cell, cells) : undefined} />
      ))}
    </div>
  )
}

export function ArcadeIndeterminateBar({ cells = 24, style }: BarProps) {
  const isStill = usePrefersReducedMotion()
  const [position, setPosition] = useState(0)
  useEffect(() => {
    if (isStill) return
    // The run slides out at the end before it comes back.
    const advance = () => setPosition((now) => (now + 1) % (cells + RUN))
    const timer = setInterval(advance, STEP_MS)
    return () => clearInterval(timer)
  }, [cells, isStill])
  const front = isStill ? Math.floor(cells / 2) + RUN / 2 - 1 : position
  return (
    <div className="arc-bar" aria-hidden="true" style={style}>
      {indexes(cells).map((cell) => (
        <i key={cell} data-lit={cell <= front && cell > front - RUN ? 'plain' : undefined} />
      ))}
    </div>
  )
}
