import type { DocSeries } from '../document'
import type { NumberFormat } from './numbers'

/** That of a series, by its place, or one by its use. The page has them for day and night, and paper its own. */
export type Ink = number | 'none' | 'grid' | 'hover' | 'surface'

export interface Shape {
  readonly path: string
  readonly fill?: Ink
  readonly stroke?: Ink
  readonly strokeWidth?: number
  readonly opacity?: number
}

export interface Words {
  readonly text: string
  readonly x: number
  readonly y: number
  readonly align: 'start' | 'middle' | 'end'
  readonly look: 'axis' | 'name' | 'value' | 'sum'
}

/** All that a chart shows, in the order in which it is drawn. */
export interface Drawing {
  readonly height: number
  readonly shapes: readonly Shape[]
  readonly words: readonly Words[]
  /** The label whose figures lie at a place. */
  readonly labelAt: (x: number, y: number) => number | null
  /** Where the figures of the label that is pointed at find room. */
  readonly tip?: { readonly x: number; readonly y: number }
}

export interface Figures {
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
  readonly fmt: NumberFormat
}

export interface ChartView extends Figures {
  readonly kind: string
  readonly width: number
  /** The label that is pointed at. */
  readonly hover?: number | null
  /** On paper nobody can point at a bar to learn its figure. */
  readonly isPaper?: boolean
  /** What the sum of a donut is called. */
  readonly whole?: string
}

export const gridLine = (path: string): Shape => ({ path, stroke: 'grid' })

export const wordsAt = (
  x: number,
  y: number,
  text: string,
  align: Words['align'] = 'middle',
  look: Words['look'] = 'axis',
): Words => ({ x, y, text, align, look })

const WIDEST = 24
const GAP = 2

/** Bars of one label stand side by side around its middle. However many they are, each can be seen. */
export function sideBySide({ labels, series }: Figures, room: number) {
  const gap = Math.min(GAP, room / series.length / 3)
  const size = Math.min(WIDEST, (room + gap) / series.length - gap)
  return series.flatMap(({ values }, ink) => {
    const start = (ink - series.length / 2) * (size + gap) + gap / 2
    return labels.flatMap((_, at) => {
      const value = values[at] ?? null
      return value === null ? [] : [{ at, ink, value, start, size }]
    })
  })
}
