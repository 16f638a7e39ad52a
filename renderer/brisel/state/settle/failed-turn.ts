/** What is left in a task of a turn that failed, or that this window lost sight of. */
import { textOrNull } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { isTemporaryId } from '../../../lib/temporary-id'
import type { TurnFailureDetails } from '../../api/turns'
import { trackChatTurnFailed, trackFirstOutcome } from '../../lib/analytics'
import { agentErrorText, isProviderSetupError } from '../../lib/turn/agent-errors'
import { isFailure, isPlaceholder, settleActivityRows } from '../../lib/turn/history'
import { lastFailureFromEvents } from '../../lib/turn/turn-replay'
import { settleRoundText } from '../../lib/turn/turn-activity'
import type { DisplayMessage, TaskRecord } from '../../lib/turn/types'
import { fetchConversationWithRetry, withPage, type ConversationPage } from '../data/history'
import { refreshHealth } from '../store/server'
import { serverIdOf } from '../store/task-id'
import { changeTask, findTask } from '../store/tasks'
import { inFlightIds, removeId, type TaskWork } from '../store/work'
import { withoutLostTurn } from './live-row'

export const HISTORY_TIMEOUT_MS = 10_000
/** What the browser says of these is nothing for people. */
const BROKEN_LINE: readonly unknown[] = ['stream_error', 'reconnect_error']
/** With these, the way to the server broke: the turn itself may go on. */
const LOST_CODES = [...BROKEN_LINE, 'interrupted', 'stalled']

type Messages = readonly DisplayMessage[]

export interface TurnFailure {
  readonly message: string
  readonly details: TurnFailureDetails
}

const wasToldByAgent = ({ details }: TurnFailure): boolean => details['type'] === 'response.failed'
const isLost = (failure: TurnFailure): boolean =>
  LOST_CODES.includes(failure.details.code) &&
  !wasToldByAgent(failure) &&
  failure.details.http_status === undefined

export async function settleFailedTurn(work: TaskWork, failure: TurnFailure): Promise<void> {
  work.sending = null
  const { message, details } = failure
  const isConfigError = isProviderSetupError(message, details)
  trackFirstOutcome({ failed: true, code: textOrNull(details.code), isConfigError })
  work.generation += 1
  const { generation } = work
  const settle = readHistory(work, failure)
  work.settles.add(settle)
  const page = await settle.finally(() => work.settles.delete(settle))
  if (work.turn || work.generation !== generation) return
  const end = page && endOfTurn(page.messages, findTask(work.id))
  const hasFinished = end === 'finished' && !wasToldByAgent(failure)
  if (!hasFinished) trackFailure(work, failure)
  if (page && (hasFinished || end === 'failed')) {
    changeTask(work.id, (task) => settledTask(task, page))
    return
  }
  const lost = isLost(failure)
  // Most tasks that the server never named have not reached it: the person can send them again at once.
  work.isRecovering = lost && !isTemporaryId(work.id)
  changeTask(work.id, (task) => failedTask(task, failure, work.isRecovering))
  // Both a missing provider and a missing server are told of elsewhere too.
  if (isConfigError || lost) void refreshHealth()
}

const trackFailure = ({ id }: TaskWork, { details }: TurnFailure): void =>
  trackChatTurnFailed(id, {
    code: textOrNull(details.code),
    model: textOrNull(details['model']),
    provider_label: textOrNull(details['provider_label']),
    request_id: textOrNull(details['request_id']),
  })

/** It knows better how the turn went, where the server has written that down. */
async function readHistory(
  work: TaskWork,
  { details }: TurnFailure,
): Promise<ConversationPage | null> {
  const { code, http_status: refused } = details
  if (code !== 'turn_in_progress') removeId(inFlightIds, work.id)
  if (refused !== undefined || code === 'server_busy') return null
  return fetchConversationWithRetry(serverIdOf(work), { timeoutMs: HISTORY_TIMEOUT_MS })
}

