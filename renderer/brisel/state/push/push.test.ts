/*
 * Checks the push rules and the controller together, with a made-up plugin and server in place of
 * the phone. The rules are tested directly, with data and stored stamps as input and a fixed time
 * as now. The controller tests go through phone(), which builds a started controller and gives
 * back the means to tap a notification or look at the server calls. Local and session storage are
 * real and shared between controllers within a test, which is how a restart is played: a second
 * phone() finds what the first one left. Both are emptied before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ApiError } from '../../api/core'
import {
  actionForNotification,
  isSoftPromptSnoozed,
  PENDING_TAP_KEY,
  readPendingTap,
  SOFT_PROMPT_SNOOZE_KEY,
} from '../../lib/push/rules'
import { createMobilePush } from './controller'

/**
 * A fixed time, so the ages in the tests are exact and do not depend on when they run.
 */
const NOW = Date.UTC(2026, 11, 31)
const MINUTE = 60_000
/**
 * Two ids with a slash between them, one written with dashes and one without. In the expected path
 * the slash turns into %2F.
 */
const REF = '0f8fad5b-d9cb-469f-a165-70867728950e/7c9e6679742540de944be07fc1f90ae7'

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

test.each([
  ['a path before an address', { path: ' /c/7 ', url: 'https://a.example/' }, '/c/7'],
  [
    'no path to another site',
    { path: '//a.example', url: 'https://a.example/x' },
    'https://a.example/x',
  ],
  ['no path with a backslash', { path: '/\\a.example' }, 'none'],
  ['no plain http', { url: 'http://a.example/' }, 'none'],
  ['no script', { url: 'javascript:alert(1)' }, 'none'],
  [
    'a shared artifact',
    { kind: 'artifact_shared', artifact_ref: REF },
    `/artifacts#shared=&ref=${REF.replace('/', '%2F')}`,
  ],
  [
    'one without a reference',
    { kind: 'artifact_shared', artifact_ref: '../x' },
    '/artifacts#shared=',
  ],
  ['nothing', null, 'none'],
])('a notification leads to %s', (_, data, place) => {
  const action = actionForNotification(data)
  // Brings the kinds of action down to one string: the path, else the address, else the bare type.
  // That lets each row of the table name its result as plain text.
  expect('path' in action ? action.path : 'url' in action ? action.url : action.type).toBe(place)
})

test('a tap is followed for ten minutes, and a "not now" holds for two weeks', () => {
  // The stamp is NOW minus the age, so -MINUTE lies one minute in the future. It is refused just
  // like the one that is 11 minutes old.
  const followed = [0, 9 * MINUTE, 11 * MINUTE, -MINUTE].map((age) => {
    sessionStorage.setItem(PENDING_TAP_KEY, JSON.stringify({ path: '/c/7', at: NOW - age }))
    return readPendingTap(sessionStorage, NOW)
  })
  expect(followed).toEqual(['/c/7', '/c/7', null, null])
  // Thirteen days are within the two weeks and fifteen are past them. A stamp 400 days ahead, as
  // after a clock was set back, still counts as snoozed.
  const silenced = [13, 15, -400].map((days) => {
    localStorage.setItem(SOFT_PROMPT_SNOOZE_KEY, String(NOW - days * 24 * 60 * MINUTE))
    return isSoftPromptSnoozed(localStorage, NOW)
  })
  expect(silenced).toEqual([true, false, true])
})

/** A phone whose owner has decided as told, and the server that it registers with. */
function phone({ permission = 'prompt', platform = 'ios', supported = true } = {}) {
  // Listeners by event name, so the tests can play the phone and call them. A second listener for
  // the same event would replace the first.
  const heard = new Map<string, (told: unknown) => void>()
  const plugin = {
    addListener: (event: string, listener: (told: unknown) => void) => heard.set(event, listener),
    register: vi.fn(async () => heard.get('registration')?.({ value: ' device-1 ' })),
    checkPermissions: async () => ({ receive: permission }),
    requestPermissions: async () => ({ receive: 'granted' }),
  }
  const api = {
    register: vi.fn<(device: object) => Promise<unknown>>(async () => null),
    unregister: vi.fn<(token: string) => Promise<unknown>>(async () => null),
  }
  const push = createMobilePush({
    now: () => NOW,
    log: vi.fn(),
    getPlugin: () => plugin,
    // An unsupported phone has no support plugin at all, which the controller must read the same
    // way as an answer of false.
    getSupportPlugin: () => (supported ? { isSupported: async () => ({ supported }) } : null),
    platform,
    appVersion: '1.0',
    api,
    storage: localStorage,
    sessionStorage,
    openExternal: vi.fn(),
  })
  // The listeners are added before start returns, so tap and register work right away without
  // waiting.
  push.start()
  const tap = (data: object) =>
    heard.get('pushNotificationActionPerformed')?.({ actionId: 'tap', notification: { data } })
  return { push, api, plugin, tap }
}

