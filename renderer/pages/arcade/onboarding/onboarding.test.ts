/*
 * Runs the whole onboarding flow against a fake `Outside`, with real session, saving and provider
 * code in between. `start` builds a desktop where everything succeeds, and each test replaces just
 * the answers it is about. The checks look at the shown view, the state and the lines handed to
 * `saveSettings`. Answers that must arrive late are promises which the test settles by hand, so
 * that it can act while the flow waits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QuorlOrg } from '../../../../shared/hosted/quorl-orgs'
import { createOnboarding } from './flow'
import type { Outside } from './outside'
import { canConnectOwn, CUSTOM_MODEL, validationTarget } from './provider-choice'
import { shownView } from './state'

/**
 * `vi.mock` is moved above the imports, so the spy its factory uses has to be hoisted as well or
 * it would not exist yet.
 */
const told = vi.hoisted(() => vi.fn())
vi.mock('../../../brisel/lib/analytics', () => ({ trackKeyProvisioningRefused: told }))

const org = (id: string, isPersonal = false): QuorlOrg => ({
  id,
  name: id,
  displayName: id,
  isPersonal,
})

/** A desktop with an account to have, where everything works. */
function start(changes: Partial<Outside> = {}) {
  // `changes` is spread last and so wins over these defaults. There is no `listServerModels` among
  // them: a test that looks for server models brings its own.
  const outside = {
    isWeb: false,
    offers: { account: true, connectors: true, updates: true },
    isMac: () => false,
    canPickOrganization: () => true,
    checkConfigured: async () => ({ configured: false, provider: '' }),
    checkInstall: async () => ({ vekkoInstalled: true, serverDepsReady: true }),
    // One setting of each kind: `VEKKO_MEMORY_MODE` must not be written back by the own-key road,
    // while `OTHER` must survive.
    readSettings: async () => ({ VEKKO_MEMORY_MODE: 'off', OTHER: 'kept' }),
    saveSettings: vi.fn(async (_lines: string) => true),
    validateProvider: vi.fn(async () => ({ ok: true as const })),
    getAccessToken: async () => null,
    signInFailure: async () => null,
    // Storing a key is unsupported by default, which is why a typed account key is expected in the
    // settings lines.
    verdileSetUserKey: async () => ({ ok: false, supported: false }),
    verdileLogin: async () => ({ ok: true as const, access_token: 'token' }),
    verdileSignup: async () => ({ ok: true as const, access_token: 'token' }),
    verdileListOrgs: async () => ({ orgs: [org('acme')], activeOrgId: null }),
    verdileFinalize: vi.fn(async () => ({ ok: true as const, organization: org('acme') })),
    oauthCancel: vi.fn(async () => undefined),
    fetchRecommendedModels: async () => ({
      recommendedModels: { anthropic: ['claude'], gemini: ['gemini'] },
    }),
    syncProviderSettings: vi.fn(async () => true),
    syncModelSettings: vi.fn(async () => true),
    ...changes,
  } as Outside
  const flow = createOnboarding(outside)
  const completed = vi.fn()
  // Followed before loading, since on a web page loading alone can already lead to a save.
  flow.follow(completed)
  flow.load()
  // One entry for each call of `saveSettings`, split back into its lines.
  const saved = () => vi.mocked(outside.saveSettings).mock.calls.map(([lines]) => lines.split('\n'))
  return { flow, outside, completed, saved, view: () => shownView(flow.state.get()) }
}

// With a fake clock, the pause between success and the opening of the workspace can be skipped
// instead of waited for.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a key of one’s own is checked, saved with the terms, and opens the workspace', async () => {
  const { flow, outside, completed, saved, view } = start()
  // `load` returns before the catalogue is in, so the model has to be waited for.
  await vi.waitFor(() => expect(flow.state.get().model).toBe('claude'))
  flow.continueWithoutAccount()
  expect(view()).toBe('own-key')
  expect(canConnectOwn(flow.state.get())).toBe(false)
  flow.change({ providerKey: ' sk ' })
  await flow.connectOwnProvider()
  // The key arrives trimmed, and the address is undefined because an Anthropic target has none.
  expect(outside.validateProvider).toHaveBeenCalledWith('anthropic', 'sk', undefined, 'claude')
  // The order follows the `Map` in `connectOwnProvider`: settings that were read come first, then
  // the provider's, and the consent last. The memory mode has been deleted on the way.
  expect(saved()).toEqual([
    [
      'OTHER=kept',
      'VEKKO_ANTHROPIC_API_KEY=sk',
      'VEKKO_PLANNING_PROVIDER=anthropic',
      'VEKKO_CODING_PROVIDER=anthropic',
      'VEKKO_PLANNING_MODEL=claude',
      'VEKKO_CODING_MODEL=claude',
      'VEKKO_TERMS_CONSENT=true',
    ],
  ])
  expect(view()).toBe('success')
  vi.advanceTimersByTime(60_000)
  // One call with no arguments: nothing was left over for later.
  expect(completed.mock.calls).toEqual([[]])
})

