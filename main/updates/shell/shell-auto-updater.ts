import type { ShellUpdateSnapshot, UpdateTrigger } from '../../../shared/ipc-records'
import { compareUpdaterSemVer } from '../../../shared/updates/version'
import { createListeners } from '../../../shell/listeners'
import type { Off } from '../../../shell/types'
import { type Deferred, defer } from '../../system/defer'
import {
  type InstallSource,
  type ShellUpdateEvent,
  transitionShellUpdate,
} from './shell-update-state'
import { asError, defaultClassifyError, type ErrorClassification } from './update-errors'
import type { ShellUpdaterAdapter } from './updater-adapter'

/** Above what the mechanism itself waits for an answer, so that it gives up first. */
const CHECK_STALL_MS = 600_000
const DOWNLOAD_STALL_MS = 1_800_000
/** From the start of the installer until the app begins to quit. */
const INSTALL_LAUNCH_WINDOW_MS = 60_000

export interface ShellUpdateFailureReport extends ErrorClassification {
  readonly error: Error
  /** In which it happened. */
  readonly phase: ShellUpdateSnapshot['phase']
  readonly trigger: UpdateTrigger | undefined
  readonly channel: ShellUpdateSnapshot['channel']
  readonly currentVersion: string
  readonly targetVersion: string | undefined
}

export interface ShellAutoUpdaterOptions {
  readonly adapter: ShellUpdaterAdapter
  readonly initialSnapshot: ShellUpdateSnapshot
  readonly classifyError?: (error: Error) => ErrorClassification
  readonly now?: () => number
  readonly installLaunchWindowMs?: number
  readonly onSnapshot?: (snapshot: ShellUpdateSnapshot) => void
  /** Once for each fault, however often it comes back. */
  readonly onFailure?: (report: ShellUpdateFailureReport) => void
}

export interface ShellAutoUpdater {
  getSnapshot(): ShellUpdateSnapshot
  /** Tells the present state at once, then each change. */
  subscribe(listener: (snapshot: ShellUpdateSnapshot) => void): Off
  /** Never rejects: the state tells how it went. */
  check(trigger: UpdateTrigger): Promise<void>
  download(): Promise<void>
  /** Freezes what waits. False where nothing does. */
  beginInstall(source?: InstallSource): boolean
  /** True once the app has begun to quit for the installer. */
  launchInstall(): Promise<boolean>
  abortInstall(error: unknown): void
}

/** One check or download that is under way. */
interface Flight {
  /** Its failure was told, or is no longer of interest. */
  isSettled: boolean
  isRejected: boolean
  readonly isRefresh: boolean
  readonly trigger?: UpdateTrigger
  readonly ended: Promise<void>
}

/**
 * The one authority on where an update of the shell stands. The mechanism fetches, verifies and installs;
 * its events come late, twice, or without a word of what they belong to.
 */
