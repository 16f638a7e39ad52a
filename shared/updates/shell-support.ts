/*
 * Judges whether an installed shell is recent enough beside the newest one, and words the notice
 * that follows from it. The assessment turns two version texts and a few facts about the
 * installation into a verdict. Each notice builder takes that verdict and returns null for a
 * status that is not its own, so one verdict gives at most one notice. The notice for a shell that
 * is too old also reads the updater's snapshot to choose its button, so it has to be derived again
 * when the phase changes.
 */
import { englishApp } from '../i18n/english'
import type { Translate } from '../i18n/translate'
import type { ShellUpdateSnapshot } from '../ipc-records'
import { DAY_MS, calverDate, compareCalVer, parseCalVer, type CalVer } from './version'

/** Older shells show one account's data to whoever signs in next, so this floor is hard. */
export const MIN_SUPPORTED_SHELL = '2.26.9.21.1'
/** Spans at least two releases of the shell. The page alone is released far more often. */
export const SUPPORTED_SHELL_WINDOW_DAYS = 14
/** The newest shell does not install on an older macOS. */
export const MIN_MACOS_FOR_LATEST_SHELL = 13

export interface ShellSupportInput {
  readonly source?: string
  /** Older shells tell none. */
  readonly buildKind?: string | null
  readonly shellVersion: string
  readonly latestShellVersion: string
  /**
   * Null or absent skips the check of the system, and the shell is then judged by its age alone.
   */
  readonly macosMajor?: number | null
}

interface ComparedVersions {
  readonly shellVersion: string
  readonly latestShellVersion: string
  readonly daysBehind: number
}
/**
 * The status tells the variants apart. Versions and days exist only where both versions could be
 * compared, so narrow by status before reading them.
 */
export type ShellSupportVerdict =
  | {
      readonly status: 'not-applicable'
      readonly reason:
        | 'web'
        | 'non-prod'
        | 'unparseable-shell'
        | 'untagged-shell'
        | 'unparseable-latest'
    }
  | (ComparedVersions & { readonly status: 'supported' })
  | (ComparedVersions & {
      readonly status: 'too-old'
      readonly reason: 'below-floor' | 'outside-window'
    })
  | (ComparedVersions & {
      readonly status: 'os-capped'
      readonly reason: 'below-floor' | 'behind'
      readonly macosMajor: number
    })

/**
 * Either sign is enough: "2.26.10.1.1-3-gabc" has distance 3 and sha "abc", and a version with a
 * sha but distance 0 counts as well.
 */
const isUntagged = (version: CalVer): boolean => version.distance > 0 || version.sha !== ''

/** Whether the installed shell still goes with this page. Says nothing where a version is unclear. */
export function assessShellSupport(input: ShellSupportInput): ShellSupportVerdict {
  const { source, buildKind, shellVersion, latestShellVersion, macosMajor } = input
  if (source === 'web') return { status: 'not-applicable', reason: 'web' }
  // An empty or missing kind passes on to the version checks. Only a kind that is named and
  // differs from "prod" stops here.
  if (buildKind && buildKind !== 'prod') return { status: 'not-applicable', reason: 'non-prod' }
  const shell = parseCalVer(shellVersion)
  if (!shell) return { status: 'not-applicable', reason: 'unparseable-shell' }
  if (isUntagged(shell)) return { status: 'not-applicable', reason: 'untagged-shell' }
  const latest = parseCalVer(latestShellVersion)
  // A feed version past its tag shares the reason of one that cannot be read, since neither names
  // a release to measure against.
  if (!latest || isUntagged(latest)) {
    return { status: 'not-applicable', reason: 'unparseable-latest' }
  }

  const days = (calverDate(latest).getTime() - calverDate(shell).getTime()) / DAY_MS
  // A shell dated after the feed would give a negative number, which becomes 0. Zero does not mean
  // equal, though: 2.26.10.15.1 against 2.26.10.15.2 is 0 days behind and still older.
  const daysBehind = Math.max(0, Math.round(days))
  const compared = { shellVersion, latestShellVersion, daysBehind }
  // This has to come before the checks of floor and system. Otherwise the newest shell on macOS 12
  // would be reported as capped, though there is nothing newer to install.
  if (compareCalVer(shell, latest) >= 0) return { status: 'supported', ...compared }

  const floor = parseCalVer(MIN_SUPPORTED_SHELL)
  const belowFloor = floor !== null && compareCalVer(shell, floor) < 0
  // The system is looked at before the age, because telling someone to update is no help where the
  // newest shell does not install. Being behind at all is enough here, even by one release of the
  // same day.
  if (typeof macosMajor === 'number' && macosMajor < MIN_MACOS_FOR_LATEST_SHELL) {
    const reason = belowFloor ? 'below-floor' : 'behind'
    return { status: 'os-capped', ...compared, reason, macosMajor }
  }
  if (belowFloor) return { status: 'too-old', ...compared, reason: 'below-floor' }
  // The window includes its last day: 14 days behind is supported, 15 is too old.
  return daysBehind > SUPPORTED_SHELL_WINDOW_DAYS
    ? { status: 'too-old', ...compared, reason: 'outside-window' }
    : { status: 'supported', ...compared }
}

