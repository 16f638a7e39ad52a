/** Runs of schedules: starting one now, following it, opening and stopping it. */
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { pause } from '../../../lib/pause'
import { fetchScheduleRuns, runScheduleNow } from '../../api/schedules'
import { cancelResponse, fetchInFlightStatus } from '../../api/turns'
import { readScheduleRun } from '../../lib/schedules/schedule'
import { reloadArtifacts } from '../data/artifacts'
import { refreshData, reloadTasks } from '../data/refresh'
import { reloadSchedules } from '../data/schedules'
import { selectTask } from '../navigation'
import { pollInFlight } from '../settle/in-flight'
import { checkConversation } from '../settle/open-conversation'
import { reattachInFlightTurn } from '../settle/turn-ends'
import { forgetRunStart, noteRunStart } from '../store/run-starts'
import { selection } from '../store/selection'
import { notify } from '../store/toasts'
import { addId, inFlightIds } from '../store/work'

interface RunOptions {
  /** The first run of a schedule that was just made. */
  readonly trial?: boolean
}

/** Runs a schedule whatever its times say, and leads to the task in which it works. */
export async function runScheduleNowAndFollow(id: string, options: RunOptions = {}): Promise<void> {
  const answer = await runScheduleNow(id, options)
  const taskId = textOf(answer['conversation_id'])
  if (taskId) {
    noteRunStart(taskId)
    addId(inFlightIds, taskId)
    selectTask(taskId)
    void followStartedRun(taskId)
  }
  await Promise.all([reloadSchedules(), refreshData()])
}

const LOOKS_AFTER_MS = [500, 1000, 1500, 2000, 3000, 3000, 4000, 5000, 5000, 5000]

/** A run that was asked for may begin a little later. */
async function followStartedRun(taskId: string): Promise<void> {
  for (const delay of LOOKS_AFTER_MS) {
    await pause(delay)
    if (!inFlightIds.get().has(taskId)) return
    const status = await fetchInFlightStatus(taskId)
    if (!status.in_flight && !status.has_buffer) continue
    forgetRunStart(taskId)
    if (!status.in_flight) return pollInFlight()
    const { route, activeTaskId } = selection.get()
    const isOpen = route === 'task' && activeTaskId === taskId
    if (!isOpen || (await reattachInFlightTurn(taskId).catch(() => false))) return
  }
}

/** Opens a task that came about elsewhere. The lists may know neither it nor what was made in it. */
export async function openRunTask(taskId: string): Promise<void> {
  await Promise.all([reloadTasks(), reloadArtifacts()])
  const found = await checkConversation(taskId).catch(() => 'unavailable')
  if (found !== 'not_found') return selectTask(taskId)
  notify({ type: 'info', title: sharedTranslator('app')('deleteTask.gone') })
}

const LOOKED_THROUGH = 5

/** @throws an error whose message says what to do */
export async function stopScheduleRun(id: string): Promise<void> {
  const t = sharedTranslator('projects')
  const latest = await fetchScheduleRuns(id, { limit: LOOKED_THROUGH, strict: true }).catch(() => {
    throw new Error(t('messages.stopScheduleRun.unreachable'))
  })
  const running = latest.runs.map(readScheduleRun).filter(({ status }) => status === 'running')
  const taskId = running.find(({ conversationId }) => conversationId)?.conversationId
  if (taskId) {
    const { status } = await cancelResponse(taskId)
    if (status === 'error') throw new Error(t('messages.stopScheduleRun.failed'))
  }
  await reloadSchedules()
  if (running.length > 0 && !taskId) throw new Error(t('messages.stopScheduleRun.starting'))
}