export function createShellAutoUpdater({
  adapter,
  initialSnapshot,
  classifyError = defaultClassifyError,
  now = Date.now,
  installLaunchWindowMs = INSTALL_LAUNCH_WINDOW_MS,
  onSnapshot,
  onFailure,
}: ShellAutoUpdaterOptions): ShellAutoUpdater {
  const changes = createListeners<[ShellUpdateSnapshot]>()
  let snapshot = initialSnapshot
  let changedAt = now()
  const flights: { check?: Flight; download?: Flight } = {}
  /** The code of the fault that was told last, until something succeeds. */
  let episode: string | null = null
  let launch: (Deferred<boolean> & { readonly timer: NodeJS.Timeout }) | null = null

  /** Whether the event changed anything. */
  function dispatch(event: ShellUpdateEvent): boolean {
    const next = transitionShellUpdate(snapshot, event)
    if (next === snapshot) return false
    changedAt = now()
    snapshot = Object.freeze({
      ...next,
      ...(next.progress && { progress: Object.freeze({ ...next.progress }) }),
    })
    onSnapshot?.(snapshot)
    changes.emit(snapshot)
    return true
  }

  // --- Failures ------------------------------------------------------------------------------

  function report(error: Error, kind: ErrorClassification, at: ShellUpdateSnapshot, by?: Flight) {
    if (kind.code === episode) return
    episode = kind.code
    const { phase, trigger, channel, currentVersion, targetVersion } = at
    onFailure?.({
      error,
      ...kind,
      phase,
      trigger: by?.trigger ?? trigger,
      channel,
      currentVersion,
      targetVersion,
    })
  }

  /** The mechanism tells one fault twice: as an event, and by the promise of what it belongs to. */
  function fail(reason: unknown, flight: Flight | undefined, known?: ErrorClassification): void {
    if (flight?.isSettled) return
    if (flight) flight.isSettled = true
    const error = asError(reason)
    const kind = known ?? classifyError(error)
    const before = snapshot
    dispatch(
      flight?.isRefresh
        ? { type: 'REFRESH_SETTLED' }
        : { type: 'FAILED', ...kind, message: error.message },
    )
    report(error, kind, before, flight)
  }

  /** Gives up what made no progress: its promise may settle one day, and changes nothing then. */
  function releaseStalled(): void {
    const idle = now() - changedAt
    const { phase, refreshing } = snapshot
    const stalled = (what: string, limit: number) =>
      new Error(`shell update ${what} made no progress for ${limit}ms`)
    if (phase === 'ready-to-install' && refreshing && idle >= CHECK_STALL_MS) {
      dispatch({ type: 'REFRESH_SETTLED' })
    } else if (phase === 'checking' && idle >= CHECK_STALL_MS) {
      const kind = { code: 'check-stalled', recoverable: true }
      fail(stalled('check', CHECK_STALL_MS), flights.check, kind)
    } else if (phase === 'downloading' && idle >= DOWNLOAD_STALL_MS) {
      // Otherwise the next request would get the same download back.
      adapter.cancelDownload?.()
      const kind = { code: 'download-stalled', recoverable: true }
      fail(stalled('download', DOWNLOAD_STALL_MS), flights.download, kind)
    } else return
    for (const flight of Object.values(flights)) flight.isSettled = true
    delete flights.check
    delete flights.download
  }

  // --- Checks and downloads ------------------------------------------------------------------

  function fly(
    name: 'check' | 'download',
    work: () => Promise<unknown>,
    about: Pick<Flight, 'isRefresh' | 'trigger'>,
  ): Flight {
    const { settled, settle } = defer()
    const flight: Flight = { isSettled: false, isRejected: false, ended: settled, ...about }
    flights[name] = flight
    const run = async () => {
      try {
        await work()
      } catch (error) {
        flight.isRejected = true
        fail(error, flight)
      }
      if (flights[name] === flight) delete flights[name]
      settle()
    }
    void run()
    return flight
  }

  async function check(trigger: UpdateTrigger): Promise<void> {
    releaseStalled()
    if (!flights.check && !dispatch({ type: 'CHECK_REQUESTED', trigger })) return
    const isRefresh = snapshot.phase === 'ready-to-install'
    const flight =
      flights.check ?? fly('check', () => adapter.checkForUpdates(), { isRefresh, trigger })
    await flight.ended
  }

  async function download(): Promise<void> {
    if (!flights.download) dispatch({ type: 'DOWNLOAD_REQUESTED' })
    if (!flights.download && snapshot.phase !== 'downloading') return
    const flight =
      flights.download ?? fly('download', () => adapter.downloadUpdate(), { isRefresh: false })
    await flight.ended
  }

  function isNewerThanWaiting(version: string): boolean {
    const waiting = snapshot.targetVersion
    return !waiting || (compareUpdaterSemVer(version, waiting) ?? 0) > 0
  }

  // --- Installs ------------------------------------------------------------------------------

  function settleLaunch(hasBegun: boolean): void {
    clearTimeout(launch?.timer)
    launch?.settle(hasBegun)
    launch = null
  }

  function abortInstall(reason: unknown): void {
    settleLaunch(false)
    if (snapshot.phase !== 'installing') return
    const error = asError(reason)
    const { code } = classifyError(error)
    report(error, { code, recoverable: true }, snapshot)
    dispatch({ type: 'INSTALL_ABORTED', code, message: error.message })
  }

  function launchInstall(): Promise<boolean> {
    if (snapshot.phase !== 'installing' || launch) return Promise.resolve(false)
    const late = new Error(`installer did not quit the app within ${installLaunchWindowMs}ms`)
    const timer = setTimeout(abortInstall, installLaunchWindowMs, late).unref()
    const outcome = defer<boolean>()
    launch = { ...outcome, timer }
    try {
      adapter.quitAndInstall()
    } catch (error) {
      abortInstall(error)
    }
    return outcome.settled
  }

  // --- What the mechanism tells --------------------------------------------------------------

  async function takeError(error: unknown): Promise<void> {
    if (snapshot.phase === 'installing') {
      const flight = flights.check
      await flight?.ended
      // It may have been a look for something newer, which says nothing about the installer.
      if (!flight?.isRejected) abortInstall(error)
      return
    }
    const flight = flights.check ?? flights.download
    // It belongs to something that was given up. What waits is sound.
    if (snapshot.phase === 'ready-to-install' && !flight) return
    fail(error, flight)
  }

  adapter.onUpdateAvailable((targetVersion) => {
    episode = null
    if (snapshot.phase === 'ready-to-install' && !isNewerThanWaiting(targetVersion)) {
      dispatch({ type: 'REFRESH_SETTLED' })
      return
    }
    const type = snapshot.phase === 'ready-to-install' ? 'SUPERSEDED' : 'UPDATE_FOUND'
    if (dispatch({ type, targetVersion }) && snapshot.phase === 'downloading') void download()
  })
  adapter.onUpdateNotAvailable(() => {
    episode = null
    dispatch({ type: snapshot.phase === 'ready-to-install' ? 'REFRESH_SETTLED' : 'NO_UPDATE' })
  })
  adapter.onDownloadProgress((progress) => dispatch({ type: 'DOWNLOAD_PROGRESS', progress }))
  adapter.onUpdateDownloaded((targetVersion) => {
    episode = null
    dispatch({ type: 'DOWNLOAD_COMPLETE', targetVersion })
  })
  adapter.onError((error) => void takeError(error))
  adapter.onQuitForUpdate(() => settleLaunch(true))

  const beginInstall = (source: InstallSource = 'user') =>
    dispatch({ type: 'INSTALL_REQUESTED', source })

  return {
    getSnapshot: () => snapshot,
    subscribe(listener) {
      listener(snapshot)
      return changes.add(listener)
    },
    check,
    download,
    beginInstall,
    launchInstall,
    abortInstall,
  }
}
