/** Which coding tasks wait for the person, and why. */
import { sharedTranslator } from '../../../lib/i18n'
import type { CodingSession } from '../../api/coding/records/session'

export interface TaskAttention {
  /** Another one means that there is news. */
  readonly key: string
  readonly message: string
}

export function taskAttentionOf(session: CodingSession): TaskAttention | null {
  const { archived, status, pending_question: question, pending_approval: approval } = session
  const t = sharedTranslator('code')
  if (archived) return null
  if (question) return { key: `question:${question.id}`, message: t('taskAttention.answer') }
  if (approval) return { key: `approval:${approval.id}`, message: t('taskAttention.approval') }
  if (session.task_mode === 'plan' && status === 'completed') {
    return { key: 'plan', message: t('taskAttention.plan') }
  }
  return status === 'failed' || status === 'interrupted'
    ? { key: status, message: t('taskAttention.failed') }
    : null
}

/** What a person who is elsewhere should hear of a task, given how it was when they last heard. */
export function attentionNotificationText(
  before: CodingSession | undefined,
  now: CodingSession,
): string | null {
  if (!before || now.archived) return null
  const attention = taskAttentionOf(now)
  if (attention && attention.key !== taskAttentionOf(before)?.key) return attention.message
  const isFinished = now.status === 'completed' && before.status !== 'completed'
  return isFinished && now.task_mode !== 'plan'
    ? sharedTranslator('code')('taskAttention.finished')
    : null
}
