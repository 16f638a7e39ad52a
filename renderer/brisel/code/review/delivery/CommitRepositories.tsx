/*
 * Offers one commit for the repositories that the delivery plan marks as not yet committed, and
 * disappears when there are none. The message is kept per task, and `onCommitted` tells the parent
 * when the commit went through.
 */
import type { SyntheticEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Input } from '../../../../ui'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { createKept } from '../kept'
import { commitChanges } from '../requests'
import { useCanChange } from '../use-can-change'
import { CommitButton } from '../deliver/CommitButton'
import '../deliver/deliver.css'

/** Null: the task's own title. */
const messages = createKept<string | null>(null)

interface CommitRepositoriesProps {
  readonly session: CodingSession
  readonly plan: DeliveryPlan
  readonly onCommitted: () => void
}

/** Only what is committed can be delivered. */
export function CommitRepositories({ session, plan, onCommitted }: CommitRepositoriesProps) {
  const t = useTexts('code')
  const [written, setWritten] = messages.useKept(session.id)
  const canChange = useCanChange(session.id)
  // Null stands for an untouched message and gives the task's title. An emptied field holds '' and
  // stays empty, which disables the button.
  const message = written ?? session.title
  const count = plan.items.filter(({ status }) => status === 'needs_commit').length
  // This return has to stay below the hooks, which must run in each render.
  if (count === 0) return null
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    // `onCommitted` runs only after success. A refusal is swallowed here and leaves the message as
    // it was.
    commitChanges(session.id, message.trim()).then(onCommitted, () => undefined)
  }
  return (
    <form className="deliver-line" onSubmit={submit}>
      <Input
        aria-label={t('draftPullRequest.commitMessagePlaceholder')}
        placeholder={t('draftPullRequest.commitMessagePlaceholder')}
        value={message}
        onChange={setWritten}
      />
      <CommitButton taskId={session.id} disabled={!canChange || message.trim() === ''}>
        {t('draftPullRequest.commitRepositories', { count })}
      </CommitButton>
    </form>
  )
}
