/*
 * Tells the page about newer pages, servers and shells, and starts the restarts that install them.
 * Answers come from bridge members where the shell has them; for a shell without `getShellUpdate`,
 * the running version is compared with the release feed instead. Shell offers and updater
 * snapshots, whether pushed or asked for, go through the `shellUpdatesCapped` check, so that a
 * macOS too old for the newest shell is not offered it. That check is asynchronous, which is why
 * the two subscriptions guard against late delivery.
 */
import { diagnostic } from '../../../shared/diagnostics'
import type {
  ShellUpdateSnapshot,
  UiUpdateStatus,
  UpdateCheckResult,
  UpdateJournalEntry,
} from '../../../shared/ipc-records'
import { asRecord, isRecord } from '../../../shared/json'
import { assessShellSupport, type ShellSupportVerdict } from '../../../shared/updates/shell-support'
import { compareCalVer, parseCalVer } from '../../../shared/updates/version'
import { ask, isDesktop, isWeb, member, nothing } from './bridge'
import { getVersionInfo } from './desktop'
import {
  callWithConfirmation,
  type RestartOptions,
  type RestartOutcome,
} from './restart-confirmation'
import { fetchLatestShellVersion, readMacosMajor, shellUpdatesCapped } from './shell-feed'

const SCOPE = 'renderer.platform.host'

/** A newer shell than the running one. */
export interface ShellOffer {
  readonly version: string
  readonly currentVersion: string
  readonly downloadUrl?: string
}

const NO_SHELL_UPDATER: ShellUpdateSnapshot = {
  phase: 'disabled',
  mode: 'manual',
  channel: 'preview',
  currentVersion: '',
  disabledReason: 'unavailable',
}

const NOTHING_FOUND: UpdateCheckResult = {
  ok: true,
  offline: false,
  updateAvailable: false,
  uiUpdateAvailable: false,
  serverUpdateAvailable: false,
  shellUpdateAvailable: false,
}

/**
 * The phase alone is replaced; mode, versions and the other fields stay as the shell reported
 * them.
 */
async function capped(snapshot: ShellUpdateSnapshot): Promise<ShellUpdateSnapshot> {
  return (await shellUpdatesCapped()) ? { ...snapshot, phase: 'idle' } : snapshot
}

/** Found while the page was starting: whoever listens only then has to hear of it. */
let offered: UiUpdateStatus | null = null

/**
 * Passes statuses on at once, except shell offers, which wait for the macOS check and can
 * therefore arrive after a status that was pushed later. The returned function ends the
 * subscription and also silences an offer still waiting.
 */
function onUpdateStatus(listener: (status: UiUpdateStatus) => void): () => void {
  const subscribe = member('onUpdateStatus')
  if (!subscribe) return nothing
  // The replay happens before subscribing, and synchronously, so the listener must be ready to run
  // before this function returns.
  if (offered) listener(offered)
  let active = true
  const offerShell = async (status: UiUpdateStatus) => {
    // `active` is read after the wait, so that unsubscribing in the meantime counts.
    if (!(await shellUpdatesCapped()) && active) listener(status)
  }
  const end = subscribe((status) => {
    if (status.phase !== 'shell-available') {
      // "available" is remembered for later listeners and any other phase here forgets it, so that
      // an offer is not replayed once a reload has begun. Shell offers leave the memory untouched.
      offered = status.phase === 'available' ? status : null
      listener(status)
    } else {
      offerShell(status).catch((error: unknown) =>
        diagnostic(SCOPE, 'WARNING', 'host_update_status_callback_failed', error),
      )
    }
  })
  return () => {
    active = false
    end?.()
  }
}

function onShellAutoUpdate(listener: (snapshot: ShellUpdateSnapshot) => void): () => void {
  const subscribe = member('onShellAutoUpdate')
  if (!subscribe) return nothing
  let active = true
  // Each waits for the one before it: a late "downloading" must not follow "ready-to-install".
  let delivered = Promise.resolve()
  const end = subscribe((snapshot) => {
    // The `catch` belongs inside the chain: a rejected `delivered` would make every later `then`
    // skip its callback, and one throwing listener would end all deliveries.
    delivered = delivered
      .then(async () => {
        const shown = await capped(snapshot)
        if (active) listener(shown)
      })
      .catch((error: unknown) =>
        diagnostic(SCOPE, 'WARNING', 'host_shell_auto_update_callback_failed', error),
      )
  })
  return () => {
    active = false
    end?.()
  }
}

async function checkForUpdates(): Promise<UpdateCheckResult> {
  const check = member('checkForUpdate')
  const answer: unknown = await check?.()
  // An `ok` field marks the full summary, which is used as it stands. Anything else, also no
  // answer at all, is read as the older form and completed with a shell offer looked up here.
  const current = isRecord(answer) && 'ok' in answer
  const found = current
    ? (answer as unknown as UpdateCheckResult)
    : withShellOffer(
        summaryOfOlderShell(answer),
        isWeb ? null : await getShellUpdate({ fresh: true }),
      )
  // Needed for the full summary, which the shell filled in without this check.
  return isDesktop && (await shellUpdatesCapped()) ? withoutShell(found) : found
}

