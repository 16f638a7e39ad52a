/*
 * Recognises the answer that asks for a restart to be confirmed, and picks the words of that
 * question by what is known of the running tasks.
 */
import { englishApp } from '../i18n/english'
import type { Translate } from '../i18n/translate'
import type { UpdateConfirmation } from '../ipc-records'

export interface RestartConfirmationCopy {
  readonly title: string
  readonly body: string
  readonly confirmLabel: string
  readonly cancelLabel: string
}

/** Whether a restart was put off because it would end running tasks. */
export function needsRestartConfirmation(answer: unknown): answer is UpdateConfirmation {
  // Only the literal `true` counts: null, a string or `{ confirm: 1 }` is no request to confirm.
  return (
    typeof answer === 'object' && answer !== null && 'confirm' in answer && answer.confirm === true
  )
}

/** @param runningTasks null when the server did not say */
export function restartConfirmationCopy(
  runningTasks: number | null,
  t: Translate<'app'> = englishApp,
): RestartConfirmationCopy {
  const labels = {
    confirmLabel: t('restartConfirm.confirm'),
    cancelLabel: t('restartConfirm.cancel'),
  }
  // Zero is a known count and gets the title with a number. Only null leads to the wording for an
  // unknown count.
  return runningTasks === null
    ? { title: t('restartConfirm.unknownTitle'), body: t('restartConfirm.unknownBody'), ...labels }
    : {
        title: t('restartConfirm.title', { count: runningTasks }),
        body: t('restartConfirm.body'),
        ...labels,
      }
}
