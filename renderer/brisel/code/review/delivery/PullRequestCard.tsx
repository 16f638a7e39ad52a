/*
 * Draws one pull request: its link and badge, a line on review and checks, the checks, the
 * unsettled feedback and the next steps. An item without a url gives no card, and one without a
 * status gives only the head and perhaps a note. Buttons lead out in two ways: onAskAgent gets a
 * finished prompt, while onAct only names the wish and leaves the confirming to the caller.
 * isLocked disables the buttons and leaves the links alone.
 */
import { useTexts } from '../../../../lib/i18n'
import { Badge, Button } from '../../../../ui'
import type { PullRequestStatus } from '../../../api/coding/records/review'

import { pullRequestStatusLabel, pullRequestTone } from './labels'
import { addressFeedbackPrompt, fixChecksPrompt } from './prompts'
import { PullRequestChecks } from './PullRequestChecks'
import { PullRequestFeedback } from './PullRequestFeedback'
import { canMerge, type DeliveryItem } from './records'
import { SafeExternalLink } from './SafeExternalLink'
import { timeOfDay } from './times'
import './delivery.css'

/**
 * Of these, 'resolve_thread' is the one that is passed on with a thread id.
 */
export type PullRequestAct = 'ready' | 'merge' | 'resolve_thread'

interface PullRequestCardProps {
  readonly item: DeliveryItem
  readonly isLocked: boolean
  /** Asks the agent for something. */
  readonly onAskAgent: (prompt: string) => void
  /** The person wants it. Whoever is told asks first whether they are sure. */
  readonly onAct: (act: PullRequestAct, threadId?: string) => void
}

/** A pull request of the task: how it stands, and what can be done for it. */
export function PullRequestCard(props: PullRequestCardProps) {
  const { item, isLocked, onAskAgent, onAct } = props
  const t = useTexts('code')
  const { external_url: url, pull_request_status: status } = item
  if (!url) return null
  // `||` and not `??`, so that an empty status_error also gives way to the detail of the status.
  const note = item.status_error || status?.detail
  return (
    <article className="pull">
      <header>
        <div className="pull-name">
          <SafeExternalLink to={url}>
            {item.folder_name}
            {status && status.number > 0 && ` #${status.number}`}
          </SafeExternalLink>
          <Badge size="xs" variant={status ? pullRequestTone(status) : 'muted'}>
            {status ? pullRequestStatusLabel(status) : t('draftPullRequest.status.draftCreated')}
          </Badge>
        </div>
        {status?.title && <p className="pull-title">{status.title}</p>}
        <MetaLine status={status} />
      </header>
      {status && <PullRequestChecks {...{ item, status, isLocked, onAskAgent }} />}
      {status && <PullRequestFeedback {...{ item, status, isLocked, onAskAgent, onAct }} />}
      {note && <p className="pull-note">{note}</p>}
      {status && <Steps {...props} status={status} />}
    </article>
  )
}

/**
 * Joins up to three parts with a dot and drops those that are false or empty. Without a status
 * both states default to 'pending', so the line speaks of a pending review and running checks,
 * with no time.
 */
function MetaLine({ status }: { readonly status: PullRequestStatus | undefined }) {
  const t = useTexts('code')
  const review = status?.review_state ?? 'pending'
  const checks = status?.ci_state ?? 'pending'
  const time = timeOfDay(status?.updated_at)
  // States other than the two named here read as pending. 'none' lands there too, but its part is
  // dropped below before it is shown.
  const reviewWords =
    review === 'approved'
      ? 'approved'
      : review === 'changes_requested'
        ? 'changesRequested'
        : 'pending'
  // Anything that is neither passing nor failing counts as running, apart from 'none', which is
  // left out below.
  const checkWords = checks === 'passing' || checks === 'failing' ? checks : 'running'
  return (
    <p className="deliver-second">
      {[
        review !== 'none' && t(`draftPullRequest.review.${reviewWords}`),
        checks !== 'none' && t(`draftPullRequest.ci.${checkWords}`),
        time && t('draftPullRequest.updatedAt', { time }),
      ]
        .filter(Boolean)
        .join(' · ')}
    </p>
  )
}

interface StepsProps extends PullRequestCardProps {
  readonly status: PullRequestStatus
}

/** What brings it further. */
function Steps({ item, status, isLocked, onAskAgent, onAct }: StepsProps) {
  const t = useTexts('code')
  // `every` is true for an empty list, so a request for changes without any comments counts as
  // answered and gets the general button. An unresolved comment has a button of its own in
  // PullRequestFeedback.
  const isAnswered = status.feedback.every(({ resolved }) => resolved)
  // A failing check in the list already has its own fix button, so the general one is for a
  // failing ci_state that no listed check explains.
  const hasNamedFailure = status.checks.some(({ state }) => state === 'failing')
  // Each entry is a step or false, and the filter keeps the steps in this order. A draft with
  // changes requested and no open comments gets two buttons.
  const steps = [
    status.state === 'draft' && {
      label: t('draftPullRequest.markReady'),
      onClick: () => onAct('ready'),
    },
    // Without their names on the card, the agent looks for them itself.
    status.review_state === 'changes_requested' &&
      isAnswered && {
        label: t('draftPullRequest.addressFeedback'),
        onClick: () => onAskAgent(addressFeedbackPrompt(item)),
      },
    status.ci_state === 'failing' &&
      !hasNamedFailure && {
        label: t('draftPullRequest.fixChecks'),
        onClick: () => onAskAgent(fixChecksPrompt(item)),
      },
  ].filter((step) => step !== false)
  // Merging is not among the steps, as it is drawn after them as the primary button. Testing only
  // the length would take the footer, and the merge button with it, from a pull request that has
  // nothing else to do.
  if (steps.length === 0 && !canMerge(status)) return null
  return (
    <footer>
      {steps.map(({ label, onClick }) => (
        <Button key={label} size="sm" disabled={isLocked} onClick={onClick}>
          {label}
        </Button>
      ))}
      {canMerge(status) && (
        <Button size="sm" variant="primary" disabled={isLocked} onClick={() => onAct('merge')}>
          {t('draftPullRequest.merge')}
        </Button>
      )}
    </footer>
  )
}
