import { sharedTranslator } from '../../../lib/i18n'
import { confirm } from '../../state/dialogs'

/** Asks before what was written and not saved is gone. */
export function confirmDiscard(): Promise<boolean> {
  const t = sharedTranslator('artifacts')
  return confirm({
    title: t('viewer.closePrompt.unsaved.title'),
    confirmLabel: t('viewer.closePrompt.unsaved.confirmLabel'),
    cancelLabel: t('viewer.keepEditing'),
    destructive: true,
  })
}
