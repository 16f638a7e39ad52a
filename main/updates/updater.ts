/**
 * Keeps the server and the page current, and tells people only of what waits for them. What is found at a start
 * is in place before they see their work; later nothing changes under their hands.
 */
import type {
  ShellInstallerCheck,
  ShellUpdateSnapshot,
  UpdateApplyOptions,
  UpdateCheckResult,
  UpdateConfirmation,
} from '../../shared/ipc-records'
import { getAppDisplayVersion } from '../home/app-version'
import { buildKindStrict } from '../home/brisel-home'
import { type Applying, applyUpdates, log, settleConstrainedCache } from './apply-updates'
import type { UiCheckResult } from './page/ui-updater'
import type { ServerUpdateCheck } from './server/server-updater'
import {
  decideUpdateApply,
  shellAutoUpdateIsActive,
  shellDownloadUrl,
  shellManualNoticeIsFallback,
  shellUpdateIsNewer,
  summarizeUpdateCheck,
} from './update-logic'

/** A confirmed restart uses the check that the question interrupted, unless people took longer than this. */
const APPLY_SERVER_CHECK_REUSE_MS = 60_000

export interface UpdaterSurroundings extends Applying {
  readonly getMode: () => ShellUpdateSnapshot['mode']
  readonly shell: {
    readonly getSnapshot: () => ShellUpdateSnapshot
    readonly check: () => Promise<ShellUpdateSnapshot>
  }
}

export interface Updater {
  readonly check: () => Promise<UpdateCheckResult>
  /** Asks back where running tasks would end. True when something newer is in place. */
  readonly apply: (options?: UpdateApplyOptions) => Promise<UpdateConfirmation | boolean>
  readonly getShellOffer: () => ShellInstallerCheck
  /** At a start what is found is applied; later it is offered. */
  readonly poll: (isBootCheck: boolean) => Promise<void>
  readonly settleCache: () => Promise<void>
}

/** This build takes no newer page or server. It says so, and never that everything is up to date. */
const NOT_CHECKED: UpdateCheckResult = {
  ok: false,
  offline: false,
  updateAvailable: false,
  uiUpdateAvailable: false,
  serverUpdateAvailable: false,
  shellUpdateAvailable: false,
}
const NO_INSTALLER: ShellInstallerCheck = { available: false }
const NO_PAGE: UiCheckResult = { updateAvailable: false, applied: false }

/** A step back to the stable stream is no offer: it happens at a start, and nobody is told. */
const isOffered = ({ updateAvailable, repair }: ServerUpdateCheck): boolean =>
  updateAvailable && !repair