test('a server of one’s own needs an address and a model, but no key', async () => {
  const { flow, outside, saved } = start()
  flow.selectProvider('openai-compatible')
  // The typed name counts because choosing this provider leaves `model` at `CUSTOM_MODEL`. The
  // spaces around both entries must be gone from what is asked and saved.
  flow.change({ baseUrl: ' http://127.0.0.1:1/v1 ', typedModel: ' mine ' })
  expect(canConnectOwn(flow.state.get())).toBe(true)
  await flow.connectOwnProvider()
  const address = 'http://127.0.0.1:1/v1'
  const asked = ['openai-compatible', 'not-needed', address, 'mine']
  expect(outside.validateProvider).toHaveBeenCalledWith(...asked)
  expect(saved()[0]).toContain('VEKKO_OPENAI_API_KEY=not-needed')
  expect(saved()[0]).toContain(`VEKKO_OPENAI_BASE_URL=${address}`)
  expect(saved()[0]).toContain('VEKKO_CODING_MODEL=mine')
})

test('a server of one’s own says what it has, and a name that was typed stays', async () => {
  const listServerModels = vi.fn(async () => ['qwen', 'llama'])
  const { flow } = start({ listServerModels })
  flow.selectProvider('openai-compatible')
  flow.change({ baseUrl: 'nas.local:11434' })
  await flow.findServerModels()
  expect(listServerModels).toHaveBeenCalledWith('http://nas.local:11434', 'not-needed')
  // Nothing was typed as a model, so the first one found, 'qwen', has been chosen and is enough to
  // connect.
  expect(canConnectOwn(flow.state.get())).toBe(true)
  // The key, which is asked for below, makes no other choice.
  flow.change({ model: 'llama', providerKey: 'sk' })
  // The second search finds 'llama' in the list again and keeps it, where a model not listed would
  // have given way to 'qwen'.
  await flow.findServerModels()
  expect(flow.state.get().model).toBe('llama')

  flow.selectProvider('openai-compatible')
  flow.change({ baseUrl: 'nas.local:11434' })
  const asking = flow.findServerModels()
  // Typed while the answer is still under way. `findServerModels` sees a non-empty `typedModel`
  // afterwards and drops its list.
  flow.change({ typedModel: 'mine' })
  await asking
  expect(flow.state.get()).toMatchObject({ model: CUSTOM_MODEL, typedModel: 'mine' })
})

test('a check that takes too long can be called off, and has no say any more', async () => {
  let answer = (_valid: { readonly ok: true }) => {}
  // Hands the promise's resolver to `answer`. `connectOwnProvider` calls this before its first
  // wait, so the resolver is in place as soon as the call returns.
  const validateProvider = () => new Promise<{ readonly ok: true }>((done) => (answer = done))
  const { flow, saved, view } = start({ validateProvider })
  flow.continueWithoutAccount()
  flow.change({ providerKey: 'sk' })
  const connecting = flow.connectOwnProvider()
  // Raises the counter from 1 to 2. The check that began as number 1 finds the difference after
  // its answer and stops before it reads or saves any settings.
  flow.cancelConnecting()
  expect([view(), flow.state.get().providerKey]).toEqual(['own-key', 'sk'])
  answer({ ok: true })
  await connecting
  expect(saved()).toEqual([])
})

test('what is being saved can’t be called off any more', async () => {
  let keep = (_isKept: boolean) => {}
  const saveSettings = vi.fn(() => new Promise<boolean>((resolve) => (keep = resolve)))
  const { flow, view } = start({ saveSettings })
  flow.continueWithoutAccount()
  flow.change({ providerKey: 'sk', typedModel: 'own', model: CUSTOM_MODEL })
  const connecting = flow.connectOwnProvider()
  // The save begins only after the check and the reading of settings. Calling off earlier would
  // still work, so the test waits for `isSaving`.
  await vi.waitFor(() => expect(flow.state.get().isSaving).toBe(true))
  flow.cancelConnecting()
  expect(flow.state.get().phase).toBe('validating')
  keep(true)
  await connecting
  expect(view()).toBe('success')
})

test.each([
  ['localhost:11434', 'http://localhost:11434'],
  ['192.168.1.20:8080/v1', 'http://192.168.1.20:8080/v1'],
  ['nas.local', 'http://nas.local'],
  ['[::1]:11434', 'http://[::1]:11434'],
  ['api.example.com/v1', 'https://api.example.com/v1'],
  ['http://api.example.com', 'http://api.example.com'],
])('the address "%s" is taken as %s', (typed, address) => {
  // Local names and private addresses get http, a public host gets https, and a scheme that was
  // typed stays.
  expect(validationTarget('openai-compatible', typed).baseUrl).toBe(address)
})

