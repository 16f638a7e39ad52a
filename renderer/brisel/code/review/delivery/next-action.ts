/** What is done next for a task whose person has left it to the App. */
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { CodingSession, SourceContext } from '../../../api/coding/records/session'
import { isCodeTaskActive } from '../../../lib/code-tasks/status'
import { hasFinalResult, isOpenIssue } from './linked-items'
import { canMerge, type DeliveryItem, type PullRequestCheck } from './records'

/** The key names what has been done. It holds when the pull request changed last: then it may be done again. */
export type DeliveryAction = { readonly key: string } & (
  | {
      /**
       * `fingerprint` is the key without its `fix:`. The runner hands it to the server to claim an
       * attempt.
       */
      readonly kind: 'fix'
      readonly fingerprint: string
      readonly item: DeliveryItem
      readonly check: PullRequestCheck
    }
  | { readonly kind: 'ready' | 'merge'; readonly item: DeliveryItem }
  | { readonly kind: 'complete'; readonly source: SourceContext }
  | { readonly kind: 'archive' }
)

/** Whether the App may do something for a task now. */
export function isAutomated(session: CodingSession): boolean {
  const { workspaces, workspace_kind: kind, delivery_policy: policy } = session
  // Where there are workspaces, they alone decide, and one worktree among them is enough. The kind
  // of the task itself counts only where the list is empty.
  const isCopy = workspaces.length > 0 ? workspaces.some(isWorktree) : kind === 'git_worktree'
  // `max_fix_attempts` is a number and cannot match `true`, so a policy with all its switches off
  // leaves the task alone.
  return (
    !session.archived &&
    !!session.project_id &&
    !isCodeTaskActive(session.status) &&
    isCopy &&
    !!policy &&
    Object.values(policy).includes(true)
  )
}

const isWorktree = ({ workspace_kind: kind }: { readonly workspace_kind: string }): boolean =>
  kind === 'git_worktree'

export function nextDeliveryAction(
  session: CodingSession,
  plan: DeliveryPlan,
): DeliveryAction | null {
  // The first item with a step wins. Later ones get their turn in another pass, once this one has
  // nothing left to do.
  for (const item of plan.items) {
    const action = pullRequestStep(session, item)
    if (action) return action
  }
  return isAllMerged(plan) ? afterMerge(session) : null
}

function pullRequestStep(session: CodingSession, item: DeliveryItem): DeliveryAction | null {
  const { delivery_policy: policy } = session
  const { external_url: url = '', pull_request_status: status } = item
  if (!policy || !status || item.status !== 'published') return null
  // A change of `updated_at` from '1' to '2' makes new keys, so the same check can be taken up
  // again after a push.
  const version = `${url}:${status.updated_at}`
  const check = status.checks.find(({ state }) => state === 'failing')
  // This comes before the other steps, so a fix goes ahead of `ready` even when `ci_state` says
  // 'passing'. Without this permission the search goes on below.
  if (policy.fix_failing_checks && check) {
    // The name stands in where the check has an empty id.
    const fingerprint = `${version}:${check.id || check.name}`
    return { kind: 'fix', key: `fix:${fingerprint}`, fingerprint, item, check }
  }
  const isReady = status.state === 'draft' && status.ci_state === 'passing'
  if (policy.mark_ready_when_passing && isReady) {
    return { kind: 'ready', key: `ready:${version}`, item }
  }
  if (policy.merge_when_approved && canMerge(status)) {
    return { kind: 'merge', key: `merge:${version}`, item }
  }
  return null
}

function isAllMerged({ items }: DeliveryPlan): boolean {
  const published = items.filter(({ status }) => status === 'published')
  // `every` is true for an empty list. The first condition therefore asks for a published item
  // with a status, or a plan of nothing but `no_changes` would count as merged.
  return (
    published.some(({ pull_request_status: status }) => status) &&
    published.every(({ pull_request_status: status }) => status?.state === 'merged') &&
    items.every(({ status }) => status === 'published' || status === 'no_changes')
  )
}

function afterMerge(session: CodingSession): DeliveryAction | null {
  const { id, delivery_policy: policy, source_contexts: sources, deliveries } = session
  // The first issue not yet completed. With two of them, the second is found once the delivery of
  // the first is recorded as `complete_source`; when none is left, archiving is next.
  const source = sources.find((one) => isOpenIssue(deliveries, one))
  if (policy?.complete_source_after_merge && source) {
    // Its people hear first what came of it, and that only the person can tell them.
    if (!hasFinalResult(deliveries, source)) return null
    // No version here: the runner completes an issue once, however often the pull request changes.
    return { kind: 'complete', key: `complete:${source.provider}:${source.url}`, source }
  }
  return policy?.archive_after_merge ? { kind: 'archive', key: `archive:${id}` } : null
}
