import type { DocSeries } from '../document'

export interface Scale {
  readonly lo: number
  readonly hi: number
  readonly ticks: readonly number[]
}

type Value = number | null | undefined

/** A round distance between ticks: 2, 5 or 10 times a power of ten. */
export function niceStep(range: number, count: number): number {
  const raw = range / Math.max(1, count)
  const power = 10 ** Math.floor(Math.log10(raw || 1))
  const size = raw / power
  return power * (size >= 5 ? 10 : size >= 2 ? 5 : size >= 1 ? 2 : 1)
}

const withoutNoise = (value: number): number => Number(value.toFixed(10))

/** An axis for some values. Zero always lies on it. */
export function niceScale(values: readonly Value[], count = 4): Scale {
  const numbers = values.filter((value): value is number => Number.isFinite(value))
  const least = Math.min(0, ...numbers)
  const most = Math.max(0, ...numbers)
  const step = niceStep((most === least ? least + 1 : most) - least, count)
  const lo = Math.floor(least / step) * step
  const hi = Math.ceil((most === least ? least + 1 : most) / step) * step
  const length = Math.floor((hi - lo) / step + 0.5) + 1
  const ticks = Array.from({ length }, (_, at) => withoutNoise(lo + at * step))
  return { lo, hi, ticks }
}

/** How far the piled values of each label reach below and above zero. */
export const stackedExtents = (
  labels: readonly string[],
  series: readonly DocSeries[],
): readonly (readonly [number, number])[] =>
  labels.map((_, at) => {
    const values = series.map((one) => one.values[at] ?? 0)
    const sumOf = (sign: 1 | -1) =>
      values.reduce((sum, value) => (value * sign > 0 ? sum + value : sum), 0)
    return [sumOf(-1), sumOf(1)]
  })
