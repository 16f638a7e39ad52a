/*
 * Drives the updater through an adapter whose events and promises the tests fire by hand, on a
 * clock that vitest controls. open() builds a new updater with its own listeners and lists of
 * requests, so no state passes from one test to the next. A test asks for a check, a download or
 * an install, emits what the mechanism would tell, settles the matching promise, and reads the
 * snapshot, the reports or the count of requests. The last table tests the sorting of errors
 * alone, without an updater.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShellUpdateSnapshot } from '../../../shared/ipc-records'
import { createListeners } from '../../../shell/listeners'
import { defer } from '../../system/defer'
import { createShellAutoUpdater } from './shell-auto-updater'
import { defaultClassifyError } from './update-errors'
import type { ShellUpdaterAdapter } from './updater-adapter'

// Has to come before open(): the updater takes Date.now as its clock when it is created, and the
// real one would not move with advanceTimersByTimeAsync.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const MINUTE = 60_000
/**
 * Moves the clock by nothing, but lets queued promise callbacks run. A rejected check reaches the
 * updater's failure handling that way, not in the same turn.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

/** An updater over a mechanism that does nothing by itself. */
function open(initial: Partial<ShellUpdateSnapshot> = {}) {
  const available = createListeners<[string]>()
  const notAvailable = createListeners<[]>()
  const downloaded = createListeners<[string]>()
  const failed = createListeners<[unknown]>()
  const quitting = createListeners<[]>()
  const progress = createListeners<[NonNullable<ShellUpdateSnapshot['progress']>]>()
  const checks: ReturnType<typeof pending>[] = []
  const downloads: ReturnType<typeof pending>[] = []
  const cancelDownload = vi.fn()
  const quitAndInstall = vi.fn()
  // Each call leaves one entry, so the length of a list tells how often the updater really asked,
  // and the index picks which request to settle.
  const asked = (list: ReturnType<typeof pending>[]) => () => {
    const work = pending()
    list.push(work)
    return work.promise
  }
  const adapter: ShellUpdaterAdapter = {
    onUpdateAvailable: available.add,
    onUpdateNotAvailable: notAvailable.add,
    onDownloadProgress: progress.add,
    onUpdateDownloaded: downloaded.add,
    onError: failed.add,
    onQuitForUpdate: quitting.add,
    checkForUpdates: asked(checks),
    downloadUpdate: asked(downloads),
    cancelDownload,
    quitAndInstall,
  }
  const reports: string[] = []
  const updater = createShellAutoUpdater({
    adapter,
    initialSnapshot: {
      phase: 'idle',
      mode: 'auto',
      channel: 'prod',
      currentVersion: '2.261204.1',
      ...initial,
    },
    // The phase is the one before the failure changed the state: a check that fails reads "while
    // checking", not "while failed".
    onFailure: ({ code, phase }) => reports.push(`${code} while ${phase}`),
  })
  const phase = () => updater.getSnapshot().phase
  const tell = { available, notAvailable, downloaded, failed, quitting, progress }
  return { updater, phase, reports, checks, downloads, cancelDownload, quitAndInstall, tell }
}

/**
 * Work that stays open until the test ends it. One deferred serves both outcomes: null resolves
 * the promise, an error turns into a rejection.
 */
function pending() {
  const { settled, settle: end } = defer<unknown>()
  const promise = settled.then((error) => (error ? Promise.reject(error) : undefined))
  return { promise, end: () => end(null), fail: (error: Error) => end(error) }
}

const WAITING = { phase: 'ready-to-install', targetVersion: '2.261205.1' } as const

test('checks that meet are one, and what they find is downloaded at once', async () => {
  const { updater, phase, checks, downloads, tell } = open()
  void updater.check('boot')
  void updater.check('manual')
  expect(checks).toHaveLength(1)
  // The listener changes the state and starts the download in the same turn, so the next line
  // needs no settle().
  tell.available.emit('2.261205.1')
  expect([phase(), downloads.length]).toEqual(['downloading', 1])
  // The promise of the download is still open here: the event alone makes the update ready.
  tell.downloaded.emit('2.261205.1')
  expect(updater.getSnapshot()).toMatchObject(WAITING)
})

test('a fault that is told twice, and at each check, is reported once until something works', async () => {
  const { updater, phase, checks, reports, tell } = open()
  const fault = new Error('offline')
  for (const round of [0, 1]) {
    void updater.check('periodic')
    // The event settles the flight, so the rejection below finds it settled and is dropped. In the
    // second round the flight is new, but its code equals the one told last, and no second report
    // follows.
    tell.failed.emit(fault)
    checks[round]?.fail(fault)
    await settle()
    expect(phase()).toBe('failed')
  }
  expect(reports).toEqual(['update-request-failed while checking'])
  void updater.check('periodic')
  // An answer from the feed ends the episode. The same fault counts as new afterwards, which gives
  // the second report.
  tell.notAvailable.emit()
  checks[2]?.end()
  await settle()
  void updater.check('periodic')
  checks[3]?.fail(fault)
  await settle()
  expect(reports).toHaveLength(2)
})

