import { sharedTranslator } from '../../../lib/i18n'
import { timeOf, type TimeValue } from '../../lib/relative-time'

const MINUTE_S = 60
const HOUR_S = 60 * MINUTE_S
const DAY_S = 24 * HOUR_S

/** An age in as little room as there is. Empty where there is no time. */
export function shortAge(time: TimeValue, now = Date.now()): string {
  if (timeOf(time) === 0) return ''
  const t = sharedTranslator('shell')
  const age = Math.max(0, Math.floor((now - timeOf(time)) / 1000))
  if (age < MINUTE_S) return t('common.time.justNow')
  if (age < HOUR_S) return t('common.time.minutesShort', { count: Math.floor(age / MINUTE_S) })
  if (age < DAY_S) return t('common.time.hoursShort', { count: Math.floor(age / HOUR_S) })
  return t('common.time.daysShort', { count: Math.floor(age / DAY_S) })
}
