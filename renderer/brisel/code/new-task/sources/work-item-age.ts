import { currentUiLocale, sharedTranslator } from '../../../../lib/i18n'

const HOUR_MS = 3_600_000

/** How long ago something was touched, in few words. Empty for what is no time. */
export function workItemAge(time: string | undefined, now = Date.now()): string {
  const at = Date.parse(time ?? '')
  if (Number.isNaN(at)) return ''
  const t = sharedTranslator('code')
  const hours = Math.floor(Math.max(0, now - at) / HOUR_MS)
  const days = Math.floor(hours / 24)
  if (hours < 1) return t('workItemPicker.justNow')
  if (hours < 24) return t('workItemPicker.hours', { count: hours })
  if (days < 30) return t('workItemPicker.days', { count: days })
  return new Date(at).toLocaleDateString(currentUiLocale(), { month: 'short', day: 'numeric' })
}
