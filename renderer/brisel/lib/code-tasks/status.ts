/** How a coding task stands, in a word and a colour. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'

type Tone = 'neutral' | 'accent' | 'warning' | 'success' | 'danger'
type StatusName =
  PlainTextKey<'code'> extends infer Key
    ? Key extends `presentation.status.${infer Name}`
      ? Name
      : never
    : never

interface StatusLabel {
  readonly tone: Tone
  readonly label: string
}

/** As the local server lists it. */
export interface CodeTask {
  readonly id: string
  readonly title: string
  readonly status: string
  readonly run_status?: string | null
  readonly task_mode?: string | null
  readonly pending_question?: unknown
  readonly computer_status?: string | null
  readonly archived?: boolean
  readonly pinned?: boolean
  readonly updated_at: string
  readonly project_name?: string | null
  readonly repository_root?: string | null
  readonly source_path?: string | null
}

/** Read when it is shown, so that it follows the language. */
const shown = (name: StatusName, tone: Tone): StatusLabel => ({
  tone,
  get label() {
    return sharedTranslator('code')(`presentation.status.${name}`)
  },
})

const CODE_TASK_STATUS_LABELS: ReadonlyMap<string, StatusLabel> = new Map([
  ['ready', shown('ready', 'neutral')],
  ['running', shown('working', 'accent')],
  ['awaiting_approval', shown('needsApproval', 'warning')],
  ['completed', shown('completed', 'success')],
  ['cancelled', shown('stopped', 'neutral')],
  ['interrupted', shown('interrupted', 'warning')],
  ['failed', shown('failed', 'danger')],
])

/** The run knows more than the task. */
const CODE_RUN_STATUS_LABELS: ReadonlyMap<string, StatusLabel> = new Map([
  ['queued', shown('preparing', 'accent')],
  ['preparing', shown('preparing', 'accent')],
  ['ready', shown('ready', 'neutral')],
  ['running', shown('working', 'accent')],
  ['awaiting_approval', shown('needsAttention', 'warning')],
  ['completed', shown('completed', 'success')],
  ['cancelled', shown('stopped', 'neutral')],
  ['interrupted', shown('paused', 'warning')],
  ['failed', shown('failed', 'danger')],
  ['recovering', shown('reopening', 'accent')],
])

const ENDED = new Set<unknown>(['completed', 'cancelled', 'failed'])

/** Undefined for a status that this app does not know. */
export function describeCodeTaskStatus(task: CodeTask): StatusLabel | undefined {
  const { status, run_status: run, task_mode: mode } = task
  if (task.computer_status === 'offline' && run && !ENDED.has(run)) {
    return shown('computerOffline', 'warning')
  }
  if (task.pending_question && status === 'awaiting_approval') {
    return shown('answerNeeded', 'warning')
  }
  if (mode === 'plan' && status === 'completed') return shown('reviewPlan', 'warning')
  if (mode === 'plan' && status === 'running') return shown('planning', 'accent')
  return run ? CODE_RUN_STATUS_LABELS.get(run) : CODE_TASK_STATUS_LABELS.get(status)
}

/** @public for the menus of the code workspace */
export const isCodeTaskActive = (status: string): boolean =>
  status === 'running' || status === 'awaiting_approval'