test('another provider begins with its own first model and empty fields', async () => {
  const { flow } = start()
  await vi.waitFor(() => expect(flow.state.get().model).toBe('claude'))
  flow.change({ providerKey: 'sk', typedModel: 'x' })
  flow.selectProvider('gemini')
  expect(flow.state.get()).toMatchObject({ model: 'gemini', providerKey: '', typedModel: '' })
  flow.selectProvider('openai')
  // The fake catalogue has no list for 'openai', so the model is left to be typed.
  expect(flow.state.get().model).toBe(CUSTOM_MODEL)
})

test.each<[string, Partial<Outside>, string]>([
  [
    'a refused key',
    { validateProvider: async () => ({ ok: false, error: 'No such key' }) },
    'No such key',
  ],
  [
    'settings that cannot be read',
    { readSettings: () => Promise.reject(new Error('Broken')) },
    'Broken',
  ],
  [
    'a full disk',
    { saveSettings: () => Promise.reject(new Error('ENOSPC: no space left on device, write')) },
    'Could not save your settings. Please try again.',
  ],
  [
    'a server that takes nothing',
    { syncProviderSettings: async () => false },
    'Could not save your settings to the server. Please try again.',
  ],
])('%s is told, and the next try works', async (_, broken, message) => {
  const { flow, outside, view } = start()
  flow.continueWithoutAccount()
  // A copy of the working answers, taken before some are broken. Both are assigned onto the very
  // object the flow holds, and it looks its functions up at each call, so the same flow fails
  // first and then succeeds.
  const working = { ...outside }
  flow.change({ model: 'claude', providerKey: 'sk' })
  Object.assign(outside, broken)
  await flow.connectOwnProvider()
  expect(flow.state.get()).toMatchObject({ error: message, providerKey: 'sk' })
  // What was typed is still there behind the account's card.
  if (view() === 'account') flow.continueWithoutAccount()
  expect(view()).toBe('own-key')
  Object.assign(outside, working)
  await flow.connectOwnProvider()
  expect(view()).toBe('success')
})

test('without a hosted service the first run is a key of one’s own, also after a save that failed', async () => {
  // With no account on offer, the own-key view has to come up at the start and again after the
  // error, since there is no card to go back to.
  const offers = { account: false, connectors: false, updates: false }
  const { flow, outside, view } = start({ offers, syncProviderSettings: async () => false })
  expect(view()).toBe('own-key')
  flow.change({ model: 'claude', providerKey: 'sk' })
  await flow.connectOwnProvider()
  expect([view(), flow.state.get().error]).toEqual(['own-key', expect.stringContaining('server')])
  Object.assign(outside, { syncProviderSettings: async () => true })
  await flow.connectOwnProvider()
  expect(view()).toBe('success')
})

test('without a server the models wait for the installation', async () => {
  const { flow, completed } = start({
    // A check that rejects is not a refusal, so connecting goes on to the save.
    validateProvider: () => Promise.reject(new Error()),
    syncProviderSettings: async () => false,
    checkInstall: async () => ({ vekkoInstalled: false, serverDepsReady: false }),
  })
  flow.change({ model: 'claude', providerKey: 'sk' })
  await flow.connectOwnProvider()
  const lines = ['VEKKO_PLANNING_MODEL=claude', 'VEKKO_CODING_MODEL=claude']
  // The server sync failed and the installation is incomplete, which gives 'defer' instead of an
  // error. The follower then gets the two model lines, without the key or the provider.
  expect(completed.mock.calls).toEqual([[lines]])
})

test.each([
  ['The browser timed out', /press Ctrl\+R/],
  ['cancelled', /^Sign-in was cancelled/],
  ['Refused', /^Refused$/],
  ['', /^Sign in failed/],
])('a sign-in that ends with "%s"', async (reason, message) => {
  const { flow, view } = start({ verdileLogin: async () => ({ ok: false, reason }) })
  await flow.signInHosted()
  expect(flow.state.get().error).toMatch(message)
  expect(view()).toBe('account')
})

