/** Rebuilds finished turns from their stored events, so that a reload shows what was seen live. */
import { flagOrNull, textOrNull } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { planRequirementOf } from '../../../lib/hosted/plan-tiers'
import { mergeSavedAddons } from './addons/saved'
import { agentErrorText, isProviderSetupError } from './agent-errors'
import { answerFromRanges } from './figure-sources'
import { quickEditMessage } from './quick-edits'
import { answerOf, applyTurnEvent, createTurnActivity } from './turn-activity'
import type {
  DisplayMessage,
  FailureFields,
  FigureSourceTable,
  TurnActivity,
  TurnStatus,
  TurnStep,
  TurnStreamEvent,
} from './types'

export interface TurnReplay {
  readonly steps: readonly TurnStep[]
  readonly startedAt: number | null
  readonly endedAt: number | null
  readonly figureSources: FigureSourceTable | null
  readonly status: TurnStatus
  readonly responseId: string | null
  readonly incompleteReason: string | null
  readonly answer: string
  readonly answerFigureSources: FigureSourceTable | null
}

/** The turn's figures, where they stand in its answer. */
export const answerFigureSources = (activity: TurnActivity): FigureSourceTable | null =>
  answerFromRanges(
    activity.figureSources,
    activity.answerText,
    answerOf(activity),
    activity.bodyTextMap,
  )

export function replayTurnEvents(
  events: readonly TurnStreamEvent[] | null | undefined,
  fallbackStart: number | null = null,
): TurnReplay | null {
  if (!Array.isArray(events) || events.length === 0) return null
  const activity = events.reduce(replayEvent, createTurnActivity())
  const { steps, startedAt, endedAt, figureSources, status, responseId, incompleteReason } =
    activity
  return {
    steps,
    startedAt: startedAt ?? fallbackStart,
    endedAt,
    figureSources,
    status,
    responseId,
    incompleteReason,
    answer: answerOf(activity),
    answerFigureSources: answerFigureSources(activity),
  }
}

/** One broken event must not cost a person the rest of their history. */
function replayEvent(activity: TurnActivity, event: TurnStreamEvent): TurnActivity {
  try {
    return applyTurnEvent(activity, event)
  } catch {
    return activity
  }
}

// --- Failures -------------------------------------------------------------------------------

export interface LastFailure extends Required<FailureFields> {
  readonly message: string
}

export function lastFailureFromEvents(events: unknown): LastFailure | null {
  const failure: TurnStreamEvent | undefined = Array.isArray(events)
    ? events.findLast((event: TurnStreamEvent | null) => event?.type === 'response.failed')
    : undefined
  if (!failure) return null
  return {
    code: textOrNull(failure.code),
    message: textOrNull(failure.error) ?? textOrNull(failure.message) ?? '',
    reconnectable: flagOrNull(failure.reconnectable),
    providerLabel: textOrNull(failure.provider_label),
    failedModel: textOrNull(failure.model),
    retryAfter: typeof failure.retry_after === 'number' ? failure.retry_after : null,
    retryAt: textOrNull(failure.retry_at),
    resetAt: textOrNull(failure.reset_at),
    ...planRequirementOf(failure),
    budgetScope: textOrNull(failure.budget_scope),
    budgetPeriod: textOrNull(failure.budget_period),
    budgetModel: textOrNull(failure.budget_model),
    requestId: textOrNull(failure.request_id),
  }
}

function failureRow(events: readonly TurnStreamEvent[]): DisplayMessage {
  const { message, ...fields } = lastFailureFromEvents(events) ?? { message: '', code: null }
  if (isProviderSetupError(message, fields)) return { role: 'provider_required' }
  const told =
    message || sharedTranslator('projects')('messages.conversationHistory.unexpectedError')
  return { role: 'error', content: agentErrorText(told), ...fields }
}

// --- Histories ------------------------------------------------------------------------------

/** The history with each stored turn as its steps, and a row for each failure. */
export function replayHistoryTurns(messages: readonly DisplayMessage[]): readonly DisplayMessage[] {
  return Array.isArray(messages) ? mergeSavedAddons(messages.flatMap(replayMessage)) : messages
}

function replayMessage(message: DisplayMessage): readonly DisplayMessage[] {
  const { events, ...kept } = message
  if (message.role !== 'assistant' || !Array.isArray(events) || events.length === 0) {
    return [message]
  }
  const edits = quickEditMessage(message)
  if (edits) return [edits]
  const replay = replayTurnEvents(events, message.startedAt ?? null)
  if (!replay) return [kept]
  const replayed = withReplay(kept, replay)
  return replay.status === 'error' ? [replayed, failureRow(events)] : [replayed]
}

function withReplay(message: DisplayMessage, replay: TurnReplay): DisplayMessage {
  const isOver = replay.status === 'done' || replay.status === 'error'
  return {
    ...message,
    ...(replay.responseId && { _responseId: replay.responseId }),
    ...(isOver && { _turnComplete: true }),
    ...(replay.incompleteReason && { incompleteReason: replay.incompleteReason }),
    ...(replay.steps.length > 0 && {
      steps: replay.steps,
      startedAt: message.startedAt ?? replay.startedAt,
      endedAt: message.endedAt ?? replay.endedAt,
    }),
    ...(isOver && typeof message.content === 'string' && replay.answer.trim() !== ''
      ? answerFields(replay)
      : replay.figureSources && { figureSources: replay.figureSources }),
  }
}

/** The figures count from the start of all that was written, and must be moved into the answer. */
const answerFields = ({
  answer,
  answerFigureSources: figureSources,
}: TurnReplay): Partial<DisplayMessage> => ({
  content: answer,
  ...(figureSources && { figureSources }),
})