describe('in the phone app', () => {
  test('people are asked with their first task, and registered when they agree', async () => {
    const { push, api } = phone()
    push.offerForTask()
    // Nobody is signed in yet, so nothing shows. The wish is remembered, and the sign-in below
    // brings the prompt up.
    expect(push.getSoftPrompt().visible).toBe(false)
    await push.signedIn('mira')
    expect(push.getSoftPrompt().visible).toBe(true)
    await push.acceptSoftPrompt()
    expect(push.getSoftPrompt().visible).toBe(false)
    const device = { token: 'device-1', platform: 'ios', appVersion: '1.0', environment: null }
    expect(api.register.mock.calls).toEqual([[device]])
    // A further task does not bring the prompt back, since it was already offered in this session.
    push.offerForTask()
    expect(push.getSoftPrompt().visible).toBe(false)
  })

  test('nobody is asked again soon after a "not now", nor where nothing can be pushed', async () => {
    const first = phone()
    await first.push.signedIn('mira')
    first.push.offerForTask()
    first.push.dismissSoftPrompt()
    for (const options of [
      {},
      { platform: 'android', supported: false },
      { permission: 'denied' },
    ]) {
      // The first round keeps the stored "not now", so a new controller must respect it. The
      // others start with empty storage, so there it is the missing support or the denied
      // permission that keeps the prompt away.
      if (Object.keys(options).length > 0) localStorage.clear()
      const { push } = phone(options)
      await push.signedIn('mira')
      push.offerForTask()
      expect(push.getSoftPrompt().visible).toBe(false)
    }
  })

  test('a sign-out takes the phone off, once what is on its way has arrived', async () => {
    const { push, api } = phone({ permission: 'granted' })
    let arrive = (): void => undefined
    // The registration hangs until arrive is called, which makes the order of registering and
    // unregistering visible.
    api.register.mockReturnValue(new Promise<void>((resolve) => (arrive = resolve)))
    await push.signedIn('mira')
    const left = push.unregisterOnSignOut()
    // The very same promise must come back, not just an equal one: the second sign-out joins the
    // first.
    expect(push.unregisterOnSignOut()).toBe(left)
    expect(api.unregister).not.toHaveBeenCalled()
    arrive()
    await left
    expect(api.unregister.mock.calls).toEqual([['device-1']])
    await push.signedIn('jonas')
    // The phone gives the same token again, but for another user, so it is sent a second time.
    expect(api.register).toHaveBeenCalledTimes(2)
  })

  test('a server without push notifications is left alone', async () => {
    const { push, api, plugin } = phone({ permission: 'granted' })
    api.register.mockRejectedValue(new ApiError('', { status: 404 }))
    await push.signedIn('mira')
    // The phone reports its token twice more, and neither may reach the server after the 404.
    await plugin.register()
    await plugin.register()
    expect(api.register).toHaveBeenCalledTimes(1)
    await push.unregisterOnSignOut()
    expect(api.unregister).not.toHaveBeenCalled()
  })

  test('a tap waits for the App, also through a restart', () => {
    // This first phone has no navigator, so the tap only lands in session storage. The next
    // phone() reads it on start.
    phone().tap({ path: '/c/7' })
    const { push, tap } = phone()
    const went = vi.fn()
    const end = push.setNavigator(went)
    tap({ path: '/c/8' })
    end()
    tap({ path: '/c/9' })
    expect(went.mock.calls).toEqual([['/c/7'], ['/c/8']])
    // After end the tap is stored again instead of followed, so it waits for the next navigator.
    expect(readPendingTap(sessionStorage, NOW)).toBe('/c/9')
  })
})
