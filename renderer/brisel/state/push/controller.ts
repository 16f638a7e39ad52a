/**
 * Push notifications in the phone app: registers the phone for whoever is signed in, asks them once in a
 * while whether they want to hear of their tasks, and follows a tapped notification into the App.
 */
import { isRecord } from '../../../../shared/json'
import { createStore } from '../../../lib/store'
import type { PushPlugin, PushSupportPlugin } from '../../../platform/host'
import {
  actionForNotification,
  decideOnSignIn,
  isPushUnavailableStatus,
  isSoftPromptSnoozed,
  readPendingTap,
  shouldOfferSoftPrompt,
  snoozeSoftPrompt,
  writePendingTap,
  type Store,
} from '../../lib/push/rules'

interface Device {
  readonly token: string
  readonly platform: string
  readonly appVersion: string
  readonly environment: null
}

export interface MobilePushOptions {
  readonly now?: () => number
  readonly log: (message: string, detail?: unknown) => void
  readonly getPlugin: () => PushPlugin | null
  readonly getSupportPlugin: () => PushSupportPlugin | null
  readonly platform: string
  readonly appVersion: string
  readonly api: {
    readonly register: (device: Device) => Promise<unknown>
    readonly unregister: (token: string) => Promise<unknown>
  }
  readonly storage: Store
  readonly sessionStorage: Store
  readonly openExternal: (url: string) => void
}

export interface SoftPrompt {
  readonly visible: boolean
}
type Navigate = (path: string) => void

const isUnavailable = (error: unknown): boolean =>
  isRecord(error) && typeof error['status'] === 'number' && isPushUnavailableStatus(error['status'])

export function createMobilePush(options: MobilePushOptions) {
  const { now = Date.now, log, getPlugin, getSupportPlugin, platform } = options
  const { storage, sessionStorage } = options
  const prompt = softPrompt()
  const devices = deviceRegistry(options, prompt.hide)
  let isStarted = false
  // Null means nobody is signed in. Steps that wait compare this with the id they began with, to
  // notice a sign-in or sign-out that happened meanwhile.
  let user: string | null = null
  let permission: string | null = null
  let isSupported = false
  let isOfferWanted = false
  let wasOffered = false
  let navigate: Navigate | null = null
  // Where a tapped notification leads while no navigator is set. A copy lies in session storage,
  // so it outlives a reload of the page.
  let pendingPath: string | null = null

  // Turns a failing plugin call into a log line and null, so callers handle "no answer" in one
  // place and do not need their own catch.
  async function ask<Answer>(
    name: string,
    question: () => Promise<Answer>,
  ): Promise<Answer | null> {
    try {
      return await question()
    } catch (error) {
      log(`${name} failed`, error)
      return null
    }
  }

  const registerPhone = (plugin: PushPlugin) => ask('register', () => plugin.register())

  async function findSupport(plugin: PushPlugin | null): Promise<boolean> {
    // Outside Android, having the plugin is enough. On Android the support plugin must say true;
    // if it is missing, fails or answers anything else, the phone counts as unsupported.
    if (!plugin || platform !== 'android') return plugin !== null
    const answer = await getSupportPlugin()
      ?.isSupported()
      .catch(() => null)
    return answer?.supported === true
  }

  function onTap(notice: unknown): void {
    // A notice without an actionId counts as a tap; other actions are ignored.
    if (!isRecord(notice) || (notice['actionId'] ?? 'tap') !== 'tap') return
    const { notification } = notice
    const action = actionForNotification(isRecord(notification) ? notification['data'] : null)
    if (action.type === 'open-url') options.openExternal(action.url)
    if (action.type !== 'navigate') return
    // With a navigator the path is followed at once and not stored. Without one it is kept until
    // setNavigator hands it over, and a later tap replaces an earlier one.
    if (navigate) return navigate(action.path)
    pendingPath = action.path
    writePendingTap(sessionStorage, pendingPath, now())
  }

  async function listen(plugin: PushPlugin): Promise<void> {
    const onToken = (told: unknown) => {
      // The token is trimmed, and a blank one is dropped. The user is read when the token arrives,
      // not when listening began, so it is registered for whoever is signed in by then.
      const token = isRecord(told) && typeof told['value'] === 'string' && told['value'].trim()
      if (token) devices.take(token, user)
    }
    await Promise.all([
      plugin.addListener('registration', onToken),
      plugin.addListener('registrationError', (error) => log('registration error', error)),
      plugin.addListener('pushNotificationActionPerformed', onTap),
    ])
  }

  function offer(): void {
    const snoozed = isSoftPromptSnoozed(storage, now())
    const asked = { supported: isSupported, permission, offeredThisSession: wasOffered, snoozed }
    // The prompt needs a signed-in user, a server that takes registrations, and rules that agree.
    // A call that fails this check does not use up the one offer of the session, so a later call
    // can still show it.
    if (user === null || devices.isUnavailable() || !shouldOfferSoftPrompt(asked)) return
    wasOffered = true
    prompt.show()
  }

  return {
    start(): void {
      const plugin = getPlugin()
      // Without a plugin nothing is marked as started, so a later call can still succeed. A second
      // call after success would add every listener twice, hence the flag.
      if (isStarted || !plugin) return
      isStarted = true
      pendingPath = readPendingTap(sessionStorage, now())
      // Nothing worth following was found, so whatever is still stored, such as a tap that is too
      // old, is cleared.
      if (pendingPath === null) writePendingTap(sessionStorage, null, now())
      listen(plugin).catch((error: unknown) => log('could not listen for push events', error))
    },

    async signedIn(id: string): Promise<void> {
      // A sign-out may still be taking the phone off. Registering before it ends could let the
      // late removal undo the new registration.
      await devices.cleanedUp()
      if (!id || id === user) return
      user = id
      const plugin = getPlugin()
      const supported = await findSupport(plugin)
      // Another sign-in or a sign-out during the wait makes this run outdated. Going on would
      // store answers and register on behalf of a user who is no longer current.
      if (user !== id) return
      isSupported = supported
      if (!plugin || !supported) return
      const answer = await ask('checkPermissions', () => plugin.checkPermissions())
      if (user !== id) return
      permission = answer?.receive ?? null
      // A phone that may already be used registers without a question. Otherwise the offer is made
      // up for if a task had begun before the sign-in was through.
      if (decideOnSignIn(permission) === 'register') await registerPhone(plugin)
      else if (isOfferWanted) offer()
    },

    /** Notifications are of use from the first task on. */
    offerForTask(): void {
      isOfferWanted = true
      offer()
    },

    async acceptSoftPrompt(): Promise<void> {
      prompt.hide()
      const plugin = getPlugin()
      const answer = plugin && (await ask('requestPermissions', () => plugin.requestPermissions()))
      // A failed request leaves the known permission as it was. Registration follows only on
      // "granted".
      if (!plugin || !answer) return
      permission = answer.receive
      if (permission === 'granted') await registerPhone(plugin)
    },

    dismissSoftPrompt(): void {
      prompt.hide()
      snoozeSoftPrompt(storage, now())
    },

    getSoftPrompt: prompt.get,
    subscribe: prompt.subscribe,

    /** Gives back how to take it away. */
    setNavigator(next: Navigate | null): () => void {
      navigate = next
      const path = pendingPath
      // The waiting path is cleared in both places before it is followed, so it is handed over
      // once and not again after a restart.
      if (next && path !== null) {
        pendingPath = null
        writePendingTap(sessionStorage, null, now())
        next(path)
      }
      return () => {
        // A newer navigator may have taken over by now; ending the old one must not remove it.
        if (navigate === next) navigate = null
      }
    },

    unregisterOnSignOut(): Promise<void> {
      // Cleared before the clean-up starts, so a token that arrives in the meantime is kept but
      // not registered for the person who left.
      user = null
      return devices.cleanUp()
    },
  }
}

