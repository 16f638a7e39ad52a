/*
 * Runs the host's update functions against a stubbed bridge, navigator and release feed. Each test
 * loads the host anew with the bridge members it needs, then either captures the listener that the
 * host hands to the bridge and pushes statuses through it, or calls the host and compares the
 * answers. Several expectations rest on timing, since the check of the macOS version is
 * asynchronous.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ShellUpdateSnapshot, UiUpdateStatus } from '../../../shared/ipc-records'
import type * as Host from './index'

/**
 * Null gives an empty version, which parses to no number, so the system counts as unknown and
 * nothing is held back; 12 gives "12.6.1".
 */
const macos = (major: number | null) => ({
  getHighEntropyValues: async () => ({ platformVersion: major === null ? '' : `${major}.6.1` }),
})

async function loadHost(
  bridge: object,
  macosMajor: number | null = null,
  platform = 'darwin',
): Promise<typeof Host> {
  // The remembered offer and the cached feed answer live in module variables, so without a reset
  // one test would see those of another. The stubs come before the import, so that modules reading
  // them as they load find them.
  vi.resetModules()
  vi.stubGlobal('vekkotron', { getPlatform: () => platform, ...bridge })
  vi.stubGlobal('navigator', { userAgentData: macos(macosMajor) })
  return import('./index')
}

/** Answers the release feed, and counts how often it is asked. */
function serveFeed(...answers: readonly unknown[]) {
  // A copy, because each request takes its answer off the front.
  const left = [...answers]
  const ask = vi.fn(async () => new Response(JSON.stringify(left.shift()), { status: 200 }))
  vi.stubGlobal('fetch', ask)
  return ask
}

afterEach(() => vi.unstubAllGlobals())

const settle = () => new Promise((resolve) => setTimeout(resolve, 5))
const snapshot = (phase: ShellUpdateSnapshot['phase']) => ({ phase, mode: 'auto' })
const everything = {
  ok: true,
  offline: false,
  updateAvailable: true,
  uiUpdateAvailable: false,
  serverUpdateAvailable: false,
  shellUpdateAvailable: true,
  shellVersion: '2.26.10.15.1',
}

test('nobody on an old macOS is offered a shell that does not install', async () => {
  let push: (status: UiUpdateStatus) => void = () => undefined
  const bridge = {
    checkForUpdate: async () => everything,
    getShellAutoUpdate: async () => snapshot('ready-to-install'),
    getShellUpdate: async () => ({ available: true, latestVersion: '9', currentVersion: '1' }),
    onUpdateStatus: (listener: typeof push) => {
      push = listener
      return () => undefined
    },
  }
  const shellAvailable = { phase: 'shell-available', version: '9', currentVersion: '1' } as const

  const old = await loadHost(bridge, 12)
  const seen: string[] = []
  old.host.onUpdateStatus((status) => seen.push(status.phase))
  // The shell offer waits for the version check and is then dropped, while "reloading" is passed
  // on at once; hence the wait before looking.
  push(shellAvailable)
  push({ phase: 'reloading' })
  await settle()
  expect(seen).toEqual(['reloading'])
  // The shell was the one thing on offer in `everything`, so without it the overall flag has to
  // turn false too.
  expect(await old.host.checkForUpdates()).toMatchObject({
    updateAvailable: false,
    shellUpdateAvailable: false,
  })
  expect(await old.host.getShellUpdate()).toBeNull()
  expect(await old.host.getShellAutoUpdate()).toEqual(snapshot('idle'))

  const current = await loadHost(bridge, 13)
  const end = current.host.onUpdateStatus((status) => seen.push(status.phase))
  push(shellAvailable)
  await settle()
  // This second offer is still waiting for its version check when `end` is called, so it must not
  // arrive: "shell-available" is seen once, from the first push.
  push(shellAvailable)
  end()
  await settle()
  expect(seen).toEqual(['reloading', 'shell-available'])
  expect(await current.host.checkForUpdates()).toEqual(everything)

  // Windows reports 10 here, which would fall under the limit if it were taken for a macOS
  // version.
  const windows10 = await loadHost(bridge, 10, 'win32')
  expect(await windows10.host.checkForUpdates()).toEqual(everything)
})

