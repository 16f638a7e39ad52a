/** What a person hands over when something went wrong, without anything that is secret. */
import type { VersionInfo } from '../../../platform/host/desktop'
import { redactSecrets } from '../../lib/redact-secrets'

const NOT_KNOWN = '—'
const LOG_LINES = 200

export interface DiagnosticsRow {
  readonly label: string
  readonly value: string
}

/**
 * An empty string counts as missing here, just like null or undefined.
 */
export interface RunningVersions {
  readonly info: Partial<VersionInfo>
  /** Of the page, as it was built. */
  readonly builtIn?: string | null
  readonly server?: string | null
  readonly agent?: string | null
  readonly shellTooOld?: boolean
  /** The version of macOS that no newer shell runs on. */
  readonly osCappedMacosMajor?: number | null
  /** For versions that the server has not told. */
  readonly untold?: string
}

/**
 * Keyed by `buildKind`. A kind that is not listed gets no Build row.
 */
const BUILDS: Readonly<Record<string, string>> = {
  dev: 'dev (local source)',
  preview: 'preview (staging update ring)',
  stable: 'stable (staging update ring)',
  prod: 'prod',
}

export function versionDiagnosticsRows(versions: RunningVersions): readonly DiagnosticsRow[] {
  const { info, builtIn, server, agent, untold = NOT_KNOWN } = versions
  const macos = versions.osCappedMacosMajor
  // Too old wins over the macOS limit. The note is added only to a shell version that is known.
  const note = versions.shellTooOld ? ' (too old)' : macos ? ` (no updates on macOS ${macos})` : ''
  // The shell trusts the host's report first and the page its own build first; each falls back on
  // the other. So `ui: '9'` from `ota`, with nothing built in, reads `9 (OTA)`.
  const shell = info.app || builtIn
  const page = builtIn || info.ui
  const source = info.source === 'ota' ? 'OTA' : info.source === 'web' ? 'web' : 'bundled'
  const build = BUILDS[info.buildKind ?? '']
  return [
    { label: 'App shell', value: shell ? shell + note : NOT_KNOWN },
    ...(build ? [{ label: 'Build', value: build }] : []),
    { label: 'UI', value: page ? `${page} (${source})` : NOT_KNOWN },
    { label: 'Server', value: server || untold },
    { label: 'Agent', value: agent || untold },
  ]
}

export interface FailureReport {
  readonly rows: readonly DiagnosticsRow[]
  readonly requestId: string
  readonly code: string | null
  readonly log?: string
}

export function diagnosticsText({ rows, requestId, code, log = '' }: FailureReport): string {
  // Looks for the dash itself, so a caller that gave its own `untold` text gets no note.
  const isUntold = rows.some(
    ({ label, value }) => (label === 'Server' || label === 'Agent') && value === NOT_KNOWN,
  )
  // Secrets go before the log is cut, so the redaction sees the whole text. Trimming keeps empty
  // lines at the end from using up the 200, and a blank log leaves out its section.
  const safeLog = redactSecrets(log).trimEnd()
  return [
    ...rows.map(({ label, value }) => `${label}: ${value}`),
    `Reference: ${requestId}`,
    `Error code: ${code || NOT_KNOWN}`,
    ...(isUntold ? [`Note: ${NOT_KNOWN} means the server did not report that version.`] : []),
    ...(safeLog ? ['', 'Recent server log:', ...safeLog.split('\n').slice(-LOG_LINES)] : []),
  ].join('\n')
}
