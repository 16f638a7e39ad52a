/** The rows of a running turn, and what remains of them at its end. */
import {
  visibleFirstTake,
  answerOf,
  preAnswerTextOf,
  turnEndTime,
} from '../../lib/turn/turn-activity'
import { isProviderSetupAnswer } from '../../lib/turn/agent-errors'
import { isPlaceholder, settleActivityRows, settleTurn } from '../../lib/turn/history'
import { answerFigureSources } from '../../lib/turn/turn-replay'
import type { DisplayMessage, TurnActivity } from '../../lib/turn/types'

type Messages = readonly DisplayMessage[]

const liveRow = (activity: TurnActivity): DisplayMessage => ({
  role: '_streaming',
  content: answerOf(activity),
  _roundText: preAnswerTextOf(activity),
  steps: activity.steps,
  currentThought: activity.currentThought,
  firstTake: visibleFirstTake(activity.firstTake),
  startedAt: activity.startedAt,
  streamStatus: activity.status,
  harness: activity.harness,
})

/** Without what the window had kept of the last turn when it lost sight of it. */
export function withoutLostTurn(messages: Messages): Messages {
  const lastPrompt = messages.findLastIndex(({ role }) => role === 'user')
  return messages.filter((message, index) => index < lastPrompt || !message._dropped)
}

/** The messages with the turn as it stands. */
export const withLiveRow = (messages: Messages, activity: TurnActivity): Messages => [
  ...withoutLostTurn(messages.filter((message) => !isPlaceholder(message))),
  liveRow(activity),
]

/** The messages after the end of a turn: its answer stands where it streamed. */
export function withFinishedTurn(messages: Messages, activity: TurnActivity): Messages {
  const answer = finishedRow(activity)
  const rest = messages.filter(
    (message) => !isPlaceholder(message) && !(answer?.id && message.id === answer.id),
  )
  return [...settleActivityRows(rest), ...(answer ? [answer] : [])]
}

function finishedRow(activity: TurnActivity): DisplayMessage | null {
  const content = answerOf(activity)
  if (isProviderSetupAnswer(content)) return { role: 'provider_required' }
  const { steps, startedAt, endedAt, harness, incompleteReason, assistantMessageId } = activity
  if (content === '' && steps.length === 0) return null
  const figureSources = answerFigureSources(activity)
  return settleTurn({
    role: 'assistant',
    content,
    steps,
    startedAt,
    endedAt: turnEndTime(endedAt, Date.now()),
    harness,
    ...(figureSources && { figureSources }),
    ...(assistantMessageId && { id: assistantMessageId }),
    ...(incompleteReason && { incompleteReason }),
  })
}
