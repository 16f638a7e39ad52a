/** Times and shares of a page's figures, as people read them. */
import { currentUiLocale, sharedTranslator } from '../../../lib/i18n'
import { displayLocale } from '../dates/display-locale'
import { parseTime } from '../turn/parse-time'

const NOTHING = '—'
/**
 * Turns away NaN, infinities and negative numbers, so that the arithmetic of both formatters
 * starts from a finite value of zero or more.
 */
const isTime = (seconds: number): boolean => Number.isFinite(seconds) && seconds >= 0

/** As "3m 20s". */
export function formatStatsDuration(seconds: number): string {
  if (!isTime(seconds)) return NOTHING
  const t = sharedTranslator('artifacts')
  // Rounding comes before the split into units, so that a carry reaches the larger unit: 59.6
  // becomes 60 and reads as one minute, never as 60 seconds.
  const all = Math.round(seconds)
  const [h, m, s] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60]
  if (all < 60) return t('stats.duration.seconds', { s })
  if (h > 0) {
    // From an hour on the seconds are dropped: 7205 reads as 2h.
    return m > 0 ? t('stats.duration.hoursMinutes', { h, m }) : t('stats.duration.hours', { h })
  }
  return s > 0 ? t('stats.duration.minutesSeconds', { m, s }) : t('stats.duration.minutes', { m })
}

const two = (value: number): string => String(value).padStart(2, '0')

/** As "03:20". Very short times can show their tenths. */
export function formatStatsClock(seconds: number, { fraction = false } = {}): string {
  if (!isTime(seconds)) return NOTHING
  // The limit is 59.95 because one decimal would round from there to 60.0; such values take the
  // whole-second path and read 01:00. The padding makes 5.0 into 05.0.
  if (fraction && seconds < 59.95) return `00:${seconds.toFixed(1).padStart(4, '0')}`
  const all = Math.round(seconds)
  const [h, m, s] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60]
  return h > 0 ? `${h}:${two(m)}:${two(s)}` : `${two(m)}:${two(s)}`
}

/** @param share between 0 and 1 */
export const formatPercent = (share: number | null): string =>
  share === null || !Number.isFinite(share)
    ? NOTHING
    : new Intl.NumberFormat(currentUiLocale().replace('en-XA', 'en'), { style: 'percent' }).format(
        Math.min(1, Math.max(0, share)),
      )

const formatted = (time: string, options?: Intl.DateTimeFormatOptions): string => {
  // A time that cannot be parsed gives an empty text, not the dash used for figures.
  const at = parseTime(time)
  return at === null ? '' : new Intl.DateTimeFormat(displayLocale(), options).format(at)
}

export const formatDateTime = (time: string): string =>
  formatted(time, { dateStyle: 'medium', timeStyle: 'medium' })

export const formatShortDateTime = (time: string): string =>
  formatted(time, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })

// --- The scale of a chart of times ------------------------------------------------------------

const STEPS = [
  0.1, 0.2, 0.5, 1, 2, 5, 10, 15, 20, 30, 60, 120, 180, 300, 600, 900, 1200, 1800, 3600, 7200,
]
const STEP_COUNT = 3
/**
 * Takes off the noise of binary fractions: 3 * 0.1 is 0.30000000000000004 and becomes 0.3.
 */
const toTenths = (value: number): number => Math.round(value * 10) / 10

export interface AxisScale {
  readonly top: number
  readonly ticks: readonly number[]
  /** The lines stand closer than a second. */
  readonly fraction: boolean
}

/**
 * Picks the smallest listed step that covers the maximum in three, then keeps only as many steps
 * as are needed. For 100, 30 reaches just 90, so the step is 60, and two of them end the axis at
 * 120. Past 21600 the list runs out and whole hours are used: 50000 gives steps of 18000 and a top
 * of 54000.
 */
export function axisScale(max: number): AxisScale {
  // Written as a negation so that NaN lands here as well as zero and negative numbers.
  if (!(max > 0)) return { top: 1, ticks: [0, 1], fraction: false }
  const step =
    STEPS.find((candidate) => candidate * STEP_COUNT >= max) ??
    Math.ceil(max / STEP_COUNT / 3600) * 3600
  // The tiny subtraction keeps a quotient that is a hair above a whole number from adding an empty
  // step.
  const count = Math.max(1, Math.ceil(max / step - 1e-9))
  const ticks = Array.from({ length: count + 1 }, (_, position) => toTenths(position * step))
  return { top: toTenths(count * step), ticks, fraction: step < 1 }
}
