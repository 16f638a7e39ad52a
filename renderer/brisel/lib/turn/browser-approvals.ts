/**
 * Questions about the browser: whether the agent may take a step in it, and the times in which it
 * hands the browser to the person. The prompts have fixed forms, which are read here.
 */
import { asRecord, parseJson } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { heldAfterApprovalsOff } from '../settings/browser-steps'
import { parseWebUrl, siteName } from '../web-url'
import type { AskUserRequest, BrowserApprovalStep, BrowserHandOverStep, TurnStep } from './types'

// --- Which question it is -------------------------------------------------------------------

export interface ApprovalIds {
  readonly sessionId: string
  readonly pendingId: string
}

export function parseApprovalId(questionId: string): ApprovalIds | null {
  const ids = /^browser:approve:([A-Za-z0-9_-]{1,64}):([A-Za-z0-9_-]{1,64})$/.exec(questionId)
  return ids?.[1] && ids[2] ? { sessionId: ids[1], pendingId: ids[2] } : null
}

const isApprovalId = (questionId: string): boolean => questionId.startsWith('browser:approve:')

const approvesWith = ({ options }: AskUserRequest, detail: string): boolean =>
  options.some((option) => option.value === 'approve' && option.detail === detail)

/** The person allowed the agent as a whole to click by position: there is nothing to decide. */
export const isPositionClickApproval = (question: AskUserRequest): boolean =>
  approvesWith(question, 'Allow clicks by position on this page')

export const isStepApproval = (question: AskUserRequest): boolean =>
  question.options.some(({ value }) => value === 'approve') &&
  (isApprovalId(question.question_id) || approvesWith(question, 'Take this step once'))

export const isHandOverQuestion = ({ question_id: id, prompt }: AskUserRequest): boolean =>
  id.startsWith('browser:') && !isApprovalId(id) && parseHandOverPrompt(prompt) !== null

export interface ApprovalSettings {
  readonly askToApprove: boolean
  /** When the person switched approvals off, in milliseconds. */
  readonly approvalsOffAtMs: number | null
}

/** Whether the app gives the answer by itself, as the person once told it to. */
export const isAutoApprovable = (
  question: AskUserRequest,
  { askToApprove, approvalsOffAtMs }: ApprovalSettings,
): boolean =>
  isPositionClickApproval(question) ||
  (!askToApprove &&
    isStepApproval(question) &&
    heldAfterApprovalsOff(question.held_at_ms, approvalsOffAtMs))

// --- Reading the prompts --------------------------------------------------------------------

export interface ApprovalPrompt {
  readonly url: string
  readonly site: string
  readonly action: string
  /** What the step types. */
  readonly typed: string | null
}

/** The first fenced block counts: text of a page further down must not pass for the step. */
const APPROVAL =
  /^\s*\*\*Approve this browser step\?\*\*[^\n]*\n(?:(?!```|~~~)[^\n]*\n)*(```|~~~)\n([^\n]*)\n([^\n]*)\n\1[^\S\n]*(?:\n|$)/

export function parseApprovalPrompt(prompt: string): ApprovalPrompt | null {
  const [, , address = '', step = ''] = APPROVAL.exec(prompt) ?? []
  const page = parseWebUrl(address.trim())
  return page && { url: address.trim(), site: siteName(page), ...readAction(step.trim()) }
}

function readAction(step: string): Pick<ApprovalPrompt, 'action' | 'typed'> {
  const [, quoted, target] = /^type ("(?:[^"\\]|\\.)*") into (.+)$/.exec(step) ?? []
  const typed = quoted === undefined ? null : parseJson(quoted)
  const index = /^type (\[\d+\]) ./.exec(step)?.[1]
  const into = target ?? index
  const action = into ? `type into ${into}` : /^type\b.*"/.test(step) ? 'type' : step
  return {
    action: action.charAt(0).toUpperCase() + action.slice(1),
    typed: typeof typed === 'string' ? joinMarkers(typed) : null,
  }
}

