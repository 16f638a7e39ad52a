/** Loads the App's lists, and keeps them fresh for as long as the App is there. */
import { fetchSessions } from '../../api/conversations'
import { trackAppInstalled } from '../../lib/analytics'
import { isServerOnline, refreshHealth } from '../store/server'
import { changeTask, receiveServerTasks, tasks, tasksStatus } from '../store/tasks'
import { watchAccount } from './account'
import { reloadArtifacts } from './artifacts'
import { watchBranding } from './branding'
import { reloadConnections, watchSignIns } from './connections'
import { watchInFlight } from './in-flight'
import { watchPageChrome } from './page-chrome'
import { reloadPins } from './pins'
import { reloadProjects } from './projects'
import { reloadSettings, watchSettings } from './settings'

/** Until a list with tasks has come, the newest messages of the first tasks come along. */
let needsFirstPages = true

async function refreshTasks(): Promise<void> {
  // Only a failed list goes back to 'loading'. One that is ready stays so while it is refreshed.
  if (tasksStatus.get() === 'failed') tasksStatus.set('loading')
  const answer = await fetchSessions(needsFirstPages ? { onItems: receiveFirstPage } : {})
  // Anything but an array means that there is no list to take. Tasks held already remain usable as
  // 'ready'; only with none at all does the status become 'failed'.
  if (!Array.isArray(answer)) {
    tasksStatus.set(tasks.get().length > 0 ? 'ready' : 'failed')
    return
  }
  // An empty list leaves the flag set, so the next refresh asks for first pages again.
  if (answer.length > 0) needsFirstPages = false
  receiveServerTasks(answer)
  tasksStatus.set('ready')
}

type PageReport = NonNullable<NonNullable<Parameters<typeof fetchSessions>[0]>['onItems']>

/**
 * Fills only a task that has no messages yet. A page that comes late must not replace messages
 * that got there in the meantime.
 */
const receiveFirstPage: PageReport = (id, messages, paging) =>
  changeTask(id, (task) =>
    task.messages.length === 0 ? { ...task, ...paging, messages, messagesStatus: 'loaded' } : task,
  )

/**
 * Unlike refreshTasks, this leaves tasksStatus alone and asks for no message pages.
 */
export const reloadTasks = async (): Promise<void> => receiveServerTasks(await fetchSessions())

let refreshing: Promise<void> | null = null

/** Reads everything again. Who asks while that goes on gets the same answer. */
export function refreshData(): Promise<void> {
  refreshing ??= Promise.all([
    refreshHealth(),
    refreshTasks(),
    reloadProjects(),
    reloadArtifacts(),
    reloadPins(),
    reloadConnections(),
    reloadSettings(),
  ]).then(() => {
    refreshing = null
    // Read here because refreshHealth has finished by now, along with the lists.
    if (isServerOnline.get()) void trackAppInstalled()
  })
  return refreshing
}

/** Begins when the App mounts. Gives back how to end it. */
export function startData(): () => void {
  let wasOnline = isServerOnline.get()
  const endWatch = isServerOnline.subscribe(() => {
    const isOnline = isServerOnline.get()
    // Only the step from offline to online loads everything again: false to true refreshes, true
    // to true does nothing. For that, wasOnline has to be updated after the comparison.
    if (isOnline && !wasOnline) void refreshData()
    wasOnline = isOnline
  })
  const onProjectsChanged = () => void Promise.all([reloadProjects(), reloadTasks()])
  const onConnectionsChanged = () => void reloadConnections()
  window.addEventListener('vekko:projects-changed', onProjectsChanged)
  window.addEventListener('vekko:connections-changed', onConnectionsChanged)
  const endPolling = watchInFlight()
  const endSignIns = watchSignIns()
  const endSettings = watchSettings()
  const endChrome = watchPageChrome()
  const endBranding = watchBranding()
  const endAccount = watchAccount()
  // The first load begins once the watchers are in place, so they hear of changes that it brings.
  void refreshData()
  // Ends the watchers and listeners, but does not call off a refresh that is under way.
  return () => {
    endWatch()
    endPolling()
    endSignIns()
    endSettings()
    endChrome()
    endBranding()
    endAccount()
    window.removeEventListener('vekko:projects-changed', onProjectsChanged)
    window.removeEventListener('vekko:connections-changed', onConnectionsChanged)
  }
}
