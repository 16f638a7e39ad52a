/** The one update that the page speaks of, and the words that every place has for it. */
import { englishApp } from '../i18n/english'
import type { Translate } from '../i18n/translate'
import type { ShellUpdatePhase, ShellUpdateSnapshot, UiUpdateStatus } from '../ipc-records'

type T = Translate<'app'>

/** The phases in which the shell's own updater has something to say. */
export const SHELL_AUTO_BANNER_PHASES: ReadonlySet<ShellUpdatePhase> = new Set<ShellUpdatePhase>([
  'available',
  'downloading',
  'ready-to-install',
  'installing',
  'failed',
])

/** A check that came to no answer. No update is lost by it, and nobody can do anything. */
const CHECK_ONLY_FAILURE_CODES: ReadonlySet<string | undefined> = new Set(['check-stalled'])

/** What the page knows of a newer page. The page itself adds that applying it failed. */
export type PageUpdate = UiUpdateStatus | { readonly phase: 'error'; readonly version?: string }

/** A newer installer, which the person has not put away. */
export interface ManualShellUpdate {
  readonly version: string
  /** It is a Debian package. */
  readonly debInstaller?: boolean
}

interface UpdateStates {
  readonly shellAuto?: ShellUpdateSnapshot | null
  readonly shellManual?: ManualShellUpdate | null
  readonly ota?: PageUpdate | null
}

export interface UpdateBanner {
  readonly kind: 'shell-auto' | 'shell-manual' | 'ota-ready' | 'ota-error'
  readonly tone: 'progress' | 'ready' | 'error'
  readonly title: string
  readonly actionLabel: string | null
  readonly action: 'shell-auto' | 'download-installer' | 'apply-ota' | null
  readonly disabled: boolean
  readonly dismissible: boolean
  readonly version?: string
  readonly hint?: string
  readonly debInstaller?: boolean
}

const versionValues = (version = '') => ({ version, hasVersion: version ? 'yes' : 'no' }) as const

/** Whether the shell's updater comes before all others. A failure does only if it found an update. */
export function shellAutoOwnsBanner(snapshot: ShellUpdateSnapshot | null | undefined): boolean {
  if (!snapshot || !SHELL_AUTO_BANNER_PHASES.has(snapshot.phase)) return false
  return snapshot.phase !== 'failed' || Boolean(snapshot.targetVersion)
}

export function abortedInstallHint(message: string | undefined, t: T = englishApp): string {
  // The sentence around it has a full stop of its own.
  const reason = message?.trim().replace(/[.。]$/, '')
  return reason ? t('updateBanner.abortedHintReason', { reason }) : t('updateBanner.abortedHint')
}

/** Versions come from a file that nobody signs, and this one goes into a command line. */
const CLEAN_VERSION = /^[\d.]+(?:-\d+-g[\da-f]+)?$/

/** Names the package that was just downloaded, and not every older one that lies beside it. */
export function debInstallStep(version?: string | null, t: T = englishApp): string {
  const clean = version && CLEAN_VERSION.test(version) ? version : ''
  const command = `sudo apt install ./verdile-brisel-${clean}*.deb`
  return t('updateBanner.debInstallStep', { command })
}

/** Reads what is done, not what was pressed: a restart that the person calls off closes nothing. */
export const restartUnderway = ({ ota, shellAuto }: Omit<UpdateStates, 'shellManual'>): boolean =>
  ota?.phase === 'downloading' || ota?.phase === 'reloading' || shellAuto?.phase === 'installing'

export function deriveUpdateBanner(
  { shellAuto, shellManual, ota }: UpdateStates,
  t: T = englishApp,
): UpdateBanner | null {
  if (shellAuto && shellAutoOwnsBanner(shellAuto)) return shellAutoBanner(shellAuto, t)
  if (shellManual) {
    const { version, debInstaller = false } = shellManual
    return {
      kind: 'shell-manual',
      tone: 'ready',
      title: t('updateBanner.newVersion', versionValues(version)),
      actionLabel: t('updateBanner.download'),
      action: 'download-installer',
      disabled: false,
      dismissible: true,
      version,
      debInstaller,
    }
  }
  if (ota?.phase === 'available' || ota?.phase === 'error') return pageBanner(ota, t)
  const isSilent = !shellAuto?.targetVersion && CHECK_ONLY_FAILURE_CODES.has(shellAuto?.errorCode)
  return shellAuto?.phase === 'failed' && !isSilent ? shellAutoBanner(shellAuto, t) : null
}

function pageBanner(
  { phase, version }: { readonly phase: 'available' | 'error'; readonly version?: string },
  t: T,
): UpdateBanner {
  const values = versionValues(version)
  const common = { action: 'apply-ota', disabled: false, dismissible: false, version } as const
  return phase === 'available'
    ? {
        ...common,
        kind: 'ota-ready',
        tone: 'ready',
        title: t('updateBanner.readyVersion', values),
        actionLabel: t('updateBanner.restart'),
        hint: t('updateBanner.otaHint', values),
      }
    : {
        ...common,
        kind: 'ota-error',
        tone: 'error',
        title: t('updateBanner.otaFailed', values),
        actionLabel: t('updateBanner.tryAgain'),
      }
}

function shellAutoBanner(snapshot: ShellUpdateSnapshot, t: T): UpdateBanner {
  const banner = (
    tone: UpdateBanner['tone'],
    title: string,
    actionLabel: string | null,
    hint?: string,
  ): UpdateBanner => ({
    kind: 'shell-auto',
    tone,
    title,
    actionLabel,
    action: actionLabel === null ? null : 'shell-auto',
    disabled: actionLabel === null,
    dismissible: false,
    ...(hint !== undefined && { hint }),
  })
  switch (snapshot.phase) {
    case 'downloading': {
      const percent = snapshot.progress && Math.round(snapshot.progress.percent)
      const title =
        percent === undefined
          ? t('updateBanner.downloading')
          : t('updateBanner.downloadingPercent', { percent })
      return banner('progress', title, null)
    }
    case 'installing':
      return banner('progress', t('updateBanner.installing'), null)
    case 'ready-to-install': {
      if (snapshot.errorCode) {
        const hint = abortedInstallHint(snapshot.errorMessage, t)
        return banner('error', t('updateBanner.restartFailed'), t('updateBanner.tryAgain'), hint)
      }
      // Only this mode installs by itself when the app quits.
      const isAuto = snapshot.mode === 'auto'
      const hint = isAuto ? t('updateBanner.readyAutoHint', versionValues()) : undefined
      return banner('ready', t('updateBanner.ready'), t('updateBanner.restartNow'), hint)
    }
    case 'failed': {
      const label = t(snapshot.recoverable ? 'updateBanner.retry' : 'updateBanner.download')
      return banner('error', t('updateBanner.appUpdateFailed'), label)
    }
    case 'available':
    case 'disabled':
    case 'idle':
    case 'checking':
    case 'complete':
      return banner('ready', t('updateBanner.appVersionAvailable'), t('updateBanner.download'))
  }
}