export type ShellUpdateAction = 'install' | 'download' | 'retry' | 'open-download-page'

export interface ShellTooOldNotice {
  readonly title: string
  readonly body: string
  readonly actionLabel: string
  /** Null while the update is under way. */
  readonly action: ShellUpdateAction | null
}

export function deriveShellTooOldNotice(
  verdict: ShellSupportVerdict | null | undefined,
  snapshot: ShellUpdateSnapshot | null | undefined,
  t: Translate<'app'> = englishApp,
): ShellTooOldNotice | null {
  if (verdict?.status !== 'too-old') return null
  // The new names are those of the placeholders in the text.
  const { shellVersion: installed, latestShellVersion: current } = verdict
  return {
    title: t('shellSupport.tooOld.title'),
    body: t('shellSupport.tooOld.body', { installed, current }),
    ...nextStep(snapshot, t),
  }
}

/** The one step that helps at this moment. */
function nextStep(
  snapshot: ShellUpdateSnapshot | null | undefined,
  t: Translate<'app'>,
): Pick<ShellTooOldNotice, 'actionLabel' | 'action'> {
  // Phases that return here have a step or a state of their own. Whatever leaves the switch ends
  // at the download page.
  switch (snapshot?.phase) {
    case 'ready-to-install':
      return { actionLabel: t('shellSupport.tooOld.restartToUpdate'), action: 'install' }
    case 'available':
      return { actionLabel: t('shellSupport.tooOld.downloadUpdate'), action: 'download' }
    case 'checking':
      return { actionLabel: t('shellSupport.tooOld.checking'), action: null }
    case 'downloading': {
      // Without progress the percent stays undefined and the plain label is used. The test is
      // against undefined and not for truth, so 0 still shows as a percentage.
      const percent = snapshot.progress && Math.round(snapshot.progress.percent)
      const actionLabel =
        percent === undefined
          ? t('shellSupport.tooOld.downloading')
          : t('shellSupport.tooOld.downloadingPercent', { percent })
      return { actionLabel, action: null }
    }
    case 'installing':
      return { actionLabel: t('shellSupport.tooOld.installing'), action: null }
    case 'failed':
      if (snapshot.recoverable) {
        return { actionLabel: t('shellSupport.tooOld.retryUpdate'), action: 'retry' }
      }
      // A failure that cannot be retried leaves only the download by hand.
      break
    case 'disabled':
    case 'idle':
    case 'complete':
    case undefined:
  }
  return { actionLabel: t('shellSupport.tooOld.downloadLatest'), action: 'open-download-page' }
}

export interface ShellOsCappedNotice {
  readonly title: string
  readonly body: string
  /** Hidden until the next launch, or for good. */
  readonly dismissal: 'this-launch' | 'once'
}

export function deriveShellOsCappedNotice(
  verdict: ShellSupportVerdict | null | undefined,
  t: Translate<'app'> = englishApp,
): ShellOsCappedNotice | null {
  if (verdict?.status !== 'os-capped') return null
  const minimum = t('shellSupport.osCapped.minimum', { version: MIN_MACOS_FOR_LATEST_SHELL })
  // Below the floor the notice may be hidden for the current launch only. A shell that is merely
  // behind can be dismissed for good.
  if (verdict.reason === 'below-floor') {
    return {
      title: t('shellSupport.osCapped.belowFloorTitle'),
      body: t('shellSupport.osCapped.belowFloorBody', { minimum }),
      dismissal: 'this-launch',
    }
  }
  return {
    title: t('shellSupport.osCapped.title'),
    body: t('shellSupport.osCapped.body', { major: verdict.macosMajor, minimum }),
    dismissal: 'once',
  }
}
