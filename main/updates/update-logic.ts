/** What the updaters decide, from what others have found out. Nothing here looks or acts. */
import type {
  ShellUpdatePhase,
  ShellUpdateSnapshot,
  UpdateCheckResult,
} from '../../shared/ipc-records'
import { isRecord, isText, parseRecord } from '../../shared/json'
import type { BuildKind } from '../../shared/updates/channels'
import { SHELL_DOWNLOADS_BASE } from '../../shared/updates/release-feed'
import { compareCalVer, newestCalVer, parseCalVer } from '../../shared/updates/version'

type UpdateMode = ShellUpdateSnapshot['mode']
/** Absent where nobody could tell. */
type Version = string | null | undefined

// --- What is applied, and what is told -------------------------------------------------------

export interface UpdateApplyDecision {
  readonly applyServer: boolean
  readonly applyUi: boolean
}

/**
 * Updates are applied by themselves at the start alone. A server that is down is the exception: the newer
 * one may be what mends it. A step back to the stable stream is never shown, so it waits for a start.
 */
export function decideUpdateApply(found: {
  readonly serverUpdateAvailable: boolean
  readonly uiUpdateAvailable: boolean
  readonly serverDown: boolean
  readonly isBootCheck: boolean
  readonly mode: UpdateMode
  readonly repairOnly: boolean
}): UpdateApplyDecision {
  const byItself = found.isBootCheck && found.mode === 'auto'
  const isServerDue = found.repairOnly ? found.isBootCheck : found.serverDown || byItself
  return {
    applyServer: found.serverUpdateAvailable && isServerDue,
    applyUi: found.uiUpdateAvailable && byItself,
  }
}

/** Sums up what the three updaters found. An update that one has counts more than another's failure. */
export function summarizeUpdateCheck({
  ui,
  server,
  shell,
}: {
  readonly ui: {
    readonly updateAvailable: boolean
    readonly newVersion?: string
    readonly error?: boolean
  }
  readonly server: {
    readonly updateAvailable: boolean
    readonly latestVersion?: string
    readonly component?: string
    readonly error?: boolean
  }
  readonly shell?: {
    readonly updateAvailable: boolean
    readonly version?: string
    readonly downloadUrl?: string | null
  }
}): UpdateCheckResult {
  const uiUpdateAvailable = ui.updateAvailable
  const serverUpdateAvailable = server.updateAvailable
  const shellUpdateAvailable = shell?.updateAvailable ?? false
  const updateAvailable = uiUpdateAvailable || serverUpdateAvailable || shellUpdateAvailable
  const uiFailed = ui.error ?? false
  const serverFailed = server.error ?? false
  const ok = updateAvailable || !(uiFailed || serverFailed)
  return {
    ok,
    offline: !ok && uiFailed && serverFailed,
    updateAvailable,
    uiUpdateAvailable,
    serverUpdateAvailable,
    shellUpdateAvailable,
    ...(uiUpdateAvailable && ui.newVersion && { uiVersion: ui.newVersion }),
    ...(serverUpdateAvailable && server.latestVersion && { serverVersion: server.latestVersion }),
    ...(serverUpdateAvailable && server.component && { serverComponent: server.component }),
    ...(shellUpdateAvailable && shell?.version && { shellVersion: shell.version }),
    ...(shellUpdateAvailable && shell?.downloadUrl && { shellDownloadUrl: shell.downloadUrl }),
  }
}

// --- The page --------------------------------------------------------------------------------

const ON = ['on', 'enable', '1', 'true']
const OFF = ['off', 'disable', '0', 'false']

/** Testers of a staging build must see the page of their own branch. */
export function otaUiEnabled(build: {
  readonly buildKind: BuildKind | null
  readonly envOverride: string | undefined
}): boolean {
  const wish = build.envOverride?.trim().toLowerCase() ?? ''
  if (ON.includes(wish)) return true
  return !OFF.includes(wish) && build.buildKind === 'prod'
}

function isNewer(version: Version, than: Version): boolean {
  const [one, other] = [parseCalVer(version), parseCalVer(than)]
  return one !== null && other !== null && compareCalVer(one, other) > 0
}

/** Whether a page in the cache goes before the one that ships with the app. */
export const otaCacheIsFresh = (cached: Version, builtIn: Version): boolean =>
  isNewer(cached, builtIn)