/** The server splits what would end a comment or a block of its own text. */
const joinMarkers = (text: string): string =>
  text
    .replaceAll('<\u200B!--', '<!--')
    .replaceAll('--\u200B>', '-->')
    .replace(/~\u200B(?=~)/g, '~')

const MANUAL =
  "Use the browser beside the chat, and click Done in the browser when you're finished."
const WATCHING =
  "Use the browser beside the chat. I'll carry on by myself once that's done, or click Done in the browser."
const YOUR_TURN = /^Your turn on (?:a page with no web address|([^\s:]+)): (.+)$/

export interface HandOverPrompt {
  /** Empty for a page without an address. */
  readonly site: string
  readonly reason: string
  /** The agent sees by itself when it is done. */
  readonly watching: boolean
}

export function parseHandOverPrompt(prompt: string): HandOverPrompt | null {
  const [opening = '', closing, ...more] = prompt.split('\n\n')
  if (more.length > 0 || (closing !== MANUAL && closing !== WATCHING)) return null
  const [, site = '', reason = ''] = YOUR_TURN.exec(opening) ?? []
  if (reason.trim() === '') return null
  return {
    site: site.replace(/^www\./, ''),
    reason: reason.trim(),
    watching: closing === WATCHING,
  }
}

// --- Answered questions as steps ------------------------------------------------------------

const summaryOf = ({ id, startedAt, completedAt }: TurnStep) => ({
  id,
  icon: 'globe',
  status: 'completed' as const,
  startedAt,
  completedAt,
  output: null,
  result: null,
})

/** What became of a step that needed approval. Null for all other steps. */
export function askUserAnswerSummary(step: TurnStep): BrowserApprovalStep | null {
  if (step.badge !== 'AskUser' || !step.data.answer) return null
  if (!isStepApproval(step.data) || isPositionClickApproval(step.data)) return null
  const { answer, prompt, question_id: questionId } = step.data
  const approved =
    answer.status === 'answered' && answer.values.length === 1 && answer.values[0] === 'approve'
  const told = parseApprovalPrompt(prompt)
  return {
    ...summaryOf(step),
    badge: 'BrowserApproval',
    label: sharedTranslator('chat')(
      approved ? 'askUser.browserStep.approved' : 'askUser.browserStep.cancelled',
    ),
    data: {
      approved,
      sessionId: parseApprovalId(questionId)?.sessionId ?? null,
      pills: told && { url: told.url, site: told.site, action: told.action },
    },
  }
}

const OUTCOMES = {
  done: 'askUser.handOver.handedBack',
  stopped: 'askUser.handOver.stopped',
  ended: 'askUser.handOver.ended',
} as const

/**
 * How a time ended in which the person had the browser. Null for all other steps.
 * @param options `stillTheirs`: the person may still have it, so that no answer means no end
 */
export function askUserStepView(
  step: TurnStep,
  { stillTheirs = false }: { readonly stillTheirs?: boolean } = {},
): BrowserHandOverStep | null {
  if (step.badge !== 'AskUser' || !isHandOverQuestion(step.data)) return null
  const told = parseHandOverPrompt(step.data.prompt)
  const given = step.data.answer?.values[0]
  const outcome = given === 'done' ? 'done' : given === 'stop' ? 'stopped' : 'ended'
  if (!told || (stillTheirs && outcome === 'ended')) return null
  return {
    ...summaryOf(step),
    badge: 'BrowserHandOver',
    label: sharedTranslator('chat')(OUTCOMES[outcome]),
    data: { outcome, site: told.site, reason: told.reason },
  }
}

// --- Giving the answer ----------------------------------------------------------------------