const isPrompt = ({ role }: DisplayMessage): boolean => role === 'user'

/** How the last turn of a history ended, if it is the one that the window followed last. */
export function endOfTurn(
  messages: Messages,
  task: TaskRecord | undefined,
): 'failed' | 'finished' | null {
  const at = messages.findLastIndex(isPrompt)
  const own = task?.messages.findLast(isPrompt)?.id
  if (!own || messages[at]?.id !== own) return null
  const after = messages.slice(at + 1)
  if (after.some(isFailure)) return 'failed'
  return after.some(({ role, _turnComplete }) => role === 'assistant' && _turnComplete)
    ? 'finished'
    : null
}

/** The task once the server's own account of the turn is there. */
export function settledTask(task: TaskRecord, page: ConversationPage): TaskRecord {
  const own = withoutLostTurn(task.messages.filter(({ role }) => !isLiveRole(role)))
  return {
    ...withPage(task, page, own),
    status: page.messages.some(isFailure) ? 'error' : 'idle',
  }
}

const isLiveRole = (role: DisplayMessage['role']): boolean =>
  role === '_streaming' || role === 'activity'

function failedTask(task: TaskRecord, failure: TurnFailure, isLookedFor: boolean): TaskRecord {
  const { message, details } = failure
  const needsProvider = isProviderSetupError(message, details)
  const marks = isLost(failure) ? { _dropped: true } : {}
  const kept = task.messages.flatMap((row) => {
    // A turn that is lost again, before anything new came of it, is told of once.
    if (row._reconnecting) return []
    if (row.role !== '_streaming') return isPlaceholder(row) ? [] : [row]
    return keptAnswer(row, textOrNull(details['assistant_message_id']), marks)
  })
  const last: DisplayMessage = needsProvider
    ? { role: 'provider_required' }
    : { ...errorRow(failure, isLookedFor), ...marks, ...(isLookedFor && { _reconnecting: true }) }
  return {
    ...task,
    status: needsProvider ? 'idle' : 'error',
    messages: [...settleActivityRows(kept), last],
  }
}

/** What the agent had written and done stays to be read. */
function keptAnswer(
  live: DisplayMessage,
  answerId: string | null,
  marks: Partial<DisplayMessage>,
): Messages {
  const id = live.id ?? answerId
  const row = settleRoundText({ ...live, role: 'assistant', streamStatus: 'error' })
  if (!row.content && !row.steps?.length) return []
  return [{ ...row, ...(id ? { id } : marks) }]
}

function errorRow(failure: TurnFailure, isLookedFor: boolean): DisplayMessage {
  const { message, details } = failure
  const told = lastFailureFromEvents([{ ...details, type: 'response.failed' }])
  const { message: _, ...fields } = told ?? { message }
  const row = { role: 'error', content: agentErrorText(message, details), ...fields } as const
  if (!isLost(failure) || !BROKEN_LINE.includes(details.code)) return row
  const t = sharedTranslator('chat')
  return isLookedFor
    ? { ...row, content: t('chatView.errors.briselUnavailableTitle') }
    : { ...row, content: t('chatView.errors.workerUnresponsiveBody'), code: 'brisel_unavailable' }
}

/**
 * Once nobody looks for a lost turn any more, the person decides how to go on. The codes are those of
 * the notices that offer it.
 */
export function withoutReconnecting(task: TaskRecord): TaskRecord {
  if (!task.messages.some(({ _reconnecting }) => _reconnecting)) return task
  const hasArrived = task.messages.findLast(isPrompt)?.id !== undefined
  const messages = task.messages.map(({ _reconnecting, ...row }) =>
    _reconnecting && row.code !== 'stalled'
      ? { ...row, code: hasArrived ? 'turn_lost' : 'worker_unresponsive' }
      : row,
  )
  return { ...task, messages }
}
