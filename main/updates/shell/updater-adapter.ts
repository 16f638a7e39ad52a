import { calVerToUpdaterSemVer, compareUpdaterSemVer } from '../../../shared/updates/version'
import { createListeners } from '../../../shell/listeners'
import type { Off } from '../../../shell/types'
import { getAppDisplayVersion } from '../../home/app-version'
import { onQuit, quitApp } from '../../system/app-quit'
import { type DownloadProgress, fetchArtifact } from './artifact'
import { type FeedRelease, fetchFeed } from './feed'
import { type StagedUpdate, stageUpdate } from './install-steps'
import { readUpdateSettings, updaterError } from './update-settings'

/** What the controller asks of whatever fetches and installs a new shell. */
export interface ShellUpdaterAdapter {
  onUpdateAvailable(listener: (version: string) => void): Off
  onUpdateNotAvailable(listener: () => void): Off
  onDownloadProgress(listener: (progress: DownloadProgress) => void): Off
  onUpdateDownloaded(listener: (version: string) => void): Off
  onError(listener: (error: unknown) => void): Off
  /** The app ends for the installer. Nothing else proves that an install has begun. */
  onQuitForUpdate(listener: () => void): Off
  /** The outcome comes as an event, a failure by the promise. */
  checkForUpdates(): Promise<unknown>
  downloadUpdate(): Promise<unknown>
  cancelDownload?(): void
  quitAndInstall(): void
}

/** The shell's own version, as its updater orders them. */
export const updaterVersion = (): string =>
  calVerToUpdaterSemVer(getAppDisplayVersion()) ?? getAppDisplayVersion()

const here = {
  platform: process.platform,
  arch: process.arch,
  currentVersion: updaterVersion,
  readSettings: readUpdateSettings,
  stage: stageUpdate,
  quit: quitApp,
  /** Runs a step when nothing else of the app does. */
  atEnd: (step: () => void): void => void process.once('exit', (code) => code === 0 && step()),
}

/**
 * Fetches new shells from the feed that the package names, and installs them as the app ends.
 * @param installsOnQuit also where nobody has asked for it
 */
export function createDefaultShellUpdaterAdapter(
  installsOnQuit: boolean,
  system: Omit<typeof here, 'platform'> & { readonly platform: NodeJS.Platform } = here,
): ShellUpdaterAdapter {
  const available = createListeners<[string]>()
  const notAvailable = createListeners<[]>()
  const progress = createListeners<[DownloadProgress]>()
  const downloaded = createListeners<[string]>()
  const failed = createListeners<[unknown]>()
  const quitting = createListeners<[]>()
  let offered: FeedRelease | null = null
  let staged: StagedUpdate | null = null
  let restarts = false
  let stop: AbortController | null = null

  onQuit(quitting.emit)
  system.atEnd(() => {
    if (restarts || installsOnQuit) staged?.install(restarts)
  })

  return {
    onUpdateAvailable: available.add,
    onUpdateNotAvailable: notAvailable.add,
    onDownloadProgress: progress.add,
    onUpdateDownloaded: downloaded.add,
    onError: failed.add,
    onQuitForUpdate: quitting.add,
    async checkForUpdates() {
      const { manifestUrl } = await system.readSettings(system.platform)
      const release = await fetchFeed(manifestUrl, system.platform, system.arch)
      const order = compareUpdaterSemVer(release.version, system.currentVersion())
      if (order === null) {
        const message = `${release.version} does not follow on ${system.currentVersion()}`
        throw updaterError('ERR_UPDATER_INVALID_VERSION', message)
      }
      if (order <= 0) {
        notAvailable.emit()
        return
      }
      offered = release
      available.emit(release.version)
    },
    async downloadUpdate() {
      if (!offered) throw new Error('There is no update to download')
      const release = offered
      const mine = new AbortController()
      stop = mine
      // What waited until now is older.
      staged = null
      const { cache, publishers } = await system.readSettings(system.platform)
      const file = await fetchArtifact(release, cache, mine, progress.emit)
      const ready = await system.stage(file, publishers)
      mine.signal.throwIfAborted()
      staged = ready
      downloaded.emit(release.version)
    },
    cancelDownload: () => stop?.abort(new Error('The download was cancelled')),
    quitAndInstall() {
      if (!staged) throw new Error('There is no update to install')
      restarts = true
      quitting.emit()
      system.quit()
    },
  }
}
