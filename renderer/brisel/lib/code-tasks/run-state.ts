/** Where the run of a coding task stands, as far as notices and the composer go by it. */

/** What a person can bring back, by a message or by reopening. */
const RECOVERABLE_RUN_STATES = new Set<unknown>(['interrupted', 'failed', 'recovering'])
const LIVE_RUN_STATES = new Set<unknown>([
  'queued',
  'preparing',
  'ready',
  'running',
  'awaiting_approval',
])

interface Run {
  readonly run_status?: string | null
  readonly computer_is_local?: boolean
  readonly workspace_path?: string | null
}

export const isRecoverable = ({ run_status: run }: Run): boolean => RECOVERABLE_RUN_STATES.has(run)

export const isRunLive = ({ run_status: run }: Run): boolean => LIVE_RUN_STATES.has(run)

/** It failed before there was a folder to work in: nothing can go on from there. */
export const taskNeverStarted = (task: Run): boolean =>
  task.run_status === 'failed' && task.computer_is_local !== false && !task.workspace_path
