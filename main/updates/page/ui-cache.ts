import { existsSync, lstatSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../../shared/diagnostics'
import { parseRecord, textOrNull } from '../../../shared/json'
import {
  appPath,
  defaultApp,
  folderPath,
  isPackaged,
  isPackagedRun,
} from '../../../shell/application'
import { getAppDisplayVersion } from '../../home/app-version'
import { briselHome, buildKindStrict } from '../../home/brisel-home'
import { isMissing, retryOnTransientLock } from '../../../node/fs-retry'
import { openQueues } from '../../../shared/queues'
import { replaceFileSync } from '../../../node/write-file-atomic'
import { otaCacheIsFresh, otaUiEnabled } from '../update-logic'
import {
  type FolderRefusal,
  readSignedBundleManifest,
  readVerifiedBundleFile,
  verifyBundleFiles,
} from './bundle-folder'
import { type BundleManifest, refused, trustedUiPublicKeys } from './ui-signature'

/**
 * Which build of the page the window loads. The one that ships with the app is always there and always
 * safe; a newer one from the cache is served only where all holds at that very moment.
 */
interface Served {
  readonly folder: string
  readonly manifest: BundleManifest
}

export const LOG = 'main.ui-updater'
export const INDEX = 'index.html'

/** What the window has loaded from the cache last. */
let served: Served | null = null
/** The one version whose demands the running server is known to meet. */
let verifiedCompat: string | null = null
/** Also where the record of it could not be written. */
const rejected = new Set<string>()
/** Moves of whole folders take several steps, and wait in between. */
const moves = openQueues()

// --- Places ----------------------------------------------------------------------------------

/** Builds of other kinds on the same machine keep theirs apart. */
export const getCacheDir = (): string =>
  join(buildKindStrict() === 'prod' ? folderPath('userData') : briselHome(), 'ui-cache')

type Slot = 'current' | 'previous' | 'staging'
export const slotPath = (slot: Slot): string => join(getCacheDir(), slot)
const rejectedPath = (): string => join(getCacheDir(), 'rejected.json')

export const getBundledPath = (): string => join(appPath, 'dist/renderer', INDEX)

/** A slot that cannot be looked at counts as there, so that its check says what is wrong. */
function isPresent(slot: Slot): boolean {
  try {
    lstatSync(slotPath(slot))
    return true
  } catch (error) {
    return !isMissing(error)
  }
}

export const otaEnabled = (): boolean =>
  otaUiEnabled({ buildKind: buildKindStrict(), envOverride: process.env['OTA_UI'] })

export const trustedKeys = () =>
  trustedUiPublicKeys({
    isPackaged: isPackagedRun({ isPackaged, defaultApp }),
    testPublicKey: process.env['BRISEL_OTA_TEST_PUBLIC_KEY'],
  })

/** By its signature alone: whoever serves the bundle checks its files. */
export function currentManifest(): BundleManifest | null {
  const read = readSignedBundleManifest(slotPath('current'), trustedKeys())
  return read.ok ? read.manifest : null
}

export const currentSlotVersion = (): string | null => currentManifest()?.version ?? null

// --- What the window loads -------------------------------------------------------------------

/** The event for a bundle that fails its check. */
export const folderRefusalEvent = (slot: 'cached' | 'downloaded', reason: FolderRefusal): string =>
  `ui_updater_${slot}_ui_refused_${reason === 'malformed-document' ? 'malformed_manifest' : reason.replaceAll('-', '_')}`

/** The bundle that a load would get now, or null for the page that ships with the app. */
function checkServableSlot(): Served | null {
  if (!otaEnabled()) return null
  finishInterruptedMove()
  if (!isPresent('current')) return null
  const folder = slotPath('current')
  const read = readSignedBundleManifest(folder, trustedKeys())
  if (!read.ok) return refuseCurrent(read.reason)
  const { manifest } = read
  const { version, minServerVersion } = manifest
  // Cheap questions come first. What may not be served now may be later, and stays.
  const mayBeServed =
    manifest.files.has(INDEX) &&
    otaCacheIsFresh(version, getAppDisplayVersion()) &&
    (minServerVersion === null || verifiedCompat === version) &&
    !isRejected(version)
  if (!mayBeServed) return null
  const files = verifyBundleFiles(folder, manifest)
  return files.ok ? { folder, manifest } : refuseCurrent(files.reason)
}

/** A bundle that was damaged or changed goes, so that the next check fetches a sound one. */
function refuseCurrent(reason: FolderRefusal): null {
  diagnostic(LOG, 'WARNING', folderRefusalEvent('cached', reason))
  // A disk that cannot be read says nothing about the bundle. And a page that is open needs the rest of it.
  if (reason === 'unreadable' || served !== null) return null
  try {
    rmSync(slotPath('current'), { recursive: true, force: true })
  } catch (error) {
    diagnostic(LOG, 'ERROR', 'ui_updater_refused_cache_slot_could_not_be_deleted', error)
  }
  return null
}

let isMoveFinished = false
/** An app that was killed between two steps of a move has left the older bundle beside its place. */
function finishInterruptedMove(): void {
  if (isMoveFinished) return
  isMoveFinished = true
  if (isPresent('current') || !isPresent('previous')) return
  try {
    renameSync(slotPath('previous'), slotPath('current'))
  } catch {
    // The page that ships with the app serves.
  }
}

/** Lets this version be served, now that the running server meets its demands. */
export function openCompatGate(version: string): void {
  verifiedCompat = version
}

/** To be asked right before each load of the window: from then on its files come from there. */
export function resolveRendererLoad(): 'bundled' | 'ota' {
  served = null
  served = checkServableSlot()
  return served === null ? 'bundled' : 'ota'
}

/** The version from the cache that the window has loaded, or null. */
export const servedVersion = (): string | null => served?.manifest.version ?? null

/** For a load that must not fail: whatever the cache holds, the page that ships with the app follows. */
export function serveBundledPage(): void {
  served = null
}

export const getCachedVersion = (): string | null => checkServableSlot()?.manifest.version ?? null
export const isServingOta = (): boolean => getCachedVersion() !== null

/** A file of the bundle that the window has loaded, compared anew with what was signed. */
export const readServedUiFile = (path: string) =>
  served === null
    ? refused('not-serving')
    : readVerifiedBundleFile(served.folder, served.manifest, path)

// --- Bundles that failed ---------------------------------------------------------------------

function recordedRejection(): string | null {
  try {
    const version = parseRecord(readFileSync(rejectedPath(), 'utf8'))?.['version']
    return textOrNull(version)
  } catch {
    return null
  }
}

const isRejected = (version: string | null): boolean =>
  version !== null && (rejected.has(version) || recordedRejection() === version)

function reject(version: string): void {
  rejected.add(version)
  const known = recordedRejection()
  // An older bundle that fails as well is no longer offered by anybody.
  if (known !== null && otaCacheIsFresh(known, version)) return
  try {
    mkdirSync(getCacheDir(), { recursive: true })
    replaceFileSync(rejectedPath(), JSON.stringify({ version }))
  } catch {
    // At worst it is tried once more.
  }
}

/** Whether the release on offer has failed here before. Once another is offered, that is forgotten. */
export function isQuarantined(offered: string): boolean {
  if (isRejected(offered)) return true
  // One that could not be deleted lies there still.
  if (!isRejected(currentSlotVersion())) {
    rejected.clear()
    rmSync(rejectedPath(), { force: true, recursive: true })
  }
  return false
}

// --- Moves -----------------------------------------------------------------------------------

const removeSlot = (slot: Slot): Promise<void> =>
  retryOnTransientLock(() => rmSync(slotPath(slot), { recursive: true, force: true }))
const moveSlot = (from: Slot, to: Slot): Promise<void> =>
  retryOnTransientLock(() => renameSync(slotPath(from), slotPath(to)))

/**
 * Takes a bundle that did not load out of service for good, and puts the one before it back. That it is
 * refused from now on is settled before the first wait, for callers that do not wait.
 */
export function rollbackUI(): Promise<void> {
  const version = currentSlotVersion()
  if (version !== null) reject(version)
  served = null
  return moves.take('slots', async () => {
    finishInterruptedMove()
    await removeSlot('current')
    if (isPresent('previous')) await moveSlot('previous', 'current')
  })
}

/** Puts the bundle in `staging` into service. Whatever fails, one is there afterwards. */
export const activateStaged = (): Promise<void> =>
  moves.take('slots', async () => {
    finishInterruptedMove()
    const isKept = isPresent('current') && !isRejected(currentSlotVersion())
    if (isKept) {
      await removeSlot('previous')
      await moveSlot('current', 'previous')
      // The window still shows that page, and asks for more of it.
      if (served) served = { ...served, folder: slotPath('previous') }
    } else await removeSlot('current')
    try {
      await moveSlot('staging', 'current')
    } catch (error) {
      if (isKept && !existsSync(slotPath('current'))) {
        await moveSlot('previous', 'current').catch(() => {})
        if (served) served = { ...served, folder: slotPath('current') }
      }
      throw error
    }
    diagnostic(LOG, 'INFO', 'ui_updater_activated_ui')
  })