function softPrompt() {
  const { get, set, subscribe } = createStore<SoftPrompt>({ visible: false })
  const turn = (visible: boolean) => () => {
    // Who subscribes compares by identity.
    if (get().visible !== visible) set({ visible })
  }
  return { get, subscribe, show: turn(true), hide: turn(false) }
}

/** What the server knows of this phone. */
function deviceRegistry(options: MobilePushOptions, hidePrompt: () => void) {
  const { log, api, platform, appVersion } = options
  // Registrations on their way. A clean-up waits for these; send catches its own failures, so
  // waiting does not reject.
  const running = new Set<Promise<void>>()
  // Every token that a registration was tried with since the last clean-up. The phone may be given
  // a new token, and the older ones must be taken off too.
  const registered = new Set<string>()
  let token: string | null = null
  let lastPair: string | null = null
  // Once true, it stays so for the life of this registry: nothing more is registered or
  // unregistered.
  let isServerWithout = false
  let cleanUp: Promise<void> | null = null

  async function send(device: string, pair: string): Promise<void> {
    try {
      await api.register({ token: device, platform, appVersion, environment: null })
    } catch (error) {
      // Forgetting the pair lets the same token be tried again after a failure. If a newer pair
      // has been sent meanwhile, that one stays remembered.
      if (lastPair === pair) lastPair = null
      if (!isUnavailable(error)) return log('could not register this device', error)
      isServerWithout = true
      hidePrompt()
    }
  }

  function register(user: string | null): void {
    // User and token together, such as "mira\ndevice-1". The same pair is sent once, while another
    // user on the same phone makes a new pair and is sent again.
    const pair = `${user}\n${token}`
    if (user === null || token === null || isServerWithout || pair === lastPair) return
    lastPair = pair
    registered.add(token)
    const sending = send(token, pair).finally(() => running.delete(sending))
    running.add(sending)
  }

  async function unregister(tokens: readonly string[]): Promise<void> {
    // Otherwise a registration that is on its way would come after, and stay.
    await Promise.all(running)
    // Checked after the wait, since the registration just awaited may be the one that showed the
    // server has no push.
    if (isServerWithout) return
    await Promise.all(
      tokens.map((one) =>
        api.unregister(one).catch((error: unknown) => {
          if (!isUnavailable(error)) log('could not unregister this device', error)
        }),
      ),
    )
  }

  return {
    register,
    isUnavailable: () => isServerWithout,
    cleanedUp: () => cleanUp,
    take(next: string, user: string | null): void {
      token = next
      register(user)
    },
    cleanUp(): Promise<void> {
      // Calls during a running clean-up share its promise, so tokens are not taken off twice.
      if (cleanUp) return cleanUp
      // The current token is included even if it was never sent. With registered a and b and the
      // current token b, the set leaves a and b, each once. The list is built before the fields
      // below are emptied.
      const tokens = [...new Set([...registered, ...(token === null ? [] : [token])])]
      registered.clear()
      token = null
      lastPair = null
      hidePrompt()
      // All calls to the server catch their failures, so signing out is not held up by a refusal.
      // Resetting the field afterwards lets the next sign-out start its own clean-up.
      cleanUp = unregister(tokens).finally(() => {
        cleanUp = null
      })
      return cleanUp
    },
  }
}
