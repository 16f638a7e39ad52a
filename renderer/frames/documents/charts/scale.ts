const TICKS = 5

export interface Scale {
  readonly least: number
  readonly most: number
  readonly ticks: readonly number[]
  /** From 0 at the least to 1 at the most. */
  readonly at: (value: number) => number
}

/** Figures so close to each other that a scale from zero would show nothing of them, such as years. */
const CLOSE = 1 / 6

/** Round figures on both ends, and zero between them where bars stand on it. */
export function scaleOf(values: readonly number[], standsOnZero = true): Scale {
  const known = values.filter(Number.isFinite)
  const [least0, most0] = [Math.min(...known), Math.max(...known)]
  const isFar = !standsOnZero && known.length > 1 && most0 - least0 < Math.abs(most0) * CLOSE
  const low = isFar ? least0 : Math.min(0, ...known)
  const high = isFar ? most0 : Math.max(0, ...known)
  const rough = (high - low || 1) / TICKS
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 2.5, 5, 10].map((part) => part * power).find((each) => each >= rough) ?? rough
  const least = Math.floor(low / step) * step
  const most = Math.ceil(high / step) * step || step
  const count = Math.round((most - least) / step)
  const ticks = Array.from({ length: count + 1 }, (_, index) => least + index * step)
  return { least, most, ticks, at: (value) => (value - least) / (most - least) }
}
