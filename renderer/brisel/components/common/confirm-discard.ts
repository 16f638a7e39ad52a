import { sharedTranslator } from '../../../lib/i18n'
import { confirm, type Question } from '../../state/dialogs'

/** Asks before what was written and not saved is gone. */
export function confirmDiscard(words: Question = {}): Promise<boolean> {
  const t = sharedTranslator('artifacts')
  return confirm({
    title: t('viewer.closePrompt.unsaved.title'),
    confirmLabel: t('viewer.closePrompt.unsaved.confirmLabel'),
    cancelLabel: t('viewer.keepEditing'),
    destructive: true,
    ...words,
  })
}
