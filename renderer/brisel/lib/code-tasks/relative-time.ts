import { currentUiLocale, sharedTranslator } from '../../../lib/i18n'

/** How long ago something happened to a coding task, in few letters. Empty for no time at all. */
export function formatCodeRelativeTime(time: string, now = Date.now()): string {
  const at = Date.parse(time)
  if (Number.isNaN(at)) return ''
  const t = sharedTranslator('code')
  const seconds = Math.max(0, (now - at) / 1000)
  if (seconds < 45) return t('presentation.relative.now')
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return t('presentation.relative.minutes', { count: minutes })
  const hours = Math.round(minutes / 60)
  if (hours < 24) return t('presentation.relative.hours', { count: hours })
  const days = Math.round(hours / 24)
  if (days < 7) return t('presentation.relative.days', { count: days })
  return new Intl.DateTimeFormat(currentUiLocale(), { month: 'short', day: 'numeric' }).format(at)
}
