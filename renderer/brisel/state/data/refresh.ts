/** Loads the App's lists. */
import { LISTED_CONVERSATIONS, fetchSessions } from '../../api/conversations'
import { fetchPins } from '../../api/pins'
import { trackAppInstalled } from '../../lib/analytics'
import { dismissChecklistIfUnused } from '../../lib/onboarding/checklist'
import { lookAgain } from '../store/list-status'
import { isServerOnline, refreshHealth } from '../store/server'
import { receiveServerTasks } from '../store/server-tasks'
import { changeTask, tasks, tasksStatus } from '../store/tasks'
import { reloadArtifacts } from './artifacts'
import { reloadConnections } from './connections'
import { receivePins } from './pins'
import { reloadProjects } from './projects'
import { reloadSchedules } from './schedules'
import { reloadSettings } from './settings'

/** Until a list with tasks has come, the newest messages of the first tasks come along. */
let needsFirstPages = true
/** Only the first list tells whether somebody is new. */
let isFirstList = true

/** Pinned and recent tasks come at once: the pinned ones stand above, and would push the others. */
async function refreshTasks(): Promise<void> {
  lookAgain(tasksStatus)
  const pinned = fetchPins()
  const onItems: PageReport = (...page) => void pinned.then(() => receiveFirstPage(...page))
  const answer = await fetchSessions(needsFirstPages ? { onItems } : {})
  const pins = await pinned
  if (!Array.isArray(answer)) {
    tasksStatus.set(tasks.get().length > 0 ? 'ready' : 'failed')
    return
  }
  if (answer.length > 0) needsFirstPages = false
  if (isFirstList && answer.length > 0) dismissChecklistIfUnused()
  isFirstList = false
  receiveServerTasks(answer)
  receivePins(pins)
  tasksStatus.set('ready')
}

type PageReport = NonNullable<NonNullable<Parameters<typeof fetchSessions>[0]>['onItems']>

const receiveFirstPage: PageReport = (id, messages, paging) =>
  changeTask(id, (task) =>
    task.messages.length === 0 ? { ...task, ...paging, messages, messagesStatus: 'loaded' } : task,
  )

export const reloadTasks = async (): Promise<void> => receiveServerTasks(await fetchSessions())

/** For screens that show more than what is recent. The list keeps what it once knew. */
export async function loadOlderTasks(): Promise<void> {
  if (tasks.get().length < LISTED_CONVERSATIONS) return
  receiveServerTasks(await fetchSessions({ all: true }))
}

let refreshing: Promise<void> | null = null

/** Reads everything again. Who asks while that goes on gets the same answer. */
export function refreshData(): Promise<void> {
  refreshing ??= Promise.allSettled([
    refreshHealth(),
    refreshTasks(),
    reloadProjects(),
    reloadSchedules(),
    reloadArtifacts(),
    reloadConnections(),
    reloadSettings(),
  ]).then(() => {
    refreshing = null
    if (isServerOnline.get()) void trackAppInstalled()
  })
  return refreshing
}
