/**
 * Somebody has the hosted page open on several screens. What they do on one shows on the others a moment
 * later.
 */
import { endAll } from '../../../lib/end-all'
import { sharedTranslator } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { fetchChangeMarks, type ChangeMarks } from '../../api/changes'
import { fetchConversationStatus, fetchSessions } from '../../api/conversations'
import type { TaskRecord } from '../../lib/turn/types'
import { readPageMemoriesAgain } from '../artifacts/page-memory'
import { reloadArtifacts } from '../data/artifacts'
import { refreshSettledConversation } from '../data/history'
import { reloadPins } from '../data/pins'
import { reloadProjects } from '../data/projects'
import { reloadSchedules } from '../data/schedules'
import { reloadSettings } from '../data/settings'
import { isOptimisticConversationId } from '../store/held-ids'
import { queueOf } from '../store/queue'
import { isServerOnline } from '../store/server'
import { receiveServerTasks } from '../store/server-tasks'
import { taskInView } from '../store/shown-conversation'
import { findTask, tasks } from '../store/tasks'
import { notify } from '../store/toasts'
import { isBusy, isRunning, workOf } from '../store/work'
import { forgetTask } from '../settle/delete-task'
import { pollInFlight } from '../settle/in-flight'
import { moveToNewTask } from '../settle/left-behind'
import { returnToComposer } from '../settle/redirect'

const LOOK_EVERY_MS = 1500

/** One that answers false could not read it. */
const READ_AGAIN: readonly (readonly [string, () => Promise<boolean>])[] = [
  ['tasks', readTasks],
  ['messages', readShownTask],
  ['pins', reloadPins],
  ['projects', reloadProjects],
  ['artifacts', reloadArtifacts],
  ['entries', readPageMemoriesAgain],
  ['schedules', reloadSchedules],
  ['settings', reloadSettings],
]

/** Gives back how to end it. */
export function followOtherScreens(): () => void {
  let known: ChangeMarks | null = null
  let shown: string | undefined
  let isLooking = false
  const readAgain = async ([name, read]: (typeof READ_AGAIN)[number]) => {
    const isRead = await read().catch(() => false)
    // What couldn't be read is news once more with the next look.
    if (!isRead) known = new Map([...(known ?? [])].filter(([one]) => one !== name))
  }
  const look = async () => {
    if (isLooking || !isWindowVisible() || !isServerOnline.get()) return
    isLooking = true
    const task = taskInView()?.id
    const marks = await fetchChangeMarks(task)
    if (marks === 'unsupported') return end()
    if (marks) {
      // Whoever opens a task has just read its messages.
      const isNews = (name: string) => name !== 'messages' || task === shown
      const changed = READ_AGAIN.filter(
        ([name]) => known?.get(name) !== marks.get(name) && isNews(name),
      )
      // After a sleep, an answer may never come: the next look doesn't wait for it.
      if (known) void Promise.allSettled(changed.map(readAgain))
      known = marks
      shown = task
    }
    isLooking = false
  }
  const timer = setInterval(() => void look(), LOOK_EVERY_MS)
  void look()
  const end = endAll([
    () => clearInterval(timer),
    onEvent(window, 'focus', () => void look()),
    onWindowVisibilityChange(() => void look()),
  ])
  return end
}

async function readTasks(): Promise<boolean> {
  const answer = await fetchSessions()
  receiveServerTasks(answer)
  await pollInFlight()
  if (!Array.isArray(answer)) return false
  const listed = new Set(answer.map(({ id }: TaskRecord) => id))
  const all = tasks.get()
  // What the list is too short for stands behind it.
  const first = all.findIndex(({ id }) => listed.has(id))
  for (const task of first === -1 ? all : all.slice(0, first)) {
    const isKnown = isOptimisticConversationId(task.id) || isBusy(workOf(task.id))
    if (!isKnown && (await fetchConversationStatus(task.id)) === 'not_found') letGo(task)
  }
  return true
}

/** A turn that was followed here has told all of it already. */
async function readShownTask(): Promise<boolean> {
  const id = taskInView()?.id
  return !id || isRunning(id) || isBusy(workOf(id)) || refreshSettledConversation(id)
}

/** It was deleted elsewhere. What the person was writing in it goes on as a new task. */
function letGo({ id, title }: TaskRecord): void {
  if (!findTask(id)) return
  if (taskInView()?.id === id) {
    returnToComposer(id, queueOf(id))
    moveToNewTask(id)
    const told = sharedTranslator('app')('deleteTask.elsewhere')
    notify({ type: 'info', title: told, description: title })
  }
  forgetTask(id)
}
