import { useEffect, useState, type RefObject } from 'react'
import type { DocSeries } from '../../../../shared/documents/document'
import type { NumberFormat } from '../../../../shared/documents/chart/numbers'

export interface DrawingProps {
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
  /** Of the frame, in pixels. */
  readonly width: number
  readonly unit?: string
  readonly title?: string
  readonly fmt: NumberFormat
}

const COLOURS = 8

export const seriesColor = (index: number): string => `var(--series-${(index % COLOURS) + 1})`

const UNMEASURED = 600
const LEAST = 240

/** The width in which a chart is drawn. */
export function useChartWidth(frame: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(UNMEASURED)
  useEffect(() => {
    if (!frame.current || typeof ResizeObserver === 'undefined') return undefined
    const observer = new ResizeObserver(([entry]) => {
      if (entry) setWidth(Math.max(LEAST, Math.floor(entry.contentRect.width)))
    })
    observer.observe(frame.current)
    return () => observer.disconnect()
  }, [frame])
  return width
}
