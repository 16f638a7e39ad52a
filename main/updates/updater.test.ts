/*
 * Drives the updater through poll, check and apply, with the applying code behind it and the
 * network, server, window and journal replaced by fakes. The fakes share one record of steps, so a
 * test can assert order as well as result; statuses for people and journal entries are collected
 * apart. The page fakes also share which version is served, which loading reads and a rollback
 * changes. Each scenario opens its own app, because an updater remembers its page offer and its
 * last server check between calls.
 */
import { describe, expect, it } from 'vitest'
import type { ShellUpdateSnapshot, UiUpdateStatus } from '../../shared/ipc-records'
import type { View } from '../../shell/types'
import type { UiCheckResult } from './page/ui-updater'
import type { ServerUpdateResult } from './server/replace-server'
import type { ServerUpdateCheck } from './server/server-updater'
import type { UpdateOutcome } from './update-journal'
import { createUpdater } from './updater'

/**
 * Rollback leads to 2.26.12.8.1, which lies between these two, so a load entry shows which of the
 * three pages was reached.
 */
const BUILT_IN = '2.26.12.4.1'
const NEW_PAGE = '2.26.12.9.1'
const page = { updateAvailable: true, applied: false, newVersion: NEW_PAGE } as const
const noPage: UiCheckResult = { updateAvailable: false, applied: false }
const server = { updateAvailable: true, latestVersion: '2', component: 'brisel-server' } as const
const upToDate: ServerUpdateCheck = { updateAvailable: false }
const failedServer: ServerUpdateResult = { updated: false, error: 'x', outcome: 'rolled-back' }

