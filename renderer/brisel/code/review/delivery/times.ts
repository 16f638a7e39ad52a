/*
 * Writes the times of a service in the display locale, as an hour or as a day with its hour.
 */
import { displayLocale } from '../../../lib/dates/display-locale'

/** Empty where the service told no time. */
function write(text: string | undefined, options: Intl.DateTimeFormatOptions): string {
  // `Date.parse('')` is NaN, so missing and unreadable text end alike.
  const time = Date.parse(text ?? '')
  return Number.isNaN(time) ? '' : new Intl.DateTimeFormat(displayLocale(), options).format(time)
}

export const timeOfDay = (text: string | undefined): string =>
  write(text, { hour: '2-digit', minute: '2-digit' })

export const dayAndTime = (text: string): string =>
  write(text, { dateStyle: 'medium', timeStyle: 'short' })