/** The calls of the API that giving an answer takes. */
export interface ApprovalCalls {
  readonly isWeb: boolean
  readonly submit: (
    taskId: string,
    questionId: string,
    answer: { readonly values: readonly string[] },
  ) => Promise<{ readonly status?: unknown }>
  readonly approve: (sessionId: string, pendingId: string) => Promise<unknown>
  /** Whether steps must be approved, as the server has it now. Null when it cannot be read. */
  readonly readSettings: () => Promise<{
    readonly asks: boolean
    readonly offAtMs: number | null
  } | null>
}

export type BrowserConfirmation =
  | { readonly ok: true }
  | { readonly ok: false; readonly message: string }

/** Lets the browser confirm a step, so that the agent is not told of an approval that came too late. */
export async function confirmBrowserApproval(
  { sessionId, pendingId }: ApprovalIds,
  approve: ApprovalCalls['approve'],
): Promise<BrowserConfirmation> {
  try {
    const answer = await approve(sessionId, pendingId)
    const { approved, pending_id: told } = asRecord(answer)
    if (approved === true && told === pendingId) return { ok: true }
    const t = sharedTranslator('projects')
    return { ok: false, message: t('messages.browserApproval.notConfirmed') }
  } catch (error) {
    return { ok: false, message: approvalFailureText(error) }
  }
}

export function approvalFailureText(error: unknown): string {
  const t = sharedTranslator('projects')
  const { code, status, message } = asRecord(error)
  if (code === 'approval_lapsed' || code === 'session_not_found') {
    return t('messages.browserApproval.lapsed')
  }
  if (code === 'unavailable' || status === 409) return t('messages.browserApproval.unavailable')
  // Messages that only name a route are no reason for people.
  const isTelling =
    typeof status === 'number' && typeof message === 'string' && !/^(?:API \/|$)/.test(message)
  return isTelling
    ? t('messages.browserApproval.refusedReason', { reason: message.replace(/\.$/, '') })
    : t('messages.browserApproval.refused')
}

/** Approves a question in the first of the ids that its task has had under which it is known. */
async function approveAsk(
  taskIds: readonly string[],
  questionId: string,
  calls: ApprovalCalls,
): Promise<boolean> {
  if (calls.isWeb && isApprovalId(questionId)) {
    const ids = parseApprovalId(questionId)
    if (!ids || !(await confirmBrowserApproval(ids, calls.approve)).ok) return false
  }
  for (const taskId of taskIds.filter(Boolean)) {
    const { status } = await calls.submit(taskId, questionId, { values: ['approve'] })
    if (status !== 'not_found') return status !== 'error' && status !== 'rejected'
  }
  return false
}

/** The person may have asked to be asked again since: only the server's settings decide. */
async function approveHeld(
  taskIds: readonly string[],
  { question_id: questionId, held_at_ms: heldAt }: AskUserRequest,
  calls: ApprovalCalls,
): Promise<void> {
  const settings = await calls.readSettings()
  if (!settings || settings.asks || !heldAfterApprovalsOff(heldAt, settings.offAtMs)) return
  await approveAsk(taskIds, questionId, calls)
}

/**
 * Answers the questions among a turn's steps that the app answers by itself, each once. What cannot
 * be approved stays for the person, so failures are not told.
 * @param seen the questions that were looked at before; this call adds to them
 */
export async function resolvePendingAsks(
  taskIds: readonly string[],
  steps: readonly TurnStep[],
  seen: Set<string>,
  settings: ApprovalSettings,
  calls: ApprovalCalls,
): Promise<void> {
  const questions = steps.flatMap((step) => {
    if (step.badge !== 'AskUser' || step.data.answer) return []
    return seen.has(step.data.question_id) || !isAutoApprovable(step.data, settings)
      ? []
      : [step.data]
  })
  for (const { question_id: id } of questions) seen.add(id)
  await Promise.allSettled(
    questions.map((question) =>
      isPositionClickApproval(question)
        ? approveAsk(taskIds, question.question_id, calls)
        : approveHeld(taskIds, question, calls),
    ),
  )
}