/** An app whose network, server and window do as they are told. It writes down what happens, in order. */
function openApp(
  given: {
    readonly page?: UiCheckResult
    readonly server?: ServerUpdateCheck
    readonly isOffline?: boolean
    readonly isDown?: boolean
    /**
     * Turns off page and server updates together; the shell goes on reporting its own.
     */
    readonly isSwitchedOff?: boolean
    readonly mode?: 'auto' | 'manual'
    readonly result?: ServerUpdateResult
    readonly runningTasks?: number | null
    /** Versions of pages that show nothing. */
    readonly deadPages?: readonly string[]
    readonly shell?: Partial<ShellUpdateSnapshot>
    readonly hasWindow?: boolean
  } = {},
) {
  const seen: string[] = []
  const told: UiUpdateStatus[] = []
  const journal: UpdateOutcome[] = []
  // Null stands for the page that ships with the app. The attempted version is kept apart, since
  // it must outlast a rollback of the served one.
  let served: string | null = null
  let attempted: string | null = null
  const view = {
    url: 'http://app.localhost/#/c/1',
    // Every load must keep the part behind the hash, or people would lose their place when the
    // page is replaced.
    load: async (url: string) => {
      expect(url).toMatch(/#\/c\/1$/)
      seen.push(`load ${served ?? BUILT_IN}`)
    },
    evaluate: async () => void seen.push('save'),
  } as unknown as View
  const snapshot = { phase: 'idle', ...given.shell } as ShellUpdateSnapshot
  const updater = createUpdater({
    getView: () => (given.hasWindow === false ? null : view),
    getMode: () => given.mode ?? 'auto',
    tell: (status) => told.push(status),
    record: (outcome) => journal.push(outcome),
    shell: { getSnapshot: () => snapshot, check: async () => snapshot },
    server: {
      areServerUpdatesOff: () => given.isSwitchedOff ?? false,
      checkForServerUpdate: async () => {
        seen.push('check server')
        return given.server ?? upToDate
      },
      maybeUpdateServer: async () => {
        seen.push('update server')
        return given.result ?? { updated: true }
      },
      isServerRunning: () => !given.isDown,
      // Null is an answer of its own, a server that does not say, so only undefined may become 0.
      // A ?? here would hide that case.
      countRunningTasks: async () => (given.runningTasks === undefined ? 0 : given.runningTasks),
    },
    page: {
      otaEnabled: () => !given.isSwitchedOff,
      hasInternet: async () => !given.isOffline,
      // Without a manifest no installer is ever found, so what these tests learn of a shell comes
      // from its snapshot alone.
      fetchManifest: async () => null,
      checkForUIUpdate: async () => given.page ?? noPage,
      applyUIUpdate: async () => {
        // Any given page makes this succeed, even one whose check was skipped. That plays a page
        // which fits once the server is newer.
        attempted = given.page ? NEW_PAGE : null
        served = attempted
        return attempted !== null
      },
      lastUiApplyAttempt: () => attempted,
      getCachedVersion: () => served,
      isServingOta: () => served !== null,
      resolveRendererLoad: () => 'bundled',
      serveBundledPage: () => void (served = null),
      rollbackUI: async () => void (served = '2.26.12.8.1'),
      verifyServedUiCompat: async () => 'none',
      pageStarts: async () => !given.deadPages?.includes(served ?? BUILT_IN),
    },
  })
  const phases = () => told.map(({ phase }) => phase)
  // Joining turns a missing error code into an empty string, and trim removes the space it leaves
  // behind.
  const outcomes = () =>
    journal.map(({ channel, phase, errorCode }) => [channel, phase, errorCode].join(' ').trim())
  return { updater, seen, told, phases, outcomes }
}

describe('at a start', () => {
  it('puts a newer server and a newer page in place, in this order', async () => {
    const { updater, seen, phases, outcomes } = openApp({ page, server })
    await updater.poll(true)
    // The save must come before the server update, and the page loads only after it, once.
    expect(seen).toEqual(['check server', 'save', 'update server', `load ${NEW_PAGE}`])
    expect(phases()).toEqual(['downloading', 'reloading'])
    expect(outcomes()).toEqual(['server applied', 'ui applied'])
  })

  it('updates the server where the release host is silent', async () => {
    const { updater, seen } = openApp({ isOffline: true, page, server })
    await updater.poll(true)
    // The page fake would still offer its version, so loading the built-in one shows that an
    // unreachable host keeps poll from asking.
    expect(seen.slice(-2)).toEqual(['update server', `load ${BUILT_IN}`])
  })

  it('offers only where people want to decide, but leads back to the stable stream', async () => {
    const asked = openApp({ mode: 'manual', page, server })
    await asked.updater.poll(true)
    const offer = { phase: 'available', version: NEW_PAGE, serverUpdate: true, serverVersion: '2' }
    expect(asked.told).toEqual([{ ...offer, serverComponent: 'brisel-server' }])
    // With repair set, a start is reason enough for the server, even in manual mode.
    const astray = openApp({ mode: 'manual', server: { ...server, repair: true } })
    await astray.updater.poll(true)
    expect(astray.seen).toContain('update server')
  })

  it('shows no new page with a server that failed', async () => {
    const { updater, seen, phases, outcomes } = openApp({ page, server, result: failedServer })
    await updater.poll(true)
    expect(seen.at(-1)).toBe('update server')
    expect(phases()).toEqual(['downloading', 'rolled-back'])
    expect(outcomes()).toEqual([
      'server rolled-back health-check',
      'ui skipped server-update-failed',
    ])
  })

  it('calls nothing failed that a quit has cut short', async () => {
    // Differs from the failed server only in its outcome; the error text is still there. So the
    // outcome decides that the journal stays empty.
    const result = { ...failedServer, outcome: 'cut-short' } as const
    const { updater, seen, outcomes } = openApp({ page, server, result })
    await updater.poll(true)
    expect([seen.at(-1), outcomes()]).toEqual(['update server', []])
  })

  it('gives a page that needs a newer server its chance behind that', async () => {
    const waiting = openApp({ page: { ...noPage, skippedReason: 'server too old' }, server })
    await waiting.updater.poll(true)
    expect(waiting.seen.at(-1)).toBe(`load ${NEW_PAGE}`)
    // With no newer server to wait for, poll finds nothing available and returns before it decides
    // anything.
    const alone = openApp({ page: { ...noPage, skippedReason: 'server too old' } })
    await alone.updater.poll(true)
    expect(alone.seen).toEqual(['check server'])
  })

  // A dead new page falls back to 2.26.12.8.1, and if that is dead too, to the built-in one.
  // However many falls it takes, people and journal hear of one rollback.
  it.each([
    [[NEW_PAGE], [`load ${NEW_PAGE}`, 'load 2.26.12.8.1']],
    [
      [NEW_PAGE, '2.26.12.8.1'],
      [`load ${NEW_PAGE}`, 'load 2.26.12.8.1', `load ${BUILT_IN}`],
    ],
  ])('goes back until a page lives, with %j dead', async (deadPages, loads) => {
    const { updater, seen, phases, outcomes } = openApp({ page, deadPages })
    await updater.poll(true)
    expect(seen.filter((step) => step.startsWith('load'))).toEqual(loads)
    expect(phases()).toEqual(['reloading', 'rolled-back'])
    expect(outcomes()).toEqual(['ui rolled-back renderer-load'])
  })

  it('leaves a new page to the next window where there is none', async () => {
    const { updater, outcomes } = openApp({ page, hasWindow: false })
    await updater.poll(true)
    // With no window nothing can prove that the page starts, so the entry says applied but carries
    // a code for the missing proof.
    expect(outcomes()).toEqual(['ui applied unverified-no-window'])
  })
})

describe('while people work', () => {
  it('only a server that is down is replaced', async () => {
    const down = openApp({ isDown: true, mode: 'manual', page, server })
    await down.updater.poll(false)
    expect(down.seen).toContain('update server')
    // A server that is down is due in any mode, while the page needs both a start and auto mode.
    expect(down.seen).not.toContain(`load ${NEW_PAGE}`)
  })

  it('nobody hears of a step back', async () => {
    const { updater, seen, told } = openApp({ server: { ...server, repair: true } })
    await updater.poll(false)
    expect(await updater.check()).toMatchObject({ ok: true, updateAvailable: false })
    // Even force gets no step back: the fresh check is reused, but a repair is no offer, so
    // neither server nor page has anything to apply.
    expect(await updater.apply({ force: true })).toBe(false)
    expect([seen.includes('update server'), told]).toEqual([false, []])
  })
})

describe('a press on Restart', () => {
  it('asks before tasks end, and then does not look again', async () => {
    const { updater, seen } = openApp({ page, server, runningTasks: 3 })
    await updater.check()
    // The earlier check already knows of a newer server, so the question comes without another
    // look. The forced call then reuses that result, which holds for 60 seconds; hence one server
    // check in total.
    expect(await updater.apply()).toEqual({ confirm: true, runningTasks: 3 })
    expect(seen).toEqual(['check server'])
    expect(await updater.apply({ force: true })).toBe(true)
    expect(seen.filter((step) => step === 'check server')).toHaveLength(1)
  })

  it('asks as well where the server is found to be old only then, or does not say', async () => {
    const { updater, seen } = openApp({ server, runningTasks: null })
    // Nothing was known beforehand, so the check runs first and the question follows. Null is not
    // 0, so an unknown number of tasks asks too.
    expect(await updater.apply()).toEqual({ confirm: true, runningTasks: null })
    expect(seen).toEqual(['check server'])
  })

  it('asks nobody for a newer page alone', async () => {
    // Three tasks are running, but only a server update would end them, so the page goes in
    // unasked. With no page either, apply returns false.
    expect(await openApp({ page, runningTasks: 3 }).updater.apply()).toBe(true)
    expect(await openApp({ runningTasks: 3 }).updater.apply()).toBe(false)
  })
})

it('a check tells of a shell that is on its way, and never that an app without updates is current', async () => {
  const shell = { phase: 'downloading', targetVersion: '2.261209.1' } as const
  const found = await openApp({ shell }).updater.check()
  expect(found).toMatchObject({ ok: true, shellVersion: '2.261209.1', updateAvailable: true })
  expect(await openApp({ isSwitchedOff: true }).updater.check()).toMatchObject({ ok: false })
  // Where updates are switched off, a plain result is replaced by one that is not ok. A shell on
  // its way is a real find and keeps the summary.
  const onlyShell = await openApp({ isSwitchedOff: true, shell }).updater.check()
  expect(onlyShell).toMatchObject({ ok: true, shellUpdateAvailable: true })
})
