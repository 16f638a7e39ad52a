import type { DeliveryPlan, PullRequestStatus } from '../../../api/coding/records/review'
import type { DeliveryPolicy } from '../../../api/coding/records/session'

/** One repository of a task, on its way to a pull request. */
export type DeliveryItem = DeliveryPlan['items'][number]
export type PullRequestCheck = PullRequestStatus['checks'][number]
export type ReviewComment = PullRequestStatus['feedback'][number]

/** Nothing happens by itself until somebody says so. */
export const DEFAULT_DELIVERY_POLICY: DeliveryPolicy = {
  fix_failing_checks: false,
  mark_ready_when_passing: false,
  merge_when_approved: false,
  complete_source_after_merge: false,
  archive_after_merge: false,
  max_fix_attempts: 2,
}

export const canMerge = (status: PullRequestStatus): boolean =>
  status.state === 'open' && status.review_state === 'approved' && status.ci_state === 'passing'
