import { diagnostic, type DiagnosticLevel } from '../../../shared/diagnostics'
import { IPC } from '../../../shared/ipc-channels'
import type {
  ShellUpdateSnapshot,
  UpdateApplyOptions,
  UpdateConfirmation,
  UpdateTrigger,
} from '../../../shared/ipc-records'
import { resolveShellUpdateFeed } from '../../../shared/updates/shell-update-feed'
import { isPackaged } from '../../../shell/application'
import { buildKindStrict } from '../../home/brisel-home'
import { sendEvent } from '../../server/analytics'
import { countRunningTasks } from '../../server/running-tasks'
import { onQuit } from '../../system/app-quit'
import { push } from '../../system/ipc'
import { endsWithin } from '../../system/quit-flush'
import { decideBootShellInstall } from '../update-logic'
import {
  createShellAutoUpdater,
  type ShellAutoUpdater,
  type ShellUpdateFailureReport,
} from './shell-auto-updater'
import { installShell } from './shell-install'
import { openShellUpdateEvidence, type ShellUpdateEvidence } from './shell-update-evidence'
import type { InstallSource } from './shell-update-state'
import { createDefaultShellUpdaterAdapter, updaterVersion } from './updater-adapter'

/** The shell's updater during one launch: when it looks, what it tells, and when it installs. */
const CHECK_INTERVAL_MS = 4 * 3_600_000
/** Often, while something waits: a restart installs just that, and a newer one should take its place. */
const PENDING_REFRESH_INTERVAL_MS = 30 * 60_000
/** A timer may come a moment early, and the next one is half an hour away. */
const TIMER_SLACK_MS = 1000
/** The longest that the loading screen is held for the shell. */
const DEFAULT_BOOT_INSTALL_WINDOW_MS = 10_000

interface Running {
  readonly updater: ShellAutoUpdater
  readonly evidence: ShellUpdateEvidence
  readonly bootWindowMs: number
  readonly countToolsAtWork: () => number
}

export interface ShellAutoUpdateOptions {
  readonly enabled: boolean
  readonly getMode: () => ShellUpdateSnapshot['mode']
  /** What works in the app itself ends with it, too. */
  readonly countToolsAtWork: () => number
  readonly timings?: {
    readonly bootInstallWindowMs?: number
    readonly installLaunchWindowMs?: number
  }
}

const here = {
  isPackaged,
  platform: process.platform as string,
  buildKind: buildKindStrict,
  createAdapter: createDefaultShellUpdaterAdapter,
}

let running: Running | null = null
let idleSnapshot: ShellUpdateSnapshot = {
  phase: 'disabled',
  mode: 'auto',
  channel: 'preview',
  currentVersion: 'unknown',
  disabledReason: 'not-initialized',
}

const log = (level: DiagnosticLevel, event: string, error?: unknown) =>
  diagnostic('main.shell-auto-update-runtime', level, `shell_updater_${event}`, error)

// --- The beginning ---------------------------------------------------------------------------

export function configureShellAutoUpdate(
  { enabled, getMode, countToolsAtWork, timings = {} }: ShellAutoUpdateOptions,
  system = here,
): ShellUpdateSnapshot {
  const kind = system.buildKind()
  const feed = resolveShellUpdateFeed(kind, system.platform)
  const mode = getMode()
  const currentVersion = updaterVersion()
  if (!enabled || !system.isPackaged || !feed) {
    const channel = kind === 'prod' || kind === 'stable' ? kind : 'preview'
    const reason = system.isPackaged ? 'unsupported-channel-or-platform' : 'not-packaged'
    const disabledReason = enabled ? reason : 'rollout-disabled'
    idleSnapshot = { phase: 'disabled', mode, channel, currentVersion, disabledReason }
    return idleSnapshot
  }
  const evidence = openShellUpdateEvidence({ mode, channel: feed.channel, currentVersion })
  const updater = createShellAutoUpdater({
    adapter: system.createAdapter(mode === 'auto'),
    initialSnapshot: evidence.verdict,
    installLaunchWindowMs: timings.installLaunchWindowMs,
    onSnapshot(snapshot) {
      evidence.note(snapshot)
      push(IPC.SHELL_UPDATE_STATUS, snapshot)
    },
    onFailure: reportFailure,
  })
  const bootWindowMs = timings.bootInstallWindowMs ?? DEFAULT_BOOT_INSTALL_WINDOW_MS
  running = { updater, evidence, bootWindowMs, countToolsAtWork }
  log('INFO', 'configured_feed_mode')
  return evidence.verdict
}

/** Codes and versions alone: a feed that keeps failing shows without anybody's words. */
function reportFailure(report: ShellUpdateFailureReport): void {
  log('ERROR', 'failed_trigger_recoverable_on', report.error)
  sendEvent('VEKKOAPP_SHELL_UPDATE_FAILED', {
    phase: report.phase,
    code: report.code,
    trigger: report.trigger ?? 'unknown',
    channel: report.channel,
    recoverable: String(report.recoverable),
    pending_update: String(report.targetVersion !== undefined),
    current_version: report.currentVersion,
    target_version: report.targetVersion ?? 'none',
  })
}

