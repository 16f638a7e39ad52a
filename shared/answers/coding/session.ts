/*
 * Describes a coding task as it passes between the server and the page. The fields that place the
 * work are declared once and shared by the task as a whole and by each of its folders. The stored
 * record is then extended with facts about the engine, the computer and what may be done, and that
 * wider form is what the session routes answer with. All of this is gone after compiling, so data
 * read from disk or the network is not checked against it.
 */
import type { JsonRecord } from '../../json'
import type { Delivery, DeliveryPolicy } from './review'

/** Where an agent works, and what that came from. */
interface Workplace {
  readonly source_path: string
  readonly source_dirty: boolean
  readonly repository_root: string | null
  readonly base_revision: string | null
  /**
   * Its values differ in spelling from those of workspace_mode, 'git_worktree' here and 'worktree'
   * there, so comparing the two fields directly does not compile.
   */
  readonly workspace_kind: WorkspaceKind
  /** Empty until the workspace was made. */
  readonly workspace_path: string
}

/** One coding task, as the local server keeps and tells it. Its place is that of its first folder. */
export interface TaskRecord extends Workplace {
  /**
   * The literal type rejects any other number at compile time. Projects carry 2 in their field of
   * the same name, so the two can't share a check.
   */
  readonly schema_version: 1
  readonly id: string
  readonly title: string
  readonly engine_id: string
  readonly model: string
  readonly reasoning_effort: string | null
  /**
   * May be missing altogether, unlike reasoning_effort, which has to be present even when it is
   * null. In JSON a key that is undefined disappears, while null stays.
   */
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
  /**
   * No type ties the first entry to the task's own place fields, so code that changes one has to
   * change the other too.
   */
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
  /**
   * Declared again without the question mark: whoever builds the answer has to supply a list, if
   * only an empty one, when the record has none.
   */
  readonly deliveries: readonly Delivery[]
  /** Other servers release the folders of old tasks. */
  readonly workspace_released_at?: string | null
  readonly workspace_restore_error?: string | null
  readonly workspace_kept_reason?: string | null
}

/**
 * Adding a name here makes every object literal typed as task_capabilities fail to compile until
 * it says true or false for that name.
 */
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
/**
 * Takes in whatever TaskStatus holds, so a value can go from status to run_status freely, but not
 * back until the three extra ones are ruled out.
 */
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