test('an offer that came while the page was starting is heard of by whoever listens later', async () => {
  let push: (status: UiUpdateStatus) => void = () => undefined
  const { host } = await loadHost({
    onUpdateStatus: (listener: typeof push) => {
      push = listener
    },
  })
  // The host records an offer inside its own subscription, so somebody has to be listening before
  // the push.
  host.onUpdateStatus(() => undefined)
  const offer = { phase: 'available', version: '9', serverUpdate: false } as const
  push(offer)
  const later = vi.fn()
  host.onUpdateStatus(later)
  expect(later).toHaveBeenCalledWith(offer)
  // Any phase other than "available" or "shell-available" clears the remembered offer, so the next
  // listener hears nothing.
  push({ phase: 'reloading' })
  const last = vi.fn()
  host.onUpdateStatus(last)
  expect(last).not.toHaveBeenCalled()
})

test('snapshots of the shell updater arrive in order, whatever each waits for', async () => {
  let push: (seen: unknown) => void = () => undefined
  const { host } = await loadHost({
    onShellAutoUpdate: (listener: typeof push) => {
      push = listener
    },
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  // The first version check takes 8 ms and the others next to nothing, so without a queue the
  // later snapshots would overtake it.
  const delays = [8, 0, 0]
  vi.stubGlobal('navigator', {
    userAgentData: {
      getHighEntropyValues: () =>
        new Promise((resolve) => setTimeout(() => resolve({}), delays.shift())),
    },
  })
  const phases: string[] = []
  host.onShellAutoUpdate(({ phase }) => {
    phases.push(phase)
    // Thrown after the phase is noted: one failing delivery must not stop the two behind it.
    if (phase === 'available') throw new Error('a broken listener')
  })
  for (const phase of ['available', 'downloading', 'ready-to-install'] as const) {
    push(snapshot(phase))
  }
  await vi.waitFor(() => expect(phases).toEqual(['available', 'downloading', 'ready-to-install']))
})

test('an older shell is compared with the release feed, which is asked until it answers', async () => {
  const bridge = { getUIVersion: async () => ({ app: '2.26.10.1.1', source: 'bundled' }) }
  // The empty `shellVersion` is not nullish, so `shell_version` is not tried and the first answer
  // counts as none. That is not cached, and the next call asks again.
  const feed = serveFeed(
    { shellVersion: '', shell_version: '9' },
    { shell: { version: '2.26.10.15.1' } },
  )
  const { host } = await loadHost(bridge)
  expect(await host.getShellUpdate()).toBeNull()
  const offer = { version: '2.26.10.15.1', currentVersion: '2.26.10.1.1' }
  // Both calls share one request, and `getShellSupport` below reuses its answer, which makes two
  // requests in all. The fourth part of the version goes from 1 to 15, hence 14 days behind.
  expect(await Promise.all([host.getShellUpdate(), host.getShellUpdate()])).toEqual([offer, offer])
  expect(await host.getShellSupport()).toMatchObject({ status: 'supported', daysBehind: 14 })
  expect(feed).toHaveBeenCalledTimes(2)
})

test('a restart that would end tasks asks the person first, and only once', async () => {
  const applyUpdate = vi.fn(async (options: { force?: boolean }) =>
    options.force ? true : { confirm: true, runningTasks: 2 },
  )
  const { host, subscribeConfirmation } = await loadHost({ applyUpdate })
  // Nobody has subscribed to confirmations yet, so the restart counts as cancelled.
  expect(await host.applyUpdate()).toBe('cancelled')

  const asked: (number | null)[] = []
  subscribeConfirmation((pending) => {
    if (!pending) return
    asked.push(pending.runningTasks)
    // The first question is answered with no and the second with yes. The two calls made together
    // share the first, so `asked` ends with two entries, not three.
    setTimeout(() => pending.resolve(asked.length > 1))
  })
  const both = await Promise.all([host.applyUpdate(), host.applyUpdate()])
  expect(both).toEqual(['cancelled', 'cancelled'])
  const onProceed = vi.fn()
  expect(await host.applyUpdate({ onProceed })).toBe(true)
  expect(asked).toEqual([2, 2])
  expect(onProceed).toHaveBeenCalledOnce()
  expect(applyUpdate.mock.calls.filter(([options]) => options.force)).toHaveLength(1)
})
