/*
 * Turns the state of a repository or its pull request into a short label and a badge colour. The
 * fields of a status are first reduced to one stage, from which both label and colour are taken,
 * so the two cannot disagree. A repository that is not published gets its words from its own
 * status instead.
 */
import { sharedTranslator } from '../../../../lib/i18n'
import type { BadgeProps } from '../../../../ui'
import type { PullRequestStatus } from '../../../api/coding/records/review'
import { canMerge, type DeliveryItem } from './records'

const t = sharedTranslator('code')

/** What there is to know first. Where a person has to act comes before what machines do. */
function stageOf(status: PullRequestStatus) {
  const { state, review_state: review, ci_state: checks } = status
  // These settle it, whatever review and checks say.
  if (state === 'merged' || state === 'closed' || state === 'draft') return state
  if (review === 'changes_requested') return 'changesRequested'
  if (checks === 'failing') return 'checksFailing'
  // Needs approval and passing checks: approved with no checks at all falls through to 'open'.
  if (canMerge(status)) return 'readyToMerge'
  return checks === 'pending' ? 'checksRunning' : 'open'
}

export const pullRequestStatusLabel = (status: PullRequestStatus): string =>
  t(`draftPullRequest.status.${stageOf(status)}`)

/**
 * Stages without an entry are shown as 'muted'.
 */
const TONES: Readonly<Partial<Record<ReturnType<typeof stageOf>, BadgeProps['variant']>>> = {
  changesRequested: 'warning',
  checksFailing: 'danger',
  readyToMerge: 'success',
}

export const pullRequestTone = (status: PullRequestStatus): BadgeProps['variant'] =>
  TONES[stageOf(status)] ?? 'muted'

export function deliveryItemLabel(item: DeliveryItem): string {
  switch (item.status) {
    case 'needs_commit':
      return t('draftPullRequest.item.needsCommit')
    case 'no_changes':
      return t('draftPullRequest.item.noChanges')
    case 'ready':
      return t('draftPullRequest.item.readyFor', { branch: baseBranchOf(item) })
    case 'published':
      // Published, but with no status yet: it is called a draft.
      return item.pull_request_status
        ? pullRequestStatusLabel(item.pull_request_status)
        : t('draftPullRequest.status.draft')
    // An empty detail gives way to the general text, too.
    default:
      return item.detail || t('draftPullRequest.item.unavailable')
  }
}

export const baseBranchOf = ({ base_branch: branch }: DeliveryItem): string =>
  branch || t('draftPullRequest.item.baseBranch')
