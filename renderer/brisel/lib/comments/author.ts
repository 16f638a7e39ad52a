/** Whoever wrote a comment, as others see them. */
import { sharedTranslator } from '../../../lib/i18n'
import { displayLocale } from '../dates/display-locale'

export function authorName(email: string): string {
  if (!email) return sharedTranslator('artifacts')('comments.card.anonymous')
  return email.indexOf('@') > 0 ? email.slice(0, email.indexOf('@')) : email
}

export function authorInitials(email: string): string {
  const pieces = authorName(email)
    .split(/[^a-z\d]+/i)
    .filter(Boolean)
  const letters = pieces.slice(0, 2).map((piece) => piece[0])
  return letters.join('').toUpperCase() || '?'
}

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** @param at milliseconds since the epoch */
export function commentAge(at: number, now = Date.now()): string {
  if (at === 0) return ''
  const t = sharedTranslator('artifacts')
  const age = Math.floor(now / 1000) - Math.floor(at / 1000)
  if (age < 45) return t('comments.card.justNow')
  if (age < HOUR) return t('comments.card.minutesAgo', { count: Math.round(age / MINUTE) })
  if (age < DAY) return t('comments.card.hoursAgo', { count: Math.round(age / HOUR) })
  if (age < 30 * DAY) return t('comments.card.daysAgo', { count: Math.round(age / DAY) })
  return new Intl.DateTimeFormat(displayLocale(), { dateStyle: 'short' }).format(at)
}
