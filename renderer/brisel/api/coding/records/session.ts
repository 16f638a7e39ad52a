import type { TaskCapability } from '../../../../../shared/answers/coding/session'
import { all, flag, listOf, mapOf, maybe, number, recordOf, said, text, texts } from '../../readers'

const readApproval = recordOf({
  ...all(text, 'id', 'kind', 'title'),
  ...all(maybe(text), 'detail', 'cwd'),
  risk: maybe(said),
  allow_session: flag,
})
/** Something that the agent may only do once the person has allowed it. */
export type PendingApproval = ReturnType<typeof readApproval>

const readQuestion = recordOf({
  id: text,
  questions: listOf(
    recordOf({
      ...all(text, 'id', 'header', 'question'),
      ...all(flag, 'isOther', 'isSecret'),
      options: listOf(recordOf({ label: text, description: maybe(text) })),
    }),
  ),
})
export type PendingQuestion = ReturnType<typeof readQuestion>

export const readPromptReference = recordOf({
  ...all(text, 'name', 'path', 'kind'),
  ...all(maybe(text), 'resource_id', 'relative_path', 'content_hash'),
  ...all(maybe(number), 'line_start', 'line_end'),
})
export type PromptReference = ReturnType<typeof readPromptReference>

const WORK = all(text, 'provider', 'kind', 'url', 'title', 'external_id', 'connection_name')

export const readWorkItem = recordOf({
  ...WORK,
  ...all(text, 'state', 'updated_at'),
  assignee: maybe(text),
})
export type WorkItem = ReturnType<typeof readWorkItem>

export const readSourceContext = recordOf({
  ...WORK,
  ...all(text, 'state', 'body', 'author'),
  comments: listOf(recordOf(all(text, 'id', 'author', 'body', 'url', 'created_at'))),
  attachments: listOf((attachment) => attachment),
})
export type SourceContext = ReturnType<typeof readSourceContext>

export const readDeliveryPolicy = recordOf({
  ...all(flag, 'fix_failing_checks', 'mark_ready_when_passing', 'merge_when_approved'),
  ...all(flag, 'complete_source_after_merge', 'archive_after_merge'),
  max_fix_attempts: number,
})
export type DeliveryPolicy = ReturnType<typeof readDeliveryPolicy>

export const readDeliveryRecord = recordOf({
  ...all(text, 'provider', 'action', 'target_url', 'status', 'created_at'),
  ...all(maybe(text), 'external_url', 'folder_id', 'folder_name', 'base_branch', 'task_branch'),
  connection_name: maybe(text),
  detail: said,
})
export type DeliveryRecord = ReturnType<typeof readDeliveryRecord>

const readWorkspace = recordOf({
  ...all(text, 'folder_id', 'folder_name', 'source_path', 'workspace_path', 'workspace_kind'),
  ...all(maybe(text), 'repository_root', 'base_revision', 'base_branch', 'task_branch'),
  source_dirty: flag,
})
export type SessionWorkspace = ReturnType<typeof readWorkspace>

const readQueued = recordOf({
  ...all(text, 'id', 'prompt', 'created_at'),
  attachments: listOf(readPromptReference),
})
/** A message that waits for the turn at work to end. */
export type QueuedInstruction = ReturnType<typeof readQueued>

export const readSession = recordOf({
  ...all(text, 'id', 'title', 'status', 'created_at', 'updated_at'),
  ...all(text, 'engine_id', 'model', 'permission_mode'),
  ...all(maybe(text), 'engine_session_id', 'reasoning_effort', 'service_tier', 'personality'),
  ...all(maybe(text), 'task_mode', 'run_status', 'active_turn_id', 'project_id', 'project_name'),
  ...all(maybe(text), 'computer_id', 'computer_name', 'computer_status'),
  ...all(maybe(text), 'source_path', 'repository_root', 'base_revision'),
  ...all(maybe(text), 'workspace_path', 'workspace_kind', 'workspace_mode'),
  ...all(maybe(text), 'workspace_released_at', 'workspace_kept_reason'),
  ...all(maybe(said), 'workspace_warning', 'workspace_restore_error', 'last_error'),
  ...all(maybe(flag), 'computer_is_local', 'writes_allowed'),
  ...all(flag, 'network_access', 'web_search', 'has_programs', 'archived', 'pinned'),
  ...all(flag, 'source_dirty', 'scope_all_project_resources'),
  ...all(texts, 'additional_dirs', 'resource_ids'),
  event_count: number,
  task_capabilities: maybe(mapOf(flag)),
  workspaces: listOf(readWorkspace),
  source_contexts: listOf(readSourceContext),
  pending_approval: maybe(readApproval),
  pending_question: maybe(readQuestion),
  queued_instructions: listOf(readQueued),
  delivery_policy: maybe(readDeliveryPolicy),
  deliveries: listOf(readDeliveryRecord),
})
/** One coding task, as the server keeps it. What the server gives as null is missing here. */
export type CodingSession = ReturnType<typeof readSession>

export type { TaskCapability }

/** Older servers don't say: then everything works on this computer, and nothing on another. */
export const taskCan = (session: CodingSession, capability: TaskCapability): boolean =>
  session.task_capabilities
    ? session.task_capabilities[capability] === true
    : session.computer_is_local !== false
