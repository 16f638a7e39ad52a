/*
 * Shows the review comments that are not resolved, each with its author, place and words. One
 * button hands the comment to the agent as a prompt, and the other asks to resolve its thread
 * through onAct, which needs a thread id. Once all are resolved, nothing is drawn.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Collapsible } from '../../../../ui'
import type { PullRequestStatus } from '../../../api/coding/records/review'
import { placeOf, reviewThreadPrompt } from './prompts'
import type { DeliveryItem } from './records'
import { SafeExternalLink } from './SafeExternalLink'
import './delivery.css'

interface PullRequestFeedbackProps {
  readonly item: DeliveryItem
  readonly status: PullRequestStatus
  readonly isLocked: boolean
  readonly onAskAgent: (prompt: string) => void
  /**
   * Narrower than the card's own onAct, which fits here because it takes this act among others.
   * The thread id is required.
   */
  readonly onAct: (act: 'resolve_thread', threadId: string) => void
}

/** What people have said of a pull request and nobody has settled. */
export function PullRequestFeedback(props: PullRequestFeedbackProps) {
  const { item, status, isLocked, onAskAgent, onAct } = props
  const t = useTexts('code')
  // Both the number in the heading and the rows come from this list, so they agree.
  const open = status.feedback.filter(({ resolved }) => !resolved)
  if (open.length === 0) return null
  return (
    <Collapsible
      variant="compact"
      title={t('draftPullRequest.reviewFeedback')}
      meta={open.length}
      defaultOpen
    >
      {open.map((comment) => {
        // A comment without a thread id gets no resolve button, and its row is keyed by the
        // comment's own id instead.
        const { thread_id: threadId, path, line } = comment
        return (
          <div key={`${threadId || comment.id} ${comment.url}`} className="pull-row">
            <SafeExternalLink to={comment.url}>
              {comment.author || t('draftPullRequest.reviewer')}
            </SafeExternalLink>
            {path && <code className="cut">{placeOf(path, line)}</code>}
            <p>{comment.body || comment.state}</p>
            <div className="pull-buttons">
              <Button
                size="sm"
                disabled={isLocked}
                onClick={() => onAskAgent(reviewThreadPrompt(item, comment))}
              >
                {t('draftPullRequest.fixWithAgent')}
              </Button>
              {threadId && (
                <Button
                  size="sm"
                  variant="subtle"
                  disabled={isLocked}
                  onClick={() => onAct('resolve_thread', threadId)}
                >
                  {t('draftPullRequest.resolve')}
                </Button>
              )}
            </div>
          </div>
        )
      })}
    </Collapsible>
  )
}
