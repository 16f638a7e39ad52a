import type { TaskCapability } from '../../../../../shared/answers/coding/session'
import { flag, listOf, mapOf, maybe, number, recordOf, said, text, texts } from '../../readers'

const readApproval = recordOf({
  id: text,
  kind: text,
  title: text,
  detail: maybe(text),
  cwd: maybe(text),
  risk: maybe(said),
  allow_session: flag,
})
/** Something that the agent may only do once the person has allowed it. */
export type PendingApproval = ReturnType<typeof readApproval>

const readQuestion = recordOf({
  id: text,
  questions: listOf(
    recordOf({
      id: text,
      header: text,
      question: text,
      options: listOf(recordOf({ label: text, description: maybe(text) })),
      isOther: flag,
      isSecret: flag,
    }),
  ),
})
export type PendingQuestion = ReturnType<typeof readQuestion>

export const readPromptReference = recordOf({
  name: text,
  path: text,
  kind: text,
  resource_id: maybe(text),
  relative_path: maybe(text),
  line_start: maybe(number),
  line_end: maybe(number),
  content_hash: maybe(text),
})
/** A file, or lines of one, that a prompt speaks of. Its path tells one from another. */
export type PromptReference = ReturnType<typeof readPromptReference>

const WORK = {
  provider: text,
  kind: text,
  url: text,
  title: text,
  external_id: text,
  connection_name: text,
  state: text,
} as const

export const readWorkItem = recordOf({ ...WORK, assignee: maybe(text), updated_at: text })
/** Work that a task can be about. */
export type WorkItem = ReturnType<typeof readWorkItem>

export const readSourceContext = recordOf({
  ...WORK,
  body: text,
  author: text,
  comments: listOf(recordOf({ id: text, author: text, body: text, url: text, created_at: text })),
  attachments: listOf((attachment) => attachment),
})
/** An issue, a pull request or another piece of work that a task is about. */
export type SourceContext = ReturnType<typeof readSourceContext>

export const readDeliveryPolicy = recordOf({
  fix_failing_checks: flag,
  mark_ready_when_passing: flag,
  merge_when_approved: flag,
  complete_source_after_merge: flag,
  archive_after_merge: flag,
  max_fix_attempts: number,
})
export type DeliveryPolicy = ReturnType<typeof readDeliveryPolicy>

export const readDeliveryRecord = recordOf({
  provider: text,
  action: text,
  target_url: text,
  status: text,
  external_url: maybe(text),
  detail: said,
  folder_id: maybe(text),
  folder_name: maybe(text),
  base_branch: maybe(text),
  task_branch: maybe(text),
  connection_name: maybe(text),
  created_at: text,
})
export type DeliveryRecord = ReturnType<typeof readDeliveryRecord>

const readWorkspace = recordOf({
  folder_id: text,
  folder_name: text,
  source_path: text,
  workspace_path: text,
  workspace_kind: text,
  repository_root: maybe(text),
  base_revision: maybe(text),
  base_branch: maybe(text),
  task_branch: maybe(text),
  source_dirty: flag,
})
/** One folder of a task. */
export type SessionWorkspace = ReturnType<typeof readWorkspace>

const readQueued = recordOf({
  id: text,
  prompt: text,
  created_at: text,
  attachments: listOf(readPromptReference),
})
/** A message that waits for the turn at work to end. */
export type QueuedInstruction = ReturnType<typeof readQueued>

export const readSession = recordOf({
  id: text,
  title: text,
  engine_id: text,
  engine_session_id: maybe(text),
  model: text,
  reasoning_effort: maybe(text),
  permission_mode: text,
  service_tier: maybe(text),
  personality: maybe(text),
  network_access: flag,
  web_search: flag,
  additional_dirs: texts,
  task_mode: maybe(text),
  status: text,
  run_status: maybe(text),
  has_programs: flag,
  archived: flag,
  pinned: flag,
  project_id: maybe(text),
  project_name: maybe(text),
  computer_id: maybe(text),
  computer_name: maybe(text),
  computer_status: maybe(text),
  computer_is_local: maybe(flag),
  task_capabilities: maybe(mapOf(flag)),
  source_path: maybe(text),
  repository_root: maybe(text),
  base_revision: maybe(text),
  source_dirty: flag,
  workspace_path: maybe(text),
  workspace_kind: maybe(text),
  workspace_mode: maybe(text),
  workspace_warning: maybe(said),
  workspaces: listOf(readWorkspace),
  resource_ids: texts,
  scope_all_project_resources: flag,
  source_contexts: listOf(readSourceContext),
  pending_approval: maybe(readApproval),
  pending_question: maybe(readQuestion),
  queued_instructions: listOf(readQueued),
  writes_allowed: maybe(flag),
  delivery_policy: maybe(readDeliveryPolicy),
  deliveries: listOf(readDeliveryRecord),
  last_error: maybe(said),
  event_count: number,
  active_turn_id: maybe(text),
  workspace_restore_error: maybe(said),
  workspace_released_at: maybe(text),
  workspace_kept_reason: maybe(text),
  created_at: text,
  updated_at: text,
})
/** One coding task, as the server keeps it. What the server gives as null is missing here. */
export type CodingSession = ReturnType<typeof readSession>

export type { TaskCapability }

/** Older servers don't say: then everything works on this computer, and nothing on another. */
export const taskCan = (session: CodingSession, capability: TaskCapability): boolean =>
  session.task_capabilities
    ? session.task_capabilities[capability] === true
    : session.computer_is_local !== false
