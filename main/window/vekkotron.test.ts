/*
 * Runs the start-up script in a bare context against a bridge that records requests instead of
 * sending them, and checks what reaches each channel and what the page can see. `load` returns the
 * exposed object, the recorded requests and a `push` that plays the main process. The last test
 * calls `codeModeValues` directly, without the script.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { IPC } from '../../shared/ipc-channels'
import type { VekkotronBridge } from '../../shared/vekkotron'
import type { PageBridge } from '../../shell/types'
import { codeModeValues, VEKKOTRON_SOURCE, type VekkotronValues } from './vekkotron'

const values: VekkotronValues = {
  serverPort: 26_900,
  ...codeModeValues({}),
  consoleOrigin: 'https://console.test',
  identityOrigin: 'https://auth.test',
  supportsInAppBrowser: true,
  accountSession: { accountId: 'ann', legacyState: 'keep', organizationId: null },
  offers: { account: true, connectors: true, updates: false },
}

/** Runs the script as the shell does: as text, in a page that has nothing but the bridge. */
function load(given: Partial<VekkotronValues> = {}) {
  const requests: unknown[][] = []
  const listeners = new Map<string, Set<(...values: readonly unknown[]) => void>>()
  const bridge: PageBridge = {
    values: { ...values, ...given } as unknown as PageBridge['values'],
    platform: 'linux',
    // Answers undefined, so the tests see what is asked and not what a member makes of an answer.
    request: async (...request) => void requests.push(request),
    subscribe: (channel, listener) => {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => void all.delete(listener)
    },
    pathForFile: () => '/file',
  }
  // This object becomes the script's global, so what it defines on `globalThis` appears here as
  // `page.vekkotron`.
  const page: { vekkotron?: VekkotronBridge; bridge?: PageBridge } = { bridge }
  // Names of the module don't exist in there: if the function used one while it sets up, this
  // would throw a ReferenceError.
  runInNewContext(VEKKOTRON_SOURCE, page)
  if (!page.vekkotron) throw new Error('no bridge')
  const push = (channel: string, ...payload: readonly unknown[]) =>
    listeners.get(channel)?.forEach((listener) => listener(...payload))
  return { vekkotron: page.vekkotron, requests, push }
}

test('asks on the channel of each member', async () => {
  const { vekkotron, requests } = load()
  expect(vekkotron).toMatchObject({ serverPort: 26_900, accountSession: { accountId: 'ann' } })

  await vekkotron.validateProvider('anthropic', 'key', '', 'model')
  await vekkotron.verdileFinalizeChosen('org')
  await vekkotron.decideAccountOwnership('ann', true)
  await vekkotron.browser?.back('task')
  // Three members reshape their arguments: one appends `true`, one folds two values into a record,
  // and `back` adds its direction after the session.
  expect(requests).toEqual([
    [IPC.SETTINGS_VALIDATE, 'anthropic', 'key', '', 'model'],
    [IPC.VERDILE_FINALIZE, 'org', true],
    [IPC.ACCOUNT_OWNERSHIP_DECIDE, { accountId: 'ann', keepExisting: true }],
    [IPC.BROWSER_NAVIGATE, 'task', 'back'],
  ])
})

test('subscriptions are independent', () => {
  const { vekkotron, push } = load()
  const heard: unknown[] = []
  const stop = vekkotron.onInstallLog((text) => heard.push(`one ${text}`))
  vekkotron.onInstallLog((text) => heard.push(`two ${text}`))
  stop()
  // Stopping twice is harmless: the second call finds its listener gone and leaves the other
  // subscribed.
  stop()
  push(IPC.INSTALL_LOG, 'line')
  expect(heard).toEqual(['two line'])
})

test('a shell without views offers no browser', () => {
  const { vekkotron } = load({ supportsInAppBrowser: false })
  // The key itself must be missing, not merely undefined, for a page that tests with `in`.
  expect('browser' in vekkotron).toBe(false)
  expect(vekkotron.supportsInAppBrowser).toBe(false)
})

// A blank address trims to nothing and becomes null. Only the exact text 'false' switches the mode
// off, so 'False' leaves it on.
test.each([
  [{}, null, true],
  [{ BRISEL_CODE_CONTROL_PLANE_URL: '  ', BRISEL_CODE_MODE_AVAILABLE: 'False' }, null, true],
  [
    { BRISEL_CODE_CONTROL_PLANE_URL: ' https://a.example ', BRISEL_CODE_MODE_AVAILABLE: 'false' },
    'https://a.example',
    false,
  ],
])('%j', (env, codeControlPlaneOrigin, codeModeAvailable) => {
  expect(codeModeValues(env)).toEqual({ codeControlPlaneOrigin, codeModeAvailable })
})