// --- What the page and the orchestrator ask --------------------------------------------------

export const getShellAutoUpdateSnapshot = (): ShellUpdateSnapshot =>
  running?.updater.getSnapshot() ?? idleSnapshot

export async function checkShellAutoUpdate(trigger: UpdateTrigger): Promise<ShellUpdateSnapshot> {
  await running?.updater.check(trigger)
  return getShellAutoUpdateSnapshot()
}

export async function downloadShellAutoUpdate(): Promise<ShellUpdateSnapshot> {
  await running?.updater.download()
  return getShellAutoUpdateSnapshot()
}

const installShellAutoUpdate = async (source: InstallSource): Promise<boolean> =>
  running !== null && installShell(running.updater, source)

async function countWork({ countToolsAtWork }: Running): Promise<number | null> {
  const tasks = await countRunningTasks()
  return tasks === null ? null : tasks + countToolsAtWork()
}

/** Asks back where running tasks would end. True when the app is quitting for the installer. */
export async function requestShellInstall({ force }: UpdateApplyOptions = {}): Promise<
  UpdateConfirmation | boolean
> {
  if (!running || getShellAutoUpdateSnapshot().phase !== 'ready-to-install') return false
  const runningTasks = force === true ? 0 : await countWork(running)
  return runningTasks === 0 ? installShellAutoUpdate('user') : { confirm: true, runningTasks }
}

// --- When it looks by itself -----------------------------------------------------------------

/**
 * Looks for a new shell once the page is ready, and from then on. Resolves when the loading screen need no
 * longer wait for the shell.
 * @param otaBootSettled the start's other updates are in place: an install would cut them off
 */
export async function startShellAutoUpdatePolling(
  rendererReady: Promise<void>,
  otaBootSettled: Promise<void> = Promise.resolve(),
): Promise<void> {
  if (!running) return
  const { evidence, bootWindowMs } = running
  await rendererReady
  void attempt('boot_check_failed', () => checkShellAutoUpdate('boot'))
  schedulePeriodicChecks()
  if (evidence.strandedTarget === undefined) return
  const startedAt = Date.now()
  const isAnswered = await waitForSnapshot(running.updater, bootCheckAnswered, bootWindowMs)
  // Found in the cache, and written down anew. Otherwise the next start has nothing to wait for.
  if (getShellAutoUpdateSnapshot().phase !== 'ready-to-install') evidence.clear()
  if (!isAnswered) return
  const leftMs = Math.max(0, bootWindowMs - (Date.now() - startedAt))
  await otaBootSettled
  await endsWithin(installStrandedShellUpdate(running), leftMs)
}

/** A download from the cache tells of no progress: it is about to end. */
const bootCheckAnswered = ({ phase, bytesTransferred }: ShellUpdateSnapshot): boolean =>
  phase === 'downloading' ? bytesTransferred === true : phase !== 'checking'

function waitForSnapshot(
  updater: ShellAutoUpdater,
  isAwaited: (snapshot: ShellUpdateSnapshot) => boolean,
  timeoutMs: number,
): Promise<boolean> {
  let off = () => {}
  const seen = new Promise<void>((resolve) => {
    off = updater.subscribe((snapshot) => isAwaited(snapshot) && resolve())
  })
  return endsWithin(seen, timeoutMs).finally(off)
}

async function installStrandedShellUpdate({ evidence }: Running): Promise<void> {
  const { phase, mode, bytesTransferred, targetVersion } = getShellAutoUpdateSnapshot()
  const priorAttemptTarget = evidence.priorBootTarget()
  const isDue = decideBootShellInstall({
    phase,
    mode,
    bytesTransferred,
    targetVersion,
    priorAttemptTarget,
  })
  // Without its record, one that fails would be tried at every start.
  if (!isDue || !targetVersion || !evidence.markBootInstall(targetVersion)) return
  log('INFO', 'installing_downloaded_by_an_earlier_launch')
  await attempt('stranded_install_failed', () => installShellAutoUpdate('boot'))
}

function schedulePeriodicChecks(): void {
  let lastCheckAt = Date.now()
  const timer = setInterval(() => {
    const { phase } = getShellAutoUpdateSnapshot()
    if (Date.now() - lastCheckAt < periodicCheckIntervalFor(phase) - TIMER_SLACK_MS) return
    lastCheckAt = Date.now()
    void attempt('periodic_check_failed', () => checkShellAutoUpdate('periodic'))
  }, PENDING_REFRESH_INTERVAL_MS).unref()
  onQuit(() => clearInterval(timer))
}

/** Checks also end what hangs, so they come often while something is under way. */
const periodicCheckIntervalFor = (phase: ShellUpdateSnapshot['phase']): number =>
  ['ready-to-install', 'checking', 'downloading', 'installing'].includes(phase)
    ? PENDING_REFRESH_INTERVAL_MS
    : CHECK_INTERVAL_MS

async function attempt(event: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    log('ERROR', event, error)
  }
}
