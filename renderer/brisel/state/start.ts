/** Keeps what the App shows fresh for as long as the App is there. */
import { watchCopies } from '../../lib/look/copies'
import { watchLeastType } from '../../lib/look/least-type'
import { isWindowVisible } from '../../lib/page/window-visibility'
import { host } from '../../platform/host'
import { watchSso } from './account/sso'
import { watchDrafts } from '../../lib/drafts/composer-drafts'
import { endAll } from '../../lib/end-all'
import { onEvent } from '../../lib/page/on-event'
import { watchTyping } from '../../lib/page/user-typed'
import { watchWrittenDocs } from './artifacts/written-docs'
import { watchCodeMode } from './navigation'
import { watchBrowserOffer } from './browser/offer'
import { watchTaskBrowser } from './browser/task-browser'
import { watchWarmUp } from './browser/warm-up'
import { watchSettingsPlace } from './settings-dialog'
import { watchQueue } from './send/follow-up'
import { watchUnsent } from './settle/left-behind'
import { watchComposer } from './store/composer'
import { watchFirstArtifact } from './onboarding'
import { isServerOnline, onServerBack, refreshHealth } from './store/server'
import { tasksStatus } from './store/tasks'
import { watchAccount } from './data/account'
import { watchAppUpdates } from './data/app-updates'
import { watchBlockedModels } from './account/blocked-models'
import { watchBranding } from './data/branding'
import { reloadConnections, watchPendingConnections, watchSignIns } from './data/connections'
import { watchInFlight } from './settle/in-flight'
import { watchServer } from './data/local-server'
import { watchMissingModels } from './data/missing-models'
import { watchMissingParts } from './data/missing-parts'
import { watchPageChrome } from './data/page-chrome'
import { watchPresence } from './data/presence'
import { watchPinnedProjects } from './data/pinned-projects'
import { reloadProjects } from './data/projects'
import { refreshData, reloadTasks } from './data/refresh'
import { watchPhone } from './push/phone-app'
import { watchDownloads } from './actions/downloads'
import { watchInstructions } from './actions/project-instructions'
import { watchServerNotices } from './actions/server-notices'
import { watchAutoPauses } from './schedules/auto-pauses'
import { watchNotifyChoices } from './schedules/notify-choices'
import { watchKeepAwake, watchSchedules } from './schedules/watch'
import { watchSettings } from './data/settings'
import { watchUsage } from './account/account-usage'
import { watchCalls } from './voice/start'

/** The desktop's server has no other page than its own. */
function watchOtherScreens(): () => void {
  if (!host.isWeb) return () => undefined
  const end = import('./actions/other-screens').then((part) => part.followOtherScreens())
  return () => void end.then((endNow) => endNow())
}

const SEEN_HOME_MS = 1000

/** That an app can run again is seldom news, and home doesn't wait for what tells it. */
function watchLiveApps(): () => void {
  let end: (() => void) | null = () => undefined
  const timer = setTimeout(async () => {
    const { watchLiveAppNotices } = await import('./artifacts/live-app-notices')
    if (end) end = watchLiveAppNotices()
  }, SEEN_HOME_MS)
  return () => {
    clearTimeout(timer)
    end?.()
    end = null
  }
}

/** Each begins something, and gives back how to end it. */
const watchers: readonly (() => () => void)[] = [
  watchTyping,
  watchCopies,
  watchLeastType,
  watchDrafts,
  watchComposer,
  watchUnsent,
  watchQueue,
  followServer,
  watchServer,
  () => whenTold('vekko:projects-changed', () => Promise.all([reloadProjects(), reloadTasks()])),
  () => whenTold('vekko:connections-changed', reloadConnections),
  watchInFlight,
  watchOtherScreens,
  watchSignIns,
  watchPendingConnections,
  watchSettings,
  watchMissingModels,
  watchMissingParts,
  watchPageChrome,
  watchPresence,
  watchBranding,
  watchAccount,
  watchSso,
  watchAppUpdates,
  watchUsage,
  watchBlockedModels,
  watchServerNotices,
  watchSchedules,
  watchKeepAwake,
  watchAutoPauses,
  watchNotifyChoices,
  watchCodeMode,
  watchSettingsPlace,
  watchWrittenDocs,
  watchLiveApps,
  watchFirstArtifact,
  watchPinnedProjects,
  watchInstructions,
  watchDownloads,
  watchPhone,
  watchBrowserOffer,
  watchTaskBrowser,
  watchWarmUp,
  watchCalls,
]

/** Begins when the App mounts. Gives back how to end it. */
export function startData(): () => void {
  const ends = watchers.map((watch) => watch())
  // The boot has loaded the lists, unless it led through the first run.
  if (tasksStatus.get() !== 'ready') void refreshData()
  return endAll(ends)
}

const LOOK_FOR_SERVER_MS = 3000

/** A server that is away is looked for. When it is back, it may have other things to tell. */
function followServer(): () => void {
  const timer = setInterval(() => {
    if (!isServerOnline.get() && isWindowVisible()) void refreshHealth()
  }, LOOK_FOR_SERVER_MS)
  const endWatch = onServerBack(() => void refreshData())
  return () => {
    clearInterval(timer)
    endWatch()
  }
}

/** Screens tell by an event of the window that they changed a list. */
const whenTold = (event: string, reload: () => Promise<unknown>): (() => void) =>
  onEvent(window, event, () => void reload())
