import { fitting, roomFor } from '../../text/text-room'

const CURRENCIES: readonly string[] = ['$', '€', '£', '¥']

export interface Unit {
  /** Stands before a number. */
  readonly prefix?: string
  /** Stands behind it, where there is room. */
  readonly word?: string
}

export function parseUnit(unit: string | undefined): Unit {
  const text = unit?.trim() ?? ''
  if (text === '') return {}
  return CURRENCIES.includes(text) ? { prefix: text } : { word: text }
}

export type NumberFormat = (value: number | null | undefined) => string

const COMPACT_FROM = 10_000

/** All numbers of a chart are written alike, in English whatever the page speaks. */
export function chartNumberFormat(
  values: readonly (number | null | undefined)[],
  unit?: string,
): NumberFormat {
  const largest = Math.max(0, ...values.map((value) => Math.abs(value ?? 0)))
  const format = new Intl.NumberFormat(
    'en',
    largest >= COMPACT_FROM
      ? { notation: 'compact', maximumFractionDigits: 1 }
      : { maximumFractionDigits: 2 },
  )
  const { prefix = '' } = parseUnit(unit)
  return (value) => {
    if (value === null || value === undefined) return '—'
    return `${value < 0 ? '−' : ''}${prefix}${format.format(Math.abs(value))}`
  }
}

export const truncateLabel = (text: string, length: number): string =>
  roomFor(text) > length ? `${fitting(text, length - 1)}…` : text