test('who leaves the browser’s errand is not called back by its end', async () => {
  type Refusal = { readonly ok: false; readonly reason: string }
  // Holds the resolvers in the order of the calls: 0 is the sign-in, 1 the first sign-up, 2 the
  // late one.
  const ends: ((answer: Refusal) => void)[] = []
  const inBrowser = () => new Promise<Refusal>((resolve) => void ends.push(resolve))
  const { flow, outside, view } = start({ verdileLogin: inBrowser, verdileSignup: inBrowser })
  const signIn = flow.signInHosted()
  const signUp = flow.signUpHosted()
  // By now the phase is 'signup-wait', so this end of the sign-in must change nothing.
  ends[0]?.({ ok: false, reason: 'cancelled' })
  await signIn
  expect(flow.state.get().phase).toBe('signup-wait')
  flow.continueWithoutAccount()
  // Leaving during a browser phase calls the errand off, exactly once.
  expect(outside.oauthCancel).toHaveBeenCalledOnce()
  ends[1]?.({ ok: false, reason: 'cancelled' })
  await signUp
  expect(view()).toBe('own-key')
  const late = flow.signUpHosted()
  ends[2]?.({ ok: false, reason: 'Timed out' })
  await late
  // The phase still matches this time, so the answer counts, and a sign-up that timed out asks for
  // verification.
  expect(flow.state.get().phase).toBe('signup-verify')
})

test('who works for several companies says who pays', async () => {
  const orgs = [org('me', true), org('acme'), org('globex')]
  const { flow, outside, saved, view } = start({
    verdileListOrgs: async () => ({ orgs, activeOrgId: null }),
    verdileFinalize: vi.fn(async () => ({ ok: true as const, organization: org('globex') })),
    readSettings: async () => ({ VEKKO_QUORL_URL: 'https://api.staging.example' }),
  })
  await flow.signInHosted()
  expect(view()).toBe('pick-org')
  // The personal organization moves from first to last, which makes 'acme' the preselected one.
  expect(flow.state.get().orgs.map(({ id }) => id)).toEqual(['acme', 'globex', 'me'])
  expect(flow.state.get().pickedOrg).toBe('acme')
  const finishing = flow.finishHostedSetup('globex')
  // Checked before awaiting: the 'join-org' phase is set at once and must still show the picker.
  expect(view()).toBe('pick-org')
  await finishing
  expect(outside.verdileFinalize).toHaveBeenCalledWith('globex', true)
  expect(flow.state.get().workingOrg?.id).toBe('globex')
  expect(saved()[0]).toContain('VEKKO_PLANNING_PROVIDER=quorl-cloud')
  // The address found in the settings wins over the built-in one.
  expect(saved()[0]).toContain('VEKKO_QUORL_URL=https://api.staging.example')
})

test('an account without models of its own leads to a key, with the terms agreed to', async () => {
  const verdileFinalize = async () => ({ ok: false, reason: '', upgradeRequired: true })
  const { flow, saved, view } = start({ verdileFinalize } as Partial<Outside>)
  // The fake account has a single organization, so setup is finished without a pick and meets the
  // refusal directly.
  await flow.signInHosted()
  expect(view()).toBe('own-key')
  expect(flow.state.get().isSkipped).toBe(false)
  expect(saved()).toEqual([['VEKKO_TERMS_CONSENT=true']])
  expect(told.mock.calls).toEqual([['byok_offered']])
})

test('a hosted page sets up a visitor who is signed in, and lets others type a key', async () => {
  const token = { getAccessToken: async () => 'token' }
  const known = start({ isWeb: true, ...token })
  expect(known.view()).toBe('welcome')
  await vi.waitFor(() => expect(known.view()).toBe('success'))

  // No token here, so nothing happens by itself and the card is shown.
  const other = start({ isWeb: true })
  await vi.waitFor(() => expect(other.view()).toBe('account'))
  other.flow.change({ cardKey: ' vrd ' })
  await other.flow.connectWithKey()
  expect(other.saved()[0]).toContain('VEKKO_QUORL_API_KEY=vrd')

  const ready = start({
    isWeb: true,
    // Organization mode also keeps the automatic sign-in from starting.
    checkConfigured: async () => ({ configured: true, provider: '', orgMode: true }),
  })
  await vi.waitFor(() => expect(ready.view()).toBe('ready'))
  ready.flow.finish()
  // A second finish must not open the workspace twice.
  ready.flow.finish()
  expect(ready.completed).toHaveBeenCalledOnce()
})

test.each([
  ['Sign-in did not finish. Please try again.', 'Sign-in did not finish. Please try again.'],
  ['Sign-in was cancelled.', 'Sign-in was cancelled. Try again whenever you’re ready.'],
  ['', 'Sign in failed. Please try again.'],
])('a hosted page tells why the sign-in before it failed: "%s"', async (reason, error) => {
  // The empty reason matters: it is not null, so it still has to count as a failed sign-in.
  const { flow, view } = start({ isWeb: true, signInFailure: async () => reason })
  const failed = { error, phase: 'error', mustSignIn: true }
  await vi.waitFor(() => expect(flow.state.get()).toMatchObject(failed))
  expect(view()).toBe('account')
})