/** Older shells looked for a newer page alone. */
function summaryOfOlderShell(answer: unknown): UpdateCheckResult {
  // The older `updateAvailable` spoke of the page, so it sets both the overall flag and the page's
  // own.
  const { updateAvailable, newVersion } = asRecord(answer)
  const uiUpdateAvailable = Boolean(updateAvailable)
  return {
    ...NOTHING_FOUND,
    updateAvailable: uiUpdateAvailable,
    uiUpdateAvailable,
    ...(typeof newVersion === 'string' && { uiVersion: newVersion }),
  }
}

const withShellOffer = (found: UpdateCheckResult, offer: ShellOffer | null): UpdateCheckResult =>
  offer
    ? {
        ...found,
        updateAvailable: true,
        shellUpdateAvailable: true,
        shellVersion: offer.version,
        ...(offer.downloadUrl && { shellDownloadUrl: offer.downloadUrl }),
      }
    : found

function withoutShell(found: UpdateCheckResult): UpdateCheckResult {
  const { shellVersion: _version, shellDownloadUrl: _address, ...rest } = found
  // Worked out again, since the old value may have been true for the shell alone: with page and
  // server both false it becomes false.
  const updateAvailable = found.uiUpdateAvailable || found.serverUpdateAvailable
  return { ...rest, shellUpdateAvailable: false, updateAvailable }
}

/**
 * `fresh` matters just where the shell has no `getShellUpdate` and the feed is asked; it then
 * bypasses the cached answer.
 */
async function getShellUpdate({ fresh = false } = {}): Promise<ShellOffer | null> {
  if (isWeb || (await shellUpdatesCapped())) return null
  const askShell = member('getShellUpdate')
  if (!askShell) return offerFromFeed(fresh)
  const answer = await askShell()
  if (!answer.available || !answer.latestVersion) return null
  const { latestVersion: version, currentVersion, downloadUrl } = answer
  return { version, currentVersion, ...(downloadUrl && { downloadUrl }) }
}

async function offerFromFeed(fresh: boolean): Promise<ShellOffer | null> {
  const version = await fetchLatestShellVersion(fresh)
  const currentVersion = await runningShell()
  const latest = parseCalVer(version)
  const running = parseCalVer(currentVersion)
  // An equal or older feed version is no offer, nor is one where either side can't be parsed. With
  // 2.26.10.1.1 running, 2.26.10.15.1 is offered.
  if (!version || !latest || !running || compareCalVer(latest, running) <= 0) return null
  return { version, currentVersion }
}

const runningShell = (): Promise<string> =>
  getVersionInfo().then(
    (info) => info.app,
    () => '',
  )

/** Whether the shell around this page is still supported. Null where that cannot be told. */
async function getShellSupport(): Promise<ShellSupportVerdict | null> {
  if (isWeb) return null
  try {
    const { app, source, buildKind } = await getVersionInfo()
    // A page whose source is "web" has no shell version to compare, so the feed is not asked.
    const latestShellVersion = source === 'web' ? null : await fetchLatestShellVersion()
    if (!latestShellVersion) return null
    const macosMajor = await readMacosMajor()
    return assessShellSupport({
      shellVersion: app,
      latestShellVersion,
      source,
      buildKind,
      macosMajor,
    })
  } catch {
    return null
  }
}

/**
 * Without an updater in the shell, these three answer with a disabled snapshot, so callers need no
 * separate case for it.
 */
const getSnapshot = ask('getShellAutoUpdate', () => NO_SHELL_UPDATER)
const checkSnapshot = ask('checkShellAutoUpdate', () => NO_SHELL_UPDATER)
const downloadSnapshot = ask('downloadShellAutoUpdate', () => NO_SHELL_UPDATER)
const drain = ask('drainUpdateJournal', () => [])
const acknowledge = ask('ackUpdateJournal', nothing)

/** The newest page, server and shell. */
export const updates = {
  onUpdateStatus,
  applyUpdate: (options?: RestartOptions): Promise<RestartOutcome> =>
    callWithConfirmation(
      ask('applyUpdate', () => false),
      options,
    ),
  drainUpdateJournal: async (): Promise<readonly UpdateJournalEntry[]> => {
    const entries: unknown = await drain()
    // `drain` may bring back something other than a list; callers still get one they can iterate.
    return Array.isArray(entries) ? entries : []
  },
  ackUpdateJournal: async (ids: readonly string[]): Promise<void> => {
    // With nothing to acknowledge, the bridge is left alone.
    if (ids.length > 0) await acknowledge(ids)
  },
  checkForUpdates,
  getShellUpdate,
  getShellSupport,
  // Capped like the pushed snapshots, so that asking and listening tell the same story.
  getShellAutoUpdate: async () => capped(await getSnapshot()),
  onShellAutoUpdate,
  checkShellAutoUpdate: async () => capped(await checkSnapshot()),
  downloadShellAutoUpdate: async () => capped(await downloadSnapshot()),
  installShellAutoUpdate: (options?: RestartOptions): Promise<RestartOutcome> =>
    callWithConfirmation(
      ask('installShellAutoUpdate', () => false),
      options,
    ),
}
