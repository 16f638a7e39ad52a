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

/** How the page asks the agent to mend a check. */
export const IS_FIX = /^Fix the failing GitHub check/

/** Leave to have one failing check mended by the agent. */
export interface FixAttempt {
  /** Names the pull request, its last change and the check. */
  readonly fingerprint: string
  readonly url: string
  readonly check: string
  readonly claimed_at: string
  /** The agent has got to work on it. */
  readonly begun: boolean
}
