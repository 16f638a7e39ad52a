import type { Comment, Integration } from './projects'
import type { Texts } from './texts'

/** One changed file of a task, by the names that the page reads. */
export interface ChangedFile {
  readonly folder_id: string
  readonly folder_name: string
  readonly path: string
  readonly status: string
  readonly additions: number
  readonly deletions: number
  readonly binary: boolean
  readonly patch: string
  readonly staged: boolean
  readonly unstaged: boolean
  /** Without a committed version, discarding its changes deletes the file. */
  readonly is_committed: boolean
  /** Why applying and committing leave it where it is. */
  readonly left_out: 'submodule' | 'repository' | 'beside' | null
}

/** One thing that went outside for a task, or failed to, by the names that the page reads. */
export interface Delivery {
  readonly provider: string
  readonly action: 'draft_pull_request' | 'progress' | 'result' | 'complete_source'
  readonly target_url: string
  readonly status: 'published' | 'failed'
  readonly external_url: string | null
  readonly detail: string
  readonly connection_name: string
  readonly created_at: string
  readonly folder_id?: string
  readonly folder_name?: string
  readonly base_branch?: string | null
  readonly task_branch?: string | null
}

/** What may be done for a task without asking each time. */
export interface DeliveryPolicy {
  readonly fix_failing_checks: boolean
  readonly mark_ready_when_passing: boolean
  readonly merge_when_approved: boolean
  readonly complete_source_after_merge: boolean
  readonly archive_after_merge: boolean
  readonly max_fix_attempts: number
}

/** What of a task can become pull requests, and how those stand that exist. */
export interface DeliveryPlan {
  readonly integrations: readonly (Integration & { readonly detail: string })[]
  readonly items: readonly DeliveryItem[]
}

/** Where one folder of a task stands on its way to the others. */
export interface DeliveryItem {
  readonly folder_id: string
  readonly folder_name: string
  readonly workspace_path: string
  /** Without whatever somebody has put in it to sign in. */
  readonly remote_url: string | null
  readonly base_branch: string | null
  readonly task_branch: string | null
  readonly head_revision: string | null
  readonly status: 'needs_commit' | 'no_changes' | 'ready' | 'published' | 'unavailable'
  readonly detail: string
  readonly connection_name: string | null
  readonly external_url: string | null
  readonly pull_request_status: PullRequestStatus | null
  /** Why that is not known. */
  readonly status_error: string | null
}

export interface PullRequestStatus {
  readonly state: 'draft' | 'open' | 'merged'
  readonly review_state: 'approved' | 'changes_requested' | 'pending' | 'none'
  readonly ci_state: Check['state']
  readonly number: number
  readonly title: string
  readonly url: string
  readonly updated_at: string
  /** Why it can't be merged, for people. */
  readonly detail: string
  readonly checks: readonly Check[]
  readonly feedback: readonly Feedback[]
}

export interface Check {
  readonly id: string
  readonly name: string
  readonly state: 'passing' | 'failing' | 'pending'
  readonly url: string
  /** What it said, where it failed. */
  readonly detail: string
  readonly annotations: readonly Annotation[]
}

export interface Annotation {
  readonly path: string
  readonly start_line: number
  readonly end_line: number
  readonly level: 'failure'
  readonly title: string
  readonly message: string
}

/** What a colleague has to say about one line. */
export interface Feedback extends Comment {
  readonly thread_id: string
  readonly state: 'commented'
  readonly path: string
  readonly line: number
  readonly resolved: boolean
  readonly outdated: boolean
}

/** How a check of the project's own went. */
export interface CheckResult {
  readonly command_id: string
  readonly resource_id: string
  readonly label: string
  readonly return_code: number | null
  readonly output: string
}

/** A command of the project that the person can start. */
export type ProjectAction = Texts<'id' | 'label' | 'resource_id' | 'resource_name'>

/** Where the page is that a task's programs serve, or whether one may still come. */
export interface Preview {
  readonly preview_url: string | null
  readonly preview_pending: boolean
}

/** Whether the agent may mend a check now, and how often it has tried. */
export interface FixClaim {
  readonly claimed: boolean
  readonly attempts: number
  readonly limit: number
}
