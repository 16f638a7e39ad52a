import { flushSync } from 'react-dom'
import { isRecord } from '../../../../shared/json'
import { isTemporaryId } from '../../../lib/temporary-id'
import type { StreamController, TurnCallbacks } from '../../api/turns'
import { pauseAfter } from '../../lib/steady-text'
import { createFrameScheduler } from '../../../lib/page/frame-scheduler'
import { applyTurnEvent, createTurnActivity } from '../../lib/turn/turn-activity'
import { trackTurnEvent } from '../../lib/turn/turn-analytics'
import type { TurnActivity, TurnStep, TurnStreamEvent } from '../../lib/turn/types'
import { noteArrived } from '../data/history'
import { noteCheckEvent } from '../data/page-checks'
import { noteArtifactSteps } from '../data/artifacts'
import { onStreamSteps } from './addons'
import { answerForPerson } from './questions'
import { redirectQueuedAnswer } from './redirect'
import { renameTask } from '../store/task-id'
import { changeTask } from '../store/tasks'
import { registerTurn, takeTurn, type LiveTurn, type TaskWork } from '../store/work'
import type { TurnFailure } from './failed-turn'
import { withLiveRow } from './live-row'

const isSameButText = (one: TurnActivity, other: TurnActivity): boolean =>
  one.steps === other.steps &&
  one.currentThought === other.currentThought &&
  one.firstTake === other.firstTake &&
  one.status === other.status

/**
 * Follows a turn and shows it in its task. Events are folded as they come and drawn at most once a
 * frame. Only the turn that the task follows at that moment is heard.
 * @param sentId the message that begins it. Of any other, its events prove nothing.
 */
export function followTurn(
  work: TaskWork,
  open: (callbacks: TurnCallbacks) => StreamController,
  onEnd: (activity: TurnActivity, failure?: TurnFailure) => void,
  sentId?: string,
): void {
  let noted: readonly TurnStep[] = []
  let isMarked = false
  const draw = () => {
    // A stop may have come before the frame that was asked for.
    if (!isFollowed()) return
    const { activity } = turn
    textPause = pauseAfter(activity.bodyText.length - letters)
    letters = activity.bodyText.length
    if (activity.steps !== noted) {
      noted = activity.steps
      noteTurnSteps(work, noted)
    }
    changeTask(work.id, (task) => {
      // Once: the person may have cleared it from the list of active tasks since.
      const status = isMarked ? task.status : 'active'
      isMarked = true
      return { ...task, status, messages: withLiveRow(task.messages, activity) }
    })
  }
  // The page's own drawing is part of what a frame costs.
  const frames = createFrameScheduler(() => flushSync(draw))
  const isFollowed = () => work.turn === turn
  // An answer is drawn in steps: between them, a frame would show nothing new of it.
  let textTimer: ReturnType<typeof setTimeout> | undefined
  let textPause = 0
  let letters = 0
  const drawSoon = () => {
    textTimer ??= setTimeout(() => {
      textTimer = undefined
      frames.request()
    }, textPause)
  }

  const end = (): TurnActivity => {
    if (textTimer !== undefined) frames.request()
    clearTimeout(textTimer)
    frames.flushPending()
    takeTurn(work)
    return turn.activity
  }

  const controller = open({
    onEvent(event) {
      if (!isFollowed()) return
      const id = conversationIdOf(event)
      if (id) renameTask(work, id)
      noteCheckEvent(event)
      const activity = applyTurnEvent(turn.activity, event)
      if (activity === turn.activity) return
      const { userMessageId: stored } = activity
      if (sentId && stored && !turn.activity.userMessageId) {
        noteArrived(work.id, [{ role: 'user', id: stored, local_key: sentId }])
      }
      trackTurnEvent(turn.activity, activity, event)
      const isText = isSameButText(turn.activity, activity)
      turn.activity = activity
      if (isText) drawSoon()
      else frames.request()
    },
    onDone(id) {
      if (!isFollowed()) return
      if (id && isTemporaryId(work.id)) renameTask(work, id)
      onEnd(end())
    },
    onError(message, details) {
      if (isFollowed()) onEnd(end(), { message, details })
    },
  })
  const turn: LiveTurn = {
    controller,
    activity: createTurnActivity(),
    closedQuestions: new Set(),
  }
  registerTurn(work, turn)
}

function conversationIdOf(event: TurnStreamEvent): string | null {
  const { conversation_id: own, response } = event
  const id = own ?? (isRecord(response) ? response['conversation_id'] : null)
  return typeof id === 'string' && id !== '' ? id : null
}

function noteTurnSteps(work: TaskWork, steps: readonly TurnStep[]): void {
  noteArtifactSteps(steps)
  answerForPerson(work.id, steps)
  onStreamSteps(work.id, steps)
  redirectQueuedAnswer(work, steps)
}