/** Whether a release is worth its download. A manifest that went backwards offers nothing. */
export function uiUpdateIsNewer(offered: Version, builtIn: Version, cached: Version): boolean {
  const release = parseCalVer(offered)
  if (release === null) return false
  const installed = newestCalVer([builtIn ?? null, cached ?? null])
  return installed === null || compareCalVer(release, installed) > 0
}

/** Why a page must wait for another server, or null. A floor that can't be checked holds it back. */
export function uiServerCompatSkipReason(page: {
  readonly minServerVersion: Version
  readonly serverVersion: string | null
}): string | null {
  const floor = page.minServerVersion?.trim()
  if (!floor) return null
  const lowest = parseCalVer(floor)
  if (lowest === null) return `invalid min_server_version "${floor}"`
  const running = parseCalVer(page.serverVersion)
  if (running === null) return `server version unknown (need >= ${floor})`
  return compareCalVer(running, lowest) < 0
    ? `server ${page.serverVersion} < required ${floor}`
    : null
}

/** What `latest.json` says. Only what its signature covers may decide over a page. */
export interface UIManifest {
  readonly version: string
  readonly url: string
  readonly sha256: string
  readonly minServerVersion?: string
  readonly shellVersion?: string
  readonly signed?: string
  readonly signature?: string
}

export function parseUiManifest(body: string): UIManifest | null {
  const record = parseRecord(body)
  if (record === null) return null
  const { version, url, sha256, signed, signature, shell } = record
  if (!isText(version) || !isText(url) || !isText(sha256)) return null
  if (!/^[\da-f]{64}$/i.test(sha256)) return null
  // Who means no floor leaves it out: a broken one must not read as none.
  const floor = record['minServerVersion'] ?? record['min_server_version'] ?? null
  if (floor !== null && !isText(floor)) return null
  const shellVersion =
    record['shellVersion'] ?? record['shell_version'] ?? (isRecord(shell) ? shell['version'] : null)
  return {
    version,
    url,
    sha256,
    ...(floor !== null && { minServerVersion: floor }),
    ...(isText(shellVersion) && { shellVersion }),
    ...(isText(signed) && { signed }),
    ...(isText(signature) && { signature }),
  }
}

// --- The shell -------------------------------------------------------------------------------

export const shellUpdateIsNewer = (latest: Version, installed: Version): boolean =>
  isNewer(latest, installed)

/** Whether a shell update is on its way, so that nobody may be told that all is up to date. */
export const shellAutoUpdateIsActive = (phase: ShellUpdatePhase): boolean =>
  phase === 'available' || phase === 'downloading' || phase === 'ready-to-install'

/** Whether people are sent to the installer: only where the shell will not update itself. */
export const shellManualNoticeIsFallback = (
  phase: ShellUpdatePhase,
  recoverable: boolean | undefined,
): boolean => phase === 'disabled' || (phase === 'failed' && recoverable === false)

const SLOTS: Readonly<Partial<Record<BuildKind, string>>> = { prod: 'latest', stable: 'staging' }
const DEBIAN_NAMES: Readonly<Record<string, string>> = { x64: 'amd64', arm64: 'arm64' }

/** Where the installer for this machine lies, or null where there is none. */
export function shellDownloadUrl(
  platform: string,
  buildKind: BuildKind,
  arch: string,
): string | null {
  const slot = SLOTS[buildKind]
  if (!slot) return null
  const file = `verdile-brisel-${slot}`
  if (platform === 'darwin') return `${SHELL_DOWNLOADS_BASE}/mac/${file}.pkg`
  if (platform === 'win32') return `${SHELL_DOWNLOADS_BASE}/windows/${file}.exe`
  const name = DEBIAN_NAMES[arch]
  return platform === 'linux' && name ? `${SHELL_DOWNLOADS_BASE}/linux-${name}/${file}.deb` : null
}

/**
 * Whether a start installs a shell that an earlier launch downloaded and, since it was killed, never
 * installed. Once for each version: one that fails must not be tried at every start.
 */
export const decideBootShellInstall = (update: {
  readonly phase: ShellUpdatePhase
  readonly mode: UpdateMode
  readonly bytesTransferred: true | undefined
  readonly targetVersion: string | undefined
  readonly priorAttemptTarget: string | undefined
}): boolean =>
  update.phase === 'ready-to-install' &&
  update.mode === 'auto' &&
  !update.bytesTransferred &&
  (!update.priorAttemptTarget || update.priorAttemptTarget !== update.targetVersion)
