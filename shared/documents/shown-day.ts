import { normalizeDocDate } from './cells'

const ISO_DAY = /^[1-9]\d{3}-\d{2}-\d{2}$/

let made: { readonly locale: string; readonly format: Intl.DateTimeFormat } | undefined

function formatter(locale: string): Intl.DateTimeFormat {
  if (made?.locale !== locale) {
    // The day is the day, wherever it is read.
    const parts = { month: 'short', day: 'numeric', year: 'numeric', timeZone: 'UTC' } as const
    made = { locale, format: new Intl.DateTimeFormat(locale, parts) }
  }
  return made.format
}

/** A day as people write it. Anything else stays as it is. */
export function shownDay(value: string, locale: string): string {
  const day = value.trim()
  const isDay = ISO_DAY.test(day) && normalizeDocDate(day) !== null
  return isDay ? formatter(locale).format(Date.parse(day)) : value
}
