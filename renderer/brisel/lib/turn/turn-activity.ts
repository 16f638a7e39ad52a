/**
 * Folds the events of a turn, one at a time and in their order, into its state. The same reducer
 * draws a turn while it runs and rebuilds it from its stored events, so both show the same.
 */
import { asRecord, isRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { applyAddonEvent } from './addons/steps'
import { parseFigureSources } from './figure-sources'
import { change, withSteps } from './reducer/activity'
import {
  CLEARED_FIRST_TAKE,
  EMPTY_MAP,
  growMap,
  growMapInFront,
  isOpening,
  looksLikeAnswer,
  noteStepFromBody,
  promoteBodyToAnswer,
  withoutRunningNote,
} from './reducer/body'
import {
  addArtifact,
  addConnector,
  addSkill,
  answerQuestion,
  askUser,
  openBrowser,
} from './reducer/made'
import { settleRunningWork } from './reducer/steps'
import { applyWork } from './reducer/work'
import type { DisplayMessage, TurnActivity, TurnStreamEvent } from './types'

export { createTurnActivity } from './reducer/activity'
export { promoteBodyToAnswer, visibleFirstTake } from './reducer/body'
export { stepTitle, thoughtSummary } from './reducer/labels'
export { resolveArtifactPath } from './reducer/results'

export const answerOf = ({ bodyIsAnswer, bodyText }: TurnActivity): string =>
  bodyIsAnswer ? bodyText : ''

/** What the agent wrote that is not known to be the answer. */
export const preAnswerTextOf = ({ bodyIsAnswer, bodyText }: TurnActivity): string =>
  bodyIsAnswer ? '' : bodyText

export const turnEndTime = (endedAt: number | null, nowMs: number): number =>
  Math.max(endedAt ?? 0, nowMs)

/** Keeps what the agent wrote last when its turn broke off before there was an answer. */
export function settleRoundText({ _roundText: text, ...row }: DisplayMessage): DisplayMessage {
  if (row.content || !text || text.trim() === '') return row
  return { ...row, content: text, ...(row.steps && { steps: withoutRunningNote(row.steps) }) }
}

/**
 * The state after one more event. The very same record when the event changes nothing.
 * @param now asked for events that do not say when they happened
 */
export function applyTurnEvent(
  activity: TurnActivity,
  event: TurnStreamEvent,
  now: () => number = Date.now,
): TurnActivity {
  if (!isRecord(event) || event.type === 'response.artifact_check') return activity
  const told = event.at_ms
  const at = typeof told === 'number' && Number.isFinite(told) ? told : now()
  return applyEvent(endModelWait(activity, event), event, at)
}

/** Whatever comes, the model has answered; only a message that a person adds says nothing of it. */
function endModelWait(activity: TurnActivity, event: TurnStreamEvent): TurnActivity {
  if (activity.currentThought?.kind !== 'model_wait') return activity
  const isWaiting =
    event.type === 'response.in_progress' &&
    event.thought_role === 'thought.progress' &&
    event.phase === 'model_wait'
  return isWaiting || event.type === 'response.addon'
    ? activity
    : change(activity, { currentThought: null })
}

function applyEvent(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  switch (event.type ?? '') {
    case 'response.output_text.delta':
      return write(activity, event.delta, at)
    case 'response.in_progress':
      return applyWork(activity, event, at)
    case 'response.created':
      return begin(activity, event, at)
    case 'response.completed':
      return complete(activity, event, at)
    case 'response.cancelled':
      return change(end(activity, at), { status: 'done', incompleteReason: 'user_stopped' })
    case 'response.failed':
      return fail(activity, event, at)
    case 'response.first_take.delta':
    case 'response.first_take.done':
    case 'response.first_take.cleared':
      return takeFirst(activity, event)
    case 'response.answer_reset':
      return change(activity, {
        bodyText: '',
        bodyIsAnswer: true,
        bodyTextMap: EMPTY_MAP,
        currentThought: null,
        steps: withoutRunningNote(activity.steps),
      })
    case 'response.answer_restore':
      return restoreAnswer(activity, textOf(event.text))
    case 'response.browser_session_opened':
      return openBrowser(activity, event, at)
    case 'response.artifact_created':
      return addArtifact(activity, event, at)
    case 'response.skill_created':
      return addSkill(activity, event, at)
    case 'response.connector_drafted':
      return addConnector(activity, event, at)
    case 'response.ask_user':
      return askUser(activity, event, at)
    case 'response.ask_user_answered':
      return answerQuestion(activity, event, at)
    case 'response.addon':
      return withSteps(activity, applyAddonEvent(activity.steps, event, at))
    case 'response.figure_sources': {
      const figureSources = parseFigureSources(event)
      return figureSources ? change(activity, { figureSources }) : activity
    }
    default:
      return activity
  }
}

function begin(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const response = asRecord(event.response)
  return change(activity, {
    responseId: textOf(response.id) || activity.responseId,
    conversationId: textOf(event.conversation_id) || activity.conversationId,
    harness: textOf(event.harness) || activity.harness,
    userMessageId: textOf(event.user_message_id) || activity.userMessageId,
    startedAt: activity.startedAt ?? at,
    status: 'thinking',
  })
}

function write(activity: TurnActivity, delta: unknown, at: number): TurnActivity {
  if (typeof delta !== 'string' || delta === '') return activity
  const { bodyIsAnswer, harness, steps } = activity
  const bodyText = activity.bodyText + delta
  const isNews = !bodyIsAnswer && bodyText.trim() !== ''
  const isAnswer =
    isNews && (harness === 'brisel-direct' || looksLikeAnswer(bodyText, isOpening(steps)))
  const written = change(activity, {
    status: 'streaming',
    bodyText,
    bodyTextMap: growMap(activity.bodyTextMap, delta.length),
    currentThought: null,
    steps: isNews && !isAnswer ? noteStepFromBody(activity, bodyText, at) : steps,
  })
  return isAnswer ? promoteBodyToAnswer(written) : written
}

function restoreAnswer(activity: TurnActivity, text: string): TurnActivity {
  if (text === '') return activity
  const restored = change(activity, {
    bodyText: text + activity.bodyText,
    bodyIsAnswer: false,
    bodyTextMap: growMapInFront(activity.bodyTextMap, text.length),
  })
  return promoteBodyToAnswer(restored)
}

function takeFirst(activity: TurnActivity, event: TurnStreamEvent): TurnActivity {
  const take = activity.firstTake
  if (take?.cleared) return activity
  if (event.type !== 'response.first_take.delta') {
    if (!take) return activity
    const ended = event.type === 'response.first_take.cleared' ? { ended: true } : {}
    return change(activity, { firstTake: { ...take, done: true, ...ended } })
  }
  const delta = textOf(event.delta)
  const isOver = activity.status === 'done' || activity.status === 'error'
  if (delta === '' || take?.ended || isOver) return activity
  return change(activity, {
    firstTake: { ...take, text: (take?.text ?? '') + delta, done: take?.done ?? false },
  })
}

// --- How a turn ends ------------------------------------------------------------------------

/** What every end has in common: what was written last is the answer, and nothing runs on. */
function end(activity: TurnActivity, at: number): TurnActivity {
  const promoted = promoteBodyToAnswer(activity)
  return change(promoted, {
    steps: settleRunningWork(promoted.steps, at),
    endedAt: at,
    currentThought: null,
    firstTake: CLEARED_FIRST_TAKE,
  })
}

function complete(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  const response = asRecord(event.response)
  const details = asRecord(response.incomplete_details)
  return change(end(activity, at), {
    status: 'done',
    assistantMessageId: textOf(event.assistant_message_id) || activity.assistantMessageId,
    incompleteReason: response.status === 'incomplete' ? textOf(details.reason) || null : null,
    answerText: outputTextOf(response.output) ?? activity.answerText,
  })
}

/** The text of the first content of the first output. */
function outputTextOf(output: unknown): string | null {
  const first: unknown = Array.isArray(output) ? output[0] : null
  const content: unknown = isRecord(first) && Array.isArray(first.content) ? first.content[0] : null
  return isRecord(content) && typeof content.text === 'string' ? content.text : null
}

function fail(activity: TurnActivity, event: TurnStreamEvent, at: number): TurnActivity {
  return change(end(activity, at), {
    status: 'error',
    error:
      textOf(event.error) ||
      textOf(event.message) ||
      sharedTranslator('projects')('messages.responseStream.responseFailed'),
    errorCode: textOf(event.code) || null,
    assistantMessageId: textOf(event.assistant_message_id) || activity.assistantMessageId,
  })
}
