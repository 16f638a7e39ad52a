/** The phone's notifications, as the App uses them. Only the phone app's page loads it. */
import { endAll } from '../../../lib/end-all'
import { BUILD_APP_VERSION } from '../../../../shared/build-channel.gen'
import { diagnostic } from '../../../../shared/diagnostics'
import { openAddress } from '../../../lib/open-address'
import { host, type PushPlugin, type PushSupportPlugin } from '../../../platform/host'
import { registerPushDevice, unregisterPushDevice } from '../../api/hub'
import { readUserClaims } from '../../lib/account/user'
import { goToPath } from '../address'
import { awaitedShare } from '../artifacts/shared-preview'
import { navigateTo } from '../navigation'
import { isOptimisticConversationId } from '../store/held-ids'
import { outgoing } from '../store/queue'
import { createMobilePush } from './controller'

const SCOPE = 'renderer.brisel.push'

function getPushPlugin(): PushPlugin | null {
  const plugin = host.mobileShell?.PushNotifications
  // The methods are checked and not just the object, because the controller calls them without
  // asking again. Null makes start do nothing, and a sign-in registers nothing.
  return typeof plugin?.register === 'function' && typeof plugin.addListener === 'function'
    ? plugin
    : null
}

function getVerdilePushPlugin(): PushSupportPlugin | null {
  const plugin = host.mobileShell?.VerdilePush
  return typeof plugin?.isSupported === 'function' ? plugin : null
}

/**
 * One controller for the whole page, since the listeners, the current user and the sent tokens
 * must not exist twice.
 */
export const mobilePush = createMobilePush({
  log: (message, detail) =>
    diagnostic(SCOPE, 'INFO', message.toLowerCase().replaceAll(' ', '_'), detail),
  getPlugin: getPushPlugin,
  getSupportPlugin: getVerdilePushPlugin,
  platform: /android/i.test(navigator.userAgent) ? 'android' : 'ios',
  appVersion: BUILD_APP_VERSION,
  api: { register: registerPushDevice, unregister: unregisterPushDevice },
  storage: localStorage,
  sessionStorage,
  openExternal: (url) => openAddress(url),
})

const setMobilePushNavigator = (navigate: (path: string) => void): (() => void) =>
  mobilePush.setNavigator(navigate)

/** What a phone may still hear ends before the session does. */
export const unregisterMobilePushOnSignOut = (): Promise<void> => mobilePush.unregisterOnSignOut()

/** Whoever gives the agent something to do may want to hear when it is done. */
function offerMobileTaskNotifications(): void {
  // An entry in the queue whose task still has an optimistic id stands for a task that is just
  // being created. Messages to existing tasks do not lead to an offer.
  const hasBegun = outgoing.get().some(({ taskId }) => isOptimisticConversationId(taskId))
  if (hasBegun) mobilePush.offerForTask()
}

const SHARED_ARTIFACT = '/artifacts#shared='

function followTap(path: string): void {
  // Other paths go straight to the address. Only a shared artifact needs its reference taken apart
  // first.
  if (!path.startsWith(SHARED_ARTIFACT)) return goToPath(path)
  navigateTo('artifacts')
  // The part after # is read like a query, which also decodes it: "#shared=&ref=p%2Fa" gives
  // "p/a", so project_id is "p" and artifact_id is "a". Without a ref the split gives one empty
  // string, so project_id is "" and artifact_id is undefined.
  const ref = new URLSearchParams(path.slice(path.indexOf('#') + 1)).get('ref') ?? ''
  const [project_id, artifact_id] = ref.split('/')
  awaitedShare.set({ project_id, artifact_id })
}

/** Begins when the App mounts. Gives back how to end it. */
export function followPhone(): () => void {
  const greet = async () => {
    const token = await host.getAccessToken().catch(() => null)
    // Without a token or a user in it the id is empty, and signedIn then changes nothing. Signing
    // out is not done here but through unregisterMobilePushOnSignOut.
    await mobilePush.signedIn(readUserClaims(token)?.sub ?? '')
  }
  // Comes first for two reasons: the listeners must be there before a registration gives a token,
  // and the stored tap must be read before the navigator below is set, which is the moment it is
  // handed over.
  mobilePush.start()
  void greet()
  return endAll([
    setMobilePushNavigator(followTap),
    host.onVerdileAuthChanged(() => void greet()),
    outgoing.subscribe(offerMobileTaskNotifications),
  ])
}
