import { asRecord, isText, type JsonRecord } from '../../../../shared/json'
import { firstInPage, send } from './capture'

export function trackCodeViewOpened(): void {
  if (firstInPage('code_view_opened')) send('code_view_opened')
}

/** @param task as the local server has it */
export function trackCodeTaskStarted(
  task: JsonRecord | null | undefined,
  origin = 'new',
  attachmentCount?: number,
): void {
  if (!task?.id) return
  const { reasoning_effort, permission_mode, source_contexts } = task
  send('code_task_started', {
    task_id: task.id,
    origin,
    engine_id: task.engine_id || 'unknown',
    model: task.model || 'unknown',
    ...(reasoning_effort ? { reasoning_effort } : {}),
    ...(permission_mode ? { permission_mode } : {}),
    task_mode: task.task_mode || 'build',
    workspace_kind: task.workspace_kind || 'unknown',
    workspace_mode: task.workspace_mode || 'worktree',
    in_project: Boolean(task.project_id),
    computer_is_local: task.computer_is_local !== false,
    ...(attachmentCount !== undefined && { attachment_count: attachmentCount }),
    source_context_count: Array.isArray(source_contexts) ? source_contexts.length : 0,
  })
}

export function trackCodeTaskStartFailed(
  origin: string | null | undefined,
  request: JsonRecord | null | undefined,
  error: unknown,
): void {
  const { code, status } = asRecord(error)
  send('code_task_start_failed', {
    origin: origin || 'new',
    ...(request?.engine_id ? { engine_id: request.engine_id } : {}),
    ...(request?.model ? { model: request.model } : {}),
    ...(request && { in_project: Boolean(request.project_id) }),
    code: isText(code) ? code : 'unknown',
    ...(typeof status === 'number' && { status }),
  })
}
