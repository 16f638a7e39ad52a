import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'

/** Tasks and artifacts stay in the kind of app that made them. */
export function surfaceNotes(isWeb: boolean, show = true) {
  if (!host.offers.account || (isWeb && !show)) return { tasksNote: '', artifactsNote: '' }
  const t = sharedTranslator('projects')
  const other = isWeb ? 'desktop' : 'web'
  return {
    tasksNote: t('messages.surface.tasksNote', { other }),
    artifactsNote: t('messages.surface.artifactsNote', { other }),
  }
}
