import { englishApp } from './i18n/english'
import type { Translate } from './i18n/translate'
import { STOCK_PRODUCT_NAME } from './product-name'

/** One cap for a server's start. A first one may scan a whole environment; a warm one takes seconds. */
export const SERVER_START_CAP_MS = 180_000

const DEFAULT_PORT = 26_866

/** Why the last start came to nothing. Texts are picked by it, never by an error's wording. */
export type ServerFailureKind =
  | 'timeout'
  | 'exited'
  | 'spawn-error'
  | 'not-installed'
  | 'credential-clear'
  | 'incompatible'

type Text = Translate<'app'>

export interface ExitCodeInput {
  readonly kind: ServerFailureKind | null
  readonly exitCode: number | null
  /** False when the server died by itself, null before it ever went down. */
  readonly stopIntentional: boolean | null
}

export function exitCodeLabel(
  { kind, exitCode, stopIntentional }: ExitCodeInput,
  t: Text = englishApp,
): string {
  // The app ended that server itself, so its code says nothing.
  if (kind === 'timeout') return t('serverStatus.exitCode.stillStarting')
  if (kind === 'incompatible') return t('serverStatus.exitCode.notApplicable')
  if (exitCode !== null) return String(exitCode)
  if (stopIntentional) return t('serverStatus.exitCode.stopped')
  const diedUnseen = stopIntentional === false || kind === 'exited'
  return t(diedUnseen ? 'serverStatus.exitCode.unknown' : 'serverStatus.exitCode.neverStarted')
}

export interface BackendFailureInput {
  readonly kind: ServerFailureKind | null
  readonly port: number | null
  readonly portHolderPid: number | null
  readonly hasLog: boolean
}

export interface BackendFailureCopy {
  readonly headline: string
  readonly hints: readonly string[]
}

/** What the offline panel says, and what a person can do. */
export function backendFailureCopy(
  { kind, port, portHolderPid, hasLog }: BackendFailureInput,
  t: Text = englishApp,
): BackendFailureCopy {
  const { headline, hints, noLog } = explanation(kind, t)
  const holder =
    portHolderPid === null
      ? []
      : [
          t('serverStatus.portHeld', {
            pid: String(portHolderPid),
            port: String(port ?? DEFAULT_PORT),
          }),
        ]
  return { headline, hints: [...hints, ...holder, hasLog ? t('serverStatus.copyLog') : noLog] }
}

/** `noLog` says why there is none, in agreement with the headline. */
function explanation(
  kind: ServerFailureKind | null,
  t: Text,
): BackendFailureCopy & { readonly noLog: string } {
  const product = STOCK_PRODUCT_NAME
  switch (kind) {
    case 'timeout':
      return {
        headline: t('serverStatus.timeout.headline'),
        hints: [t('serverStatus.timeout.firstLaunch'), t('serverStatus.timeout.reopen')],
        noLog: t('serverStatus.noLog.timeout'),
      }
    case 'exited':
      return {
        headline: t('serverStatus.exited.headline'),
        hints: [],
        noLog: t('serverStatus.noLog.exited'),
      }
    case 'spawn-error':
      return {
        headline: t('serverStatus.spawnError.headline'),
        hints: [
          t('serverStatus.spawnError.antivirus', { product }),
          t('serverStatus.spawnError.reinstall'),
        ],
        noLog: t('serverStatus.noLog.spawnError'),
      }
    case 'not-installed':
      return {
        headline: t('serverStatus.notInstalled.headline'),
        hints: [t('serverStatus.notInstalled.rerun')],
        noLog: t('serverStatus.noLog.notInstalled'),
      }
    case 'credential-clear':
      return {
        headline: t('serverStatus.credentialClear.headline'),
        hints: [
          t('serverStatus.credentialClear.reopen', { product }),
          t('serverStatus.credentialClear.filesHeld'),
        ],
        noLog: t('serverStatus.noLog.credentialClear'),
      }
    case 'incompatible':
      return {
        headline: t('serverStatus.incompatible.headline', { product }),
        hints: [
          t('serverStatus.incompatible.reopen', { product }),
          t('serverStatus.incompatible.rerun'),
        ],
        noLog: t('serverStatus.noLog.incompatible'),
      }
    case null:
    default: // A kind that only a newer app knows.
      return {
        headline: t('serverStatus.notRunning.headline'),
        hints: [t('serverStatus.notRunning.startBelow')],
        noLog: t('serverStatus.noLog.default'),
      }
  }
}