export function createUpdater(outside: UpdaterSurroundings): Updater {
  const { page, server, shell, tell } = outside
  let shellOffer = NO_INSTALLER
  let pageOffer: string | null = null
  let lastServerCheck: { readonly result: ServerUpdateCheck; readonly at: number } | null = null

  async function checkServer(): Promise<ServerUpdateCheck> {
    const result = await server.checkForServerUpdate()
    lastServerCheck = { result, at: Date.now() }
    return result
  }

  async function checkPage(): Promise<UiCheckResult> {
    const found = await page.checkForUIUpdate()
    pageOffer = found.updateAvailable ? (found.newVersion ?? '') : null
    return found
  }

  async function apply(request: Omit<Parameters<typeof applyUpdates>[1], 'offer'>) {
    const offer = pageOffer
    const isDone = await applyUpdates(outside, { ...request, offer })
    // One offer, one attempt, one entry in the journal.
    if (request.applyUi) pageOffer = null
    return isDone
  }

  /** Only releases have an installer, and a broken manifest offers none. */
  async function findInstaller(): Promise<ShellInstallerCheck> {
    if (buildKindStrict() !== 'prod') return NO_INSTALLER
    const latestVersion = (await page.fetchManifest())?.shellVersion
    const currentVersion = getAppDisplayVersion()
    if (!latestVersion || !shellUpdateIsNewer(latestVersion, currentVersion)) return NO_INSTALLER
    const downloadUrl = shellDownloadUrl(process.platform, 'prod', process.arch)
    return { available: true, currentVersion, latestVersion, downloadUrl }
  }

  /** People fetch an installer themselves only where the shell can't. */
  async function offerInstaller(): Promise<void> {
    const { phase, recoverable } = shell.getSnapshot()
    if (!shellManualNoticeIsFallback(phase, recoverable)) return
    shellOffer = await findInstaller().catch(() => NO_INSTALLER)
    if (!shellOffer.available) return
    log('INFO', 'shell_update_available')
    const { latestVersion: version, currentVersion, downloadUrl } = shellOffer
    const address = downloadUrl === null ? {} : { downloadUrl }
    tell({ phase: 'shell-available', version, currentVersion, ...address })
  }

  async function poll(isBootCheck: boolean): Promise<void> {
    const isReachable = await page.hasInternet()
    if (!isReachable) log('INFO', 'manifest_host_unreachable_checking_server_only')
    const [foundPage, foundServer] = await Promise.all([
      isReachable ? checkPage() : NO_PAGE,
      checkServer(),
    ])
    if (!isReachable) pageOffer = null
    if (isReachable) await offerInstaller()
    if (!foundPage.updateAvailable && !foundServer.updateAvailable) {
      log('INFO', 'everything_up_to_date')
      return
    }
    if (foundPage.updateAvailable) log('INFO', 'ui_update_available')
    if (foundServer.updateAvailable) log('INFO', 'server_update')
    // A page that waits for a newer server gets its chance right behind it.
    const isWaiting = !foundPage.updateAvailable && foundPage.skippedReason !== undefined
    if (isWaiting) log('INFO', 'ui_deferred_for_compat_will_retry_after_the_server_update')
    const isServerDown = !server.isServerRunning()
    const decision = decideUpdateApply({
      serverUpdateAvailable: foundServer.updateAvailable,
      uiUpdateAvailable: foundPage.updateAvailable || isWaiting,
      serverDown: isServerDown,
      isBootCheck,
      mode: outside.getMode(),
      repairOnly: foundServer.repair ?? false,
    })
    if (decision.applyServer && isServerDown) {
      log('INFO', 'server_is_down_applying_server_update_to_recover')
    }
    if (decision.applyServer || decision.applyUi) {
      await apply({ ...decision, trigger: isBootCheck ? 'boot' : 'periodic' })
    } else offer(foundPage, foundServer)
  }

  function offer(foundPage: UiCheckResult, foundServer: ServerUpdateCheck): void {
    const { latestVersion: serverVersion, component: serverComponent } = foundServer
    const serverUpdate = isOffered(foundServer)
    if (!foundPage.updateAvailable && !serverUpdate) {
      log('INFO', 'stream_repair_pending_applies_at_the_next_boot_not_surfaced_mid_session')
      return
    }
    const version = foundPage.newVersion ?? (serverUpdate ? serverVersion : undefined)
    tell({
      phase: 'available',
      serverUpdate,
      ...(version && { version }),
      ...(serverUpdate && serverVersion && { serverVersion }),
      ...(serverUpdate && serverComponent && { serverComponent }),
    })
  }

  async function check(): Promise<UpdateCheckResult> {
    const [ui, foundServer, installer, snapshot] = await Promise.all([
      checkPage(),
      checkServer(),
      findInstaller().catch(() => NO_INSTALLER),
      shell.check().catch(() => null),
    ])
    const summary = summarizeUpdateCheck({
      ui,
      server: { ...foundServer, updateAvailable: isOffered(foundServer) },
      shell: describeShell(installer, snapshot),
    })
    const isOnlyShell = !page.otaEnabled() && server.areServerUpdatesOff()
    return isOnlyShell && !summary.updateAvailable ? NOT_CHECKED : summary
  }

  /** The question comes at once, from what is known: a look at the network may take ten seconds. */
  async function requestApply({ force }: UpdateApplyOptions = {}) {
    const known = lastServerCheck
    let isSettled = force === true
    if (!isSettled && known && isOffered(known.result) && server.isServerRunning()) {
      const question = await askAboutTasks()
      if (question) return question
      isSettled = true
    }
    const isFresh = known !== null && Date.now() - known.at <= APPLY_SERVER_CHECK_REUSE_MS
    const applyServer = isOffered(force === true && isFresh ? known.result : await checkServer())
    // An update that nobody knew of, so nobody was asked.
    const question = applyServer && !isSettled ? await askAboutTasks() : null
    return question ?? apply({ applyServer, applyUi: true, trigger: 'manual' })
  }

  async function askAboutTasks(): Promise<UpdateConfirmation | null> {
    if (!server.isServerRunning()) return null
    const runningTasks = await server.countRunningTasks()
    return runningTasks === 0 ? null : { confirm: true, runningTasks }
  }

  return {
    check,
    apply: requestApply,
    getShellOffer: () => shellOffer,
    poll,
    settleCache: () => settleConstrainedCache(outside),
  }
}

function describeShell(installer: ShellInstallerCheck, snapshot: ShellUpdateSnapshot | null) {
  if (installer.available) {
    const { latestVersion: version, downloadUrl } = installer
    return { updateAvailable: true, version, downloadUrl }
  }
  if (!snapshot || !shellAutoUpdateIsActive(snapshot.phase)) return { updateAvailable: false }
  const { targetVersion } = snapshot
  return { updateAvailable: true, ...(targetVersion && { version: targetVersion }) }
}
