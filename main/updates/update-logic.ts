import { SERVER_REFUSAL_PREFIX } from '../../shared/server-launch'

/** Decisions about installing, updating and starting the local server. All pure, none throws. */

const RC_SEGMENT = /^(\d+)rc(\d+)$/
const PLAIN_SEGMENT = /^\d*$/

type Segment = { readonly base: number; readonly rc: number | null }

function readSegment(text: string | undefined): Segment {
  const segment = text ?? '0'
  const candidate = RC_SEGMENT.exec(segment)
  if (candidate) return { base: Number(candidate[1]), rc: Number(candidate[2]) }
  return { base: PLAIN_SEGMENT.test(segment) ? Number(segment) : Number.NaN, rc: null }
}

/**
 * Orders server versions as the package index does: negative, zero or positive. A segment that is
 * neither a number nor a release candidate gives NaN, so that every test on the result is false.
 */
export function compareVersions(a: string, b: string): number {
  const left = a.split('.')
  const right = b.split('.')
  for (let i = 0; i < Math.max(left.length, right.length); i += 1) {
    const one = readSegment(left[i])
    const other = readSegment(right[i])
    const difference = one.base - other.base
    if (difference !== 0) return difference
    // A release candidate comes before the release it leads to.
    const candidates = (one.rc ?? Infinity) - (other.rc ?? Infinity)
    if (one.rc !== other.rc) return candidates
  }
  return 0
}

export const meetsMinVersion = (installed: string, min: string): boolean =>
  compareVersions(installed, min) >= 0

/** What the package index tells of a release's file. */
export type ReleaseFile = { readonly yanked?: boolean } | null

/** The newest version that can be installed. Without pre-releases the index's own answer holds. */
export function selectLatestPypiVersion(index: {
  readonly infoVersion: string | null
  readonly releases: Readonly<Record<string, readonly ReleaseFile[] | null>> | null
  readonly includePrereleases: boolean
}): string | null {
  const stable = index.infoVersion || null
  if (!index.includePrereleases) return stable
  let best: string | null = null
  for (const [version, files] of Object.entries(index.releases ?? {})) {
    if (!/^\d+(\.\d+)*(rc\d+)?$/.test(version)) continue
    if (!Array.isArray(files) || !files.some((file) => file?.yanked !== true)) continue
    if (best === null || compareVersions(version, best) > 0) best = version
  }
  return best ?? stable
}

/** Reads the installed server's version out of `uv tool list`, coloured or not. */
export function parseInstalledVersion(listing: string): string | null {
  // oxlint-disable-next-line no-control-regex -- terminal colours begin with an escape character
  const plain = listing.replace(/\u001b\[[\d;]*m/g, '')
  for (const line of plain.split('\n')) {
    const version = /^brisel-server\s+v?(\d+(?:\.\d+)*(?:rc\d+)?)/.exec(line)?.[1]
    if (version) return version
  }
  return null
}

export interface InstallerStepPlan {
  readonly needsXcodeStep: boolean
  readonly showGitStep: boolean
  readonly gitRequired: boolean
}

/** Only an install from git needs git, and on macOS the command line tools that bring it. */
export function installerStepPlan(platform: string, channel: string): InstallerStepPlan {
  const fromGit = channel === 'git'
  return {
    needsXcodeStep: fromGit && platform === 'darwin',
    showGitStep: fromGit,
    gitRequired: fromGit,
  }
}

export interface StartObservation {
  readonly healthy: boolean
  readonly incompatible?: boolean
  readonly spawnError: string | null
  readonly exited: boolean
  readonly elapsedMs: number
  readonly capMs: number
}
export type StartWaitStep =
  | { readonly action: 'ready' }
  | { readonly action: 'poll' }
  | {
      readonly action: 'fail'
      readonly kind: 'incompatible' | 'spawn-error' | 'exited' | 'timeout'
    }

/**
 * One step of the wait for a starting server. Health comes before liveness: a launcher that hands
 * off and exits looks like a crash, yet its server is up.
 */
export function decideStartWait(seen: StartObservation): StartWaitStep {
  if (seen.healthy) return { action: 'ready' }
  if (seen.incompatible) return { action: 'fail', kind: 'incompatible' }
  if (seen.spawnError !== null) return { action: 'fail', kind: 'spawn-error' }
  if (seen.exited) return { action: 'fail', kind: 'exited' }
  return seen.elapsedMs >= seen.capMs ? { action: 'fail', kind: 'timeout' } : { action: 'poll' }
}

/** The last line in which the server says why it refused to start. */
export function serverStartRefusal(output: string): string | null {
  const lines = output.split(/\r?\n/).map((line) => line.trim())
  return lines.findLast((line) => line.startsWith(SERVER_REFUSAL_PREFIX)) ?? null
}

export interface StartFailure {
  readonly kind: 'incompatible' | 'spawn-error' | 'exited' | 'timeout' | 'credential-clear'
  readonly exitCode: number | null
  readonly spawnError: string | null
  readonly elapsedMs: number
  readonly refusal: string | null
}

/** An early death must read as one, so short times keep a decimal. */
function elapsedText(ms: number): string {
  const seconds = ms / 1000
  return seconds < 10 ? `${(Math.round(ms / 100) / 10).toFixed(1)}s` : `${Math.round(seconds)}s`
}

export function startFailureMessage(failure: StartFailure): string {
  const elapsed = elapsedText(failure.elapsedMs)
  switch (failure.kind) {
    case 'spawn-error':
      return `The backend could not be launched: ${failure.spawnError || 'unknown spawn error'}.`
    case 'exited': {
      const code = failure.exitCode === null ? 'no exit code' : `code ${failure.exitCode}`
      const refusal = failure.refusal ? ` ${failure.refusal}` : ''
      return `The backend exited while starting up (${code}) after ${elapsed}.${refusal}`
    }
    case 'timeout':
      return `The backend was still starting after ${elapsed} and never answered /health.`
    case 'incompatible':
      return 'The backend is running, but it is too old for this version of Verdile Brisel.'
    case 'credential-clear':
      return 'The backend stopped before serving because it could not remove the API keys a sign-out left behind.'
  }
}
