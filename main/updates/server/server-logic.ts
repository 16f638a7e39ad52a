/** What the server's updater decides, from what `uv`, `git` and the package index say. */
import { asText, isRecord, isText, parseRecord } from '../../../shared/json'
import type { BuildKind } from '../../../shared/updates/channels'
import { compareVersions } from '../../server/install/versions'

export interface PypiUpdate {
  readonly from: string
  readonly to: string
}
type PypiUpdateDecision =
  | { readonly action: 'skip'; readonly reason: 'unknown-installed-version' | 'no-latest-version' }
  | { readonly action: 'up-to-date' }
  | ({ readonly action: 'update' } & PypiUpdate)

export function decidePypiUpdate(
  current: string | null,
  latest: string | null,
): PypiUpdateDecision {
  if (!current) return { action: 'skip', reason: 'unknown-installed-version' }
  if (!latest) return { action: 'skip', reason: 'no-latest-version' }
  // Versions that have no order count as different.
  return compareVersions(latest, current) <= 0
    ? { action: 'up-to-date' }
    : { action: 'update', from: current, to: latest }
}

type StreamRepairDecision =
  | {
      readonly action: 'skip'
      readonly reason:
        | 'not-prod'
        | 'unknown-installed-version'
        | 'on-stream'
        | 'no-latest-version'
        | 'latest-not-stable'
    }
  | ({ readonly action: 'repair' } & PypiUpdate)

const isPrerelease = (version: string): boolean =>
  version.split('.').some((segment) => /^\d+rc\d+$/.test(segment))

/**
 * The one way back to an older server: a release build that holds a release candidate returns to the
 * stable stream. Candidates sort above it, so no ordinary update would ever bring it there.
 */
export function decideStreamRepair(install: {
  readonly buildKind: BuildKind | null
  readonly currentVersion: string | null
  readonly latestVersion: string | null
}): StreamRepairDecision {
  const { buildKind, currentVersion: from, latestVersion: to } = install
  const skip = (reason: Extract<StreamRepairDecision, { readonly action: 'skip' }>['reason']) =>
    ({ action: 'skip', reason }) as const
  if (buildKind !== 'prod') return skip('not-prod')
  if (!from) return skip('unknown-installed-version')
  if (!isPrerelease(from)) return skip('on-stream')
  if (!to) return skip('no-latest-version')
  if (isPrerelease(to)) return skip('latest-not-stable')
  return { action: 'repair', from, to }
}

// --- Installed from git ----------------------------------------------------------------------

export const isFullCommitSha = (ref: string): boolean => /^[\da-f]{40}$/i.test(ref)

/** One short name for one commit, whichever way it was told. */
export const shortVersion = (version: string): string =>
  isFullCommitSha(version) ? version.slice(0, 7) : version

/** The commit that a ref names, from what `git ls-remote` prints. */
export function parseLsRemote(output: string, ref: string): string | null {
  const lines = output.split('\n').filter(Boolean)
  const names = (wanted: string) => (line: string) =>
    line.includes(`refs/heads/${wanted}`) || line.includes(`refs/tags/${wanted}`)
  // An annotated tag is an object of its own. What gets installed is the commit behind it.
  const line = lines.find(names(`${ref}^{}`)) ?? lines.find(names(ref)) ?? lines[0]
  return line?.split('\t', 1)[0]?.trim().toLowerCase() || null
}

/** Where a package was installed from, when that was git. */
export interface VcsInfo {
  readonly commit: string
  readonly requestedRevision: string
}

/** Reads an install record. One from a package index names no commit, or isn't there. */
export function parseVcsInfo(text: string): VcsInfo | null {
  const info = parseRecord(text)?.['vcs_info']
  if (!isRecord(info) || !isText(info['commit_id'])) return null
  const revision = info['requested_revision']
  return { commit: info['commit_id'], requestedRevision: asText(revision) }
}

export interface GitUpdateDecision {
  readonly briselChanged: boolean
  readonly vekkoChanged: boolean
  readonly needsUpdate: boolean
}

/** A remote that doesn't answer never asks for an update. */
export function decideGitUpdate(install: {
  readonly briselRemote: string | null
  readonly vekkoRemote: string | null
  readonly briselVcs: VcsInfo
  readonly vekkoVcs: VcsInfo | null
}): GitUpdateDecision {
  const hasMoved = (remote: string | null, installed: VcsInfo | null) =>
    Boolean(remote) && installed !== null && remote !== installed.commit.toLowerCase()
  const briselChanged = hasMoved(install.briselRemote, install.briselVcs)
  const vekkoChanged = hasMoved(install.vekkoRemote, install.vekkoVcs)
  return { briselChanged, vekkoChanged, needsUpdate: briselChanged || vekkoChanged }
}

// --- A server that does not start ------------------------------------------------------------

/**
 * Whether modules are missing, which a fresh install mends. Nothing else counts, such as a data base that is
 * ahead of its server: a needless install could only do harm.
 */
export const looksLikeBrokenInstall = (log: string | null | undefined): boolean =>
  /\b(?:ModuleNotFoundError|ImportError)\b|No module named|cannot import name|\(unknown location\)/.test(
    log ?? '',
  )
