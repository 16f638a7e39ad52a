/*
 * Checks where the boot leads, how the setup ends and how long the welcome stays. hostWith builds
 * a host from a few facts, with the rest in working order, so that a case names only what differs.
 * The functions under test take plain objects and mocks, so no desktop or server is needed.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ServerDiagnostics } from '../../../../shared/ipc-records'
import {
  finishBootSetup,
  minimumSplashDelay,
  resolveBootTarget,
  type BootHost,
} from './boot-target'

interface Facts {
  readonly consent?: string
  readonly configured?: boolean
  readonly serverDepsReady?: boolean
  readonly server?: Partial<ServerDiagnostics>
}

const RUNNING: ServerDiagnostics = {
  running: true,
  starting: false,
  port: 1,
  lastError: null,
  lastErrorKind: null,
  portHolderPid: null,
  lastExitCode: null,
  lastStartAt: 1,
  recentLog: '',
  lastStopIntentional: null,
}
/**
 * False means that it ended without being asked to, which counts as away at once; with true, as
 * below, the code waits and looks again.
 */
const DEAD = { running: false, lastStopIntentional: false }

const STOPPED = { running: false, lastStopIntentional: true }

const hostWith = (facts: Facts): BootHost => {
  const { consent, configured = true, serverDepsReady = true, server } = facts
  return {
    readSettings: async (): Promise<Readonly<Record<string, string>>> =>
      consent ? { VEKKO_TERMS_CONSENT: consent } : {},
    // orgMode and docsEnabled are left out: the first must come back as false, the second not at
    // all.
    checkConfigured: async () => ({ configured, provider: '', liveApps: true }),
    checkInstall: async () => ({ vekkoInstalled: true, serverDepsReady }),
    awaitBootReady: async () => undefined,
    serverDiagnostics: async () => ({ ...RUNNING, ...server }),
  }
}

describe('where the boot leads', () => {
  // A row gives the facts, the consent noted on this machine and the expected target. With STOPPED
  // the server is still down 2000 ms later, counts as away and leads to 'terminal'. With only
  // running false, lastStopIntentional stays null, the server does not count as away, and the
  // missing provider leads to 'auth'.
  test.each([
    ['a stranger', {}, false, 'auth'],
    ['a stranger to this machine whose server is set up', { consent: 'no' }, false, 'auth'],
    ['somebody who agreed here', {}, true, 'terminal'],
    ['somebody whose settings say so', { consent: 'true' }, false, 'terminal'],
    ['somebody without a provider', { consent: 'true', configured: false }, false, 'auth'],
    ['the same with a dead server', { configured: false, server: DEAD }, true, 'terminal'],
    ['a stranger with a dead server', { configured: false, server: DEAD }, false, 'auth'],
    ['who has stopped it', { configured: false, server: STOPPED }, true, 'terminal'],
    ['who signs out', { configured: false, server: { running: false } }, true, 'auth'],
    ['a half installed server', { consent: 'true', serverDepsReady: false }, false, 'setup'],
  ] as const)('%s', async (_, facts, hasLocalConsent, target) => {
    // Fake timers pass the 2000 ms before the second look at a stopped server at once.
    vi.useFakeTimers()
    const deciding = resolveBootTarget(hostWith(facts), hasLocalConsent, false)
    await vi.runAllTimersAsync()
    vi.useRealTimers()
    const decision = await deciding
    expect(decision).toMatchObject({ target, orgMode: false, liveApps: true })
    // Asked by itself, since toMatchObject passes over extra properties.
    expect(decision.docsEnabled).toBeUndefined()
  })

  test('waits for the desktop before the App, and for nothing else', async () => {
    let open = () => {}
    const awaitBootReady = () => new Promise<void>((resolve) => (open = resolve))
    const decided = vi.fn()
    void resolveBootTarget({ ...hostWith({}), awaitBootReady }, true, false).then(decided)
    // A timer without delay fires after the promise callbacks that are already due, so by now only
    // awaitBootReady holds the decision back.
    await new Promise((resolve) => setTimeout(resolve))
    expect(decided).not.toHaveBeenCalled()
    open()
    await vi.waitFor(() => expect(decided).toHaveBeenCalled())
  })

  test('a server that cannot be asked leads to the start', async () => {
    const checkConfigured = () => Promise.reject(new Error('offline'))
    const decision = await resolveBootTarget({ ...hostWith({}), checkConfigured }, true, false)
    expect(decision).toMatchObject({ target: 'auth', orgMode: null, liveApps: false })
  })
})

describe('the end of the setup', () => {
  const operations = {
    readSettings: async () => ({ A: '1', B: 'x=y' }),
    syncSettingsToDb: vi.fn(async () => true),
    replayModels: vi.fn(async () => true),
  }
  const broken = () => Promise.reject(new Error('no'))

  test('gives the server every setting, then the chosen models', async () => {
    await expect(finishBootSetup(operations, ['M=2'])).resolves.toEqual({
      next: 'terminal',
      clearDeferred: true,
    })
    expect(operations.syncSettingsToDb).toHaveBeenCalledWith(['A=1', 'B=x=y'])
    expect(operations.replayModels).toHaveBeenCalledWith(['M=2'])
  })

  // In the second row the models are never reached, since the sync fails first. clearDeferred is
  // false in both, so the caller keeps the models for another try.
  test.each([
    ['models that are refused are worth a word', { replayModels: async () => false }, ['M=2']],
    ['a failure with models to apply as well', { syncSettingsToDb: broken }, ['M=2']],
  ])('%s', async (_, failing, models) => {
    const outcome = await finishBootSetup({ ...operations, ...failing }, models)
    expect(outcome).toEqual({ next: 'setupError', clearDeferred: false })
  })

  test('a failure without models does not keep anybody out', async () => {
    const outcome = await finishBootSetup({ ...operations, readSettings: broken }, null)
    expect(outcome.next).toBe('terminal')
  })
})

test('the welcome stays long enough to be seen', () => {
  // 1600 - 200 leaves 1400, and 1600 - 2000 is negative and becomes 0. On a hosted page a return
  // visit waits 0 and a first one the full 1600.
  expect(minimumSplashDelay(false, true, 200, 1600)).toBe(1400)
  expect(minimumSplashDelay(false, false, 2000, 1600)).toBe(0)
  expect(minimumSplashDelay(true, true, 0, 1600)).toBe(0)
  expect(minimumSplashDelay(true, false, 0, 1600)).toBe(1600)
})
