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
