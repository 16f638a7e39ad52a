import { useEffect, useState, type RefObject } from 'react'
import type { Figures } from '../../../../shared/documents/chart/drawing'

export interface DrawingProps extends Figures {
  /** Of the frame, in pixels. */
  readonly width: number
  readonly unit?: string
  readonly title?: string
}

const COLOURS = 8

export const seriesColor = (index: number): string => `var(--series-${(index % COLOURS) + 1})`

const UNMEASURED = 600
const LEAST = 240

/** The width of a chart with its frame. */
export function useChartWidth(frame: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(UNMEASURED)
  useEffect(() => {
    const element = frame.current
    if (!element || typeof ResizeObserver === 'undefined') return undefined
    const observer = new ResizeObserver(() => setWidth(Math.max(LEAST, element.offsetWidth)))
    observer.observe(element)
    return () => observer.disconnect()
  }, [frame])
  return width
}
