import type { JsonRecord } from '../json'

/** Where an agent works, and what that came from. */
interface Workplace {
  readonly source_path: string
  readonly source_dirty: boolean
  readonly repository_root: string | null
  readonly base_revision: string | null
  readonly workspace_kind: WorkspaceKind
  /** Empty until the workspace was made. */
  readonly workspace_path: string
}

/** One coding task, as the local server keeps and tells it. Its place is that of its first folder. */
export interface TaskRecord extends Workplace {
  readonly schema_version: 1
  readonly id: string
  readonly title: string
  readonly engine_id: string
  readonly model: string
  readonly reasoning_effort: string | null
  readonly service_tier?: string
  readonly personality?: string
  readonly permission_mode: PermissionLevel
  readonly network_access?: boolean
  readonly web_search?: boolean
  readonly additional_dirs?: readonly string[]
  readonly task_mode: TaskMode
  readonly status: TaskStatus
  readonly run_status: RunStatus | null
  readonly archived: boolean
  readonly pinned: boolean
  readonly project_id: string | null
  readonly project_name: string | null
  readonly resource_ids: readonly string[]
  readonly scope_all_project_resources: boolean
  /** As the page gave them. */
  readonly source_contexts: readonly JsonRecord[]
  readonly workspace_mode: WorkspaceMode
  readonly workspace_warning: string | null
  readonly workspaces: readonly FolderRecord[]
  readonly pending_approval: Approval | null
  readonly pending_question: QuestionSet | null
  readonly queued_instructions: readonly Instruction[]
  readonly writes_allowed: boolean
  readonly deliveries?: readonly Delivery[]
  readonly delivery_policy?: DeliveryPolicy
  readonly last_error: string | null
  readonly active_turn_id: string | null
  readonly event_count: number
  readonly created_at: string
  readonly updated_at: string
}

/** The same with what is known as it is told. */
export interface TaskAnswer extends TaskRecord {
  readonly engine_adapter_version: string
  readonly engine_session_id: string
  readonly has_programs: boolean
  readonly computer_id: string
  readonly computer_name: string
  readonly computer_status: 'online' | 'offline'
  readonly computer_is_local: boolean
  readonly task_capabilities: Readonly<Record<TaskCapability, boolean>>
  readonly deliveries: readonly Delivery[]
  /** Other servers release the folders of old tasks. */
  readonly workspace_released_at?: string | null
  readonly workspace_restore_error?: string | null
  readonly workspace_kept_reason?: string | null
}

export type TaskCapability =
  | 'slash_commands'
  | 'fork'
  | 'task_controls'
  | 'terminal'
  | 'extensions'
  | 'review'
  | 'files'
  | 'open_workspace'
  | 'project_actions'

export type PermissionLevel = 'read_only' | 'supervised' | 'workspace' | 'full_access'
export type TaskMode = 'build' | 'plan'
export type WorkspaceMode = 'in_place' | 'worktree'
export type WorkspaceKind = 'git_worktree' | 'direct_folder'

export type TaskStatus =
  | 'ready'
  | 'running'
  | 'awaiting_approval'
  | 'completed'
  | 'cancelled'
  | 'interrupted'
  | 'failed'
export type RunStatus = TaskStatus | 'queued' | 'preparing' | 'recovering'

/** One folder that a task works in. */
export interface FolderRecord extends Workplace {
  readonly folder_id: string
  readonly folder_name: string
  readonly base_branch: string | null
  readonly task_branch: string | null
}

export interface Instruction {
  readonly id: string
  readonly prompt: string
  readonly created_at: string
  readonly attachments?: readonly JsonRecord[]
}

export interface Approval {
  readonly id: string
  readonly kind: 'command' | 'file_change'
  readonly title: string
  readonly detail: string
  readonly cwd: string
  readonly risk?: string
  readonly scope: 'task'
  readonly allow_session: boolean
}

export interface QuestionSet {
  readonly id: string
  readonly questions: readonly Question[]
}

export interface Question {
  readonly id: string
  readonly header: string
  readonly question: string
  readonly options?: readonly { readonly label: string; readonly description?: string }[]
  readonly isOther: boolean
  readonly isSecret: boolean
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

/** One thing that happened in a task. Their numbers give the order. */
export interface CodingEvent {
  readonly schema_version: 1
  readonly seq: number
  readonly timestamp: string
  readonly type: CodingEventType
  readonly title: string
  readonly text: string
  readonly phase: 'started' | 'progress' | 'completed' | 'failed' | 'pending' | null
  /** What the events of one streamed item share. */
  readonly item_id: string | null
  readonly turn_id: string | null
  readonly data: JsonRecord
}

export type CodingEventType =
  | 'session'
  | 'user_message'
  | 'agent_message'
  | 'reasoning'
  | 'plan'
  | 'tool'
  | 'command'
  | 'file_change'
  | 'diff'
  | 'child_work'
  | 'approval'
  | 'usage'
  | 'error'
  | 'command_result'

/** A piece of what a terminal wrote. */
export interface TerminalOutputFrame {
  readonly seq: number
  readonly data_base64: string
  readonly stream: 'stdout' | 'stderr'
  /** The server keeps no more of this terminal. */
  readonly cap_reached: boolean
  readonly timestamp: string
}

/** How a terminal stands, with what it wrote since the number that was asked for. */
export interface TerminalSnapshot {
  readonly status: 'stopped' | 'running' | 'exited' | 'failed'
  /** The oldest piece that the server still has. */
  readonly first_seq: number
  readonly next_seq: number
  readonly items: readonly TerminalOutputFrame[]
  readonly process_id?: string | null
  readonly exit_code?: number | null
  readonly error?: string | null
}

/** One of the terminals of a task. */
export interface TerminalAnswer extends TerminalSnapshot {
  readonly id: string
  readonly label: string
  readonly created_at: string
}

/** What there is to know of a folder before somebody works in it. */
export interface Inspection {
  readonly path: string
  readonly exists: boolean
  readonly is_directory: boolean
  readonly is_git: boolean
  readonly repository_root: string | null
  readonly branch: string | null
  readonly revision: string | null
  readonly dirty: boolean
  /** Why git won't work in a repository that is there, in its own words. */
  readonly refusal: string | null
}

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

/** One entry of the library, by the names that the page reads. */
export interface LibraryItem {
  readonly id: string
  readonly kind: 'skill' | 'instructions' | 'workflow'
  readonly name: string
  readonly description: string
  readonly origin: 'team' | 'personal' | 'built_in'
  readonly source_id: string | null
  readonly source_name: string
  /** Its last part is what people call it by, after a dollar sign. */
  readonly path: string
  readonly version: string
  readonly enabled: boolean
  readonly enabled_project_ids: readonly string[]
  /** Those of the same name that give way to it. Other servers tell of them. */
  readonly supersedes?: readonly { readonly source_name: string; readonly name: string }[]
}

export interface LibraryDocument {
  readonly item: LibraryItem
  readonly files: readonly string[]
  readonly selected_path: string
  readonly content: string
}