test('what hangs is given up at the next check, which begins anew', async () => {
  const { updater, phase, checks, reports, downloads, cancelDownload, tell } = open()
  void updater.check('boot')
  // One minute past the 600,000 ms after which a check without progress is given up.
  await vi.advanceTimersByTimeAsync(11 * MINUTE)
  void updater.check('periodic')
  expect([checks.length, phase(), reports]).toEqual([
    2,
    'checking',
    ['check-stalled while checking'],
  ])
  tell.available.emit('2.261205.1')
  // The limit for a download is 30 minutes since the last change of state. The check at 29 minutes
  // joins the one still open and changes nothing, so two more minutes make 31 and the download is
  // cancelled.
  await vi.advanceTimersByTimeAsync(29 * MINUTE)
  void updater.check('periodic')
  expect(cancelDownload).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  void updater.check('periodic')
  expect(cancelDownload).toHaveBeenCalled()
  expect([checks.length, phase()]).toEqual([3, 'checking'])
  // The one that was given up says so late, and changes nothing.
  downloads[0]?.fail(new Error('cancelled'))
  await settle()
  expect(phase()).toBe('checking')
})

test('an update that waits gives way to a newer one alone', async () => {
  const { updater, phase, checks, downloads, reports, tell } = open(WAITING)
  // The same version, an older one, and a text that cannot be compared, which counts as not newer.
  for (const version of ['2.261205.1', '2.261204.9', 'next']) {
    void updater.check('periodic')
    tell.available.emit(version)
    // Without this the next round would join the open check instead of starting its own.
    checks.at(-1)?.end()
    await settle()
    expect(updater.getSnapshot()).toMatchObject(WAITING)
  }
  void updater.check('periodic')
  checks.at(-1)?.fail(new Error('offline'))
  await settle()
  expect(reports).toEqual(['update-request-failed while ready-to-install'])
  // No check or download is open now, so the error belongs to nothing and is ignored.
  tell.failed.emit(new Error('of something given up'))
  expect(updater.getSnapshot()).toMatchObject(WAITING)
  void updater.check('periodic')
  tell.available.emit('2.261206.1')
  expect([phase(), downloads.length]).toEqual(['downloading', 1])
})

test('only the quit proves an install', async () => {
  const { updater, phase, quitAndInstall, tell } = open(WAITING)
  // Refused, since beginInstall() has not yet moved the state to installing.
  expect(await updater.launchInstall()).toBe(false)
  expect(updater.beginInstall('user')).toBe(true)
  const late = updater.launchInstall()
  // A second launch gets false at once and leaves the first one waiting for its quit.
  expect(await updater.launchInstall()).toBe(false)
  // Exactly the default launch window of 60,000 ms: its timer aborts the install, and the update
  // waits again.
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(await late).toBe(false)
  expect(updater.getSnapshot()).toMatchObject({
    ...WAITING,
    errorMessage: 'installer did not quit the app within 60000ms',
  })
  updater.beginInstall('user')
  quitAndInstall.mockImplementationOnce(() => {
    throw new Error('no installer')
  })
  expect(await updater.launchInstall()).toBe(false)
  updater.beginInstall('user')
  const launched = updater.launchInstall()
  tell.quitting.emit()
  expect(await launched).toBe(true)
  expect(phase()).toBe('installing')
})

test('an error during an install is the installer’s, unless a check was still under way and failed', async () => {
  const { updater, phase, checks, tell } = open(WAITING)
  void updater.check('periodic')
  updater.beginInstall('user')
  void updater.launchInstall()
  const fault = new Error('offline')
  // The updater holds this error back until the open check has ended. That check then rejects, so
  // the fault is put down to it and the install goes on.
  tell.failed.emit(fault)
  checks[0]?.fail(fault)
  await settle()
  expect(phase()).toBe('installing')
  // With no check left to blame, the same kind of event aborts the install.
  tell.failed.emit(new Error('the disk is full'))
  await settle()
  expect(phase()).toBe('ready-to-install')
})

// The last row speaks of a signature too, but it is the certificate of the connection that failed,
// not the downloaded file, so it must stay a request failure.
test.each([
  [{ code: 'err_checksum_mismatch' }, 'artifact-verification-failed'],
  [
    { message: 'New version is not signed by the application owner' },
    'artifact-verification-failed',
  ],
  [{ code: 'ERR_UPDATER_INVALID_CHANNEL' }, 'unsupported-install'],
  [
    { code: 'UNABLE_TO_VERIFY_LEAF_SIGNATURE', message: 'unable to verify the first signature' },
    'update-request-failed',
  ],
])('%j is %s', (error, code) =>
  expect(defaultClassifyError(Object.assign(new Error(), error))).toMatchObject({ code }),
)
