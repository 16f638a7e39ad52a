/**
 * Keeps the local server current, on the source from which it was installed. Offline is normal: what can't be
 * looked up is no update, and never a reinstall.
 */
import { diagnostic, type DiagnosticLevel } from '../../../shared/diagnostics'
import { buildKindStrict } from '../../home/brisel-home'
import { resolvePypiInstallTarget } from '../../server/install/latest-release'
import { getBriselRef, getShippedServer, getVekkoRef } from '../../server/server-source'
import { inspectInstalledVersion, resolveUv } from '../../server/uv-paths'
import { messageOf } from '../../../node/fetch-error'
import { agentHead, serverHead, uvToolsDir } from './ask-tool'
import { installedAgentVersion, readVcsInfo, usualToolsFolder } from './installed-source'
import { replaceServer, type ServerUpdateResult } from './replace-server'
import {
  decideGitUpdate,
  decidePypiUpdate,
  decideStreamRepair,
  shortVersion,
  type VcsInfo,
} from './server-logic'
import { tellServerUpdate } from './server-status'

export interface ServerUpdateCheck {
  readonly updateAvailable: boolean
  readonly currentVersion?: string
  readonly latestVersion?: string
  readonly component?: 'brisel-server'
  /** Leads back to the stable stream: applied at a start, and never shown. */
  readonly repair?: true
  /** The check could not conclude. */
  readonly error?: true
}

const log = (level: DiagnosticLevel, event: string, ...values: readonly unknown[]) =>
  diagnostic('main.server-updater', level, event, ...values)

/** A server that came with the app is replaced with the app. */
export const areServerUpdatesOff = (): boolean =>
  getShippedServer() !== null ||
  ['1', 'true'].includes(process.env['BRISEL_SERVER_DISABLE_AUTOUPDATE']?.toLowerCase() ?? '')

/** Looks, and changes nothing. Never throws. */
export async function checkForServerUpdate(): Promise<ServerUpdateCheck> {
  // Switched off is a plain no without an error, given before uv or any remote is asked.
  if (areServerUpdatesOff()) return { updateAvailable: false }
  try {
    const uv = await resolveUv()
    if (uv === null) {
      log('WARNING', 'server_updater_uv_not_found_on_the_system_update_check_unavailable')
      return { updateAvailable: false, error: true }
    }
    // The git record of the installed package picks the path. With one, commits are compared;
    // without one, the version from the package index counts.
    const installed = readVcsInfo('brisel_server')
    // The await has to stay inside the try. Returning the bare promise would let a later rejection
    // pass the catch, and callers would then see this function throw.
    return installed ? await checkGit(installed) : await checkIndex(uv)
  } catch (error) {
    log('ERROR', 'server_updater_check_failed', error)
    return { updateAvailable: false, error: true }
  }
}

/** Looks again, and puts what is newer in place. Never throws. */
export async function maybeUpdateServer(): Promise<ServerUpdateResult> {
  if (areServerUpdatesOff()) {
    log('INFO', 'server_updater_disabled_via')
    return { updated: false }
  }
  try {
    const uv = await resolveUv()
    if (uv === null) {
      log('WARNING', 'server_updater_uv_not_found_on_the_system_skipping_server_update')
      return { updated: false, error: 'uv not found' }
    }
    const installed = readVcsInfo('brisel_server')
    return installed ? await updateFromGit(uv, installed) : await updateFromIndex(uv)
  } catch (error) {
    log('ERROR', 'server_updater_unexpected_error', error)
    // A thrown failure is told as a status as well as returned. The missing uv above is logged and
    // returned, but no status is told for it here.
    tellServerUpdate({ phase: 'error', error: messageOf(error) })
    return { updated: false, error: messageOf(error) }
  }
}

// --- From git --------------------------------------------------------------------------------

async function lookAtGit(briselVcs: VcsInfo) {
  // Null here means that no git record of the agent was found. The callers keep that apart from a
  // remote head that is null because it could not be read.
  const vekkoVcs = readVcsInfo('vekko_agent')
  const [briselRemote, vekkoRemote] = await Promise.all([
    serverHead(getBriselRef()),
    agentHead(getVekkoRef()),
  ])
  const decision = decideGitUpdate({ briselRemote, vekkoRemote, briselVcs, vekkoVcs })
  return { briselRemote, vekkoRemote, vekkoVcs, ...decision }
}

async function checkGit(installed: VcsInfo): Promise<ServerUpdateCheck> {
  const seen = await lookAtGit(installed)
  // A null agent head counts as a doubt just where the agent has a git record. If the server's
  // head was read and the agent has no such record, the check is clear even with vekkoRemote null.
  const isUnclear =
    seen.briselRemote === null || (seen.vekkoVcs !== null && seen.vekkoRemote === null)
  // The versions shown are those of the server alone. Should the agent be the one part that moved,
  // updateAvailable is true while currentVersion and latestVersion show the same short commit.
  const newest = seen.briselChanged ? seen.briselRemote : null
  return {
    updateAvailable: seen.needsUpdate,
    currentVersion: shortVersion(installed.commit),
    latestVersion: shortVersion(newest ?? installed.commit),
    ...(isUnclear && { error: true }),
  }
}

async function updateFromGit(uv: string, installed: VcsInfo): Promise<ServerUpdateResult> {
  const { needsUpdate, briselRemote, vekkoRemote, vekkoVcs } = await lookAtGit(installed)
  if (!needsUpdate) {
    log('INFO', 'server_updater_up_to_date_git_brisel_vekko')
    return { updated: false }
  }
  log('INFO', 'server_updater_git_update_available_brisel_vekko')
  // When the server's head could not be read but an update is still wanted, the server is pinned
  // to the commit it already has, so that from and to are equal.
  const to = briselRemote ?? installed.commit
  // An agent that came with the server stays the server's own choice.
  const vekko = vekkoVcs ? (vekkoRemote ?? vekkoVcs.commit) : getVekkoRef()
  return replaceServer({
    uv,
    target: { from: 'git', brisel: to, vekko },
    previous: { from: 'git', brisel: installed.commit, vekko: vekkoVcs?.commit ?? 'main' },
    from: installed.commit,
    to,
  })
}

// --- From the package index ------------------------------------------------------------------

async function lookAtIndex(uv: string) {
  const [{ version: currentVersion }, latest] = await Promise.all([
    inspectInstalledVersion(uv),
    resolvePypiInstallTarget(),
  ])
  const latestVersion = latest?.version ?? null
  // The repair is decided before the ordinary comparison and wins over it. Its action is rewritten
  // to 'update', so the callers handle one shape with from and to, while the untouched repair is
  // returned beside it to tell the two cases apart.
  const repair = decideStreamRepair({ buildKind: buildKindStrict(), currentVersion, latestVersion })
  const decision =
    repair.action === 'repair'
      ? ({ ...repair, action: 'update' } as const)
      : decidePypiUpdate(currentVersion, latestVersion)
  return { currentVersion, latestVersion, repair, decision }
}

async function checkIndex(uv: string): Promise<ServerUpdateCheck> {
  // The tools folder is asked for at the same time as the versions and serves the log entry below;
  // the verdict does not depend on it.
  const [seen, tools] = await Promise.all([lookAtIndex(uv), uvToolsDir(uv)])
  const { currentVersion, latestVersion, repair, decision } = seen
  const isRepair = repair.action === 'repair'
  log('INFO', 'server_version_check', {
    build_channel: buildKindStrict() ?? 'unknown',
    server_version: currentVersion,
    agent_version: installedAgentVersion(tools ?? usualToolsFolder()),
    target_version: latestVersion,
    outcome: isRepair ? 'repair' : repair.reason,
  })
  // Without both versions nothing can be compared, so the answer is an error whatever the decision
  // says. The log entry comes first and therefore records these cases too.
  if (!currentVersion || !latestVersion) return { updateAvailable: false, error: true }
  return {
    updateAvailable: decision.action === 'update',
    currentVersion,
    latestVersion,
    component: 'brisel-server',
    ...(isRepair && { repair: true }),
  }
}

async function updateFromIndex(uv: string): Promise<ServerUpdateResult> {
  const { repair, decision } = await lookAtIndex(uv)
  // Of the reasons to skip, just the unknown installed version is reported as an error. The
  // others, such as an index that gave no answer, end quietly as not updated.
  if (decision.action === 'skip') {
    return decision.reason === 'unknown-installed-version'
      ? { updated: false, error: 'could not determine installed version' }
      : { updated: false }
  }
  if (decision.action === 'up-to-date') {
    log('INFO', 'server_updater_up_to_date_installed_latest')
    return { updated: false }
  }
  log('INFO', 'server_updater_update_available')
  // The two returns above leave 'update' as the one remaining action, which is what lets the
  // compiler find from and to here.
  const { from, to } = decision
  const result = await replaceServer({
    uv,
    target: { from: 'index', version: to },
    previous: { from: 'index', version: from },
    from,
    to,
  })
  // The mark is put on whatever came back, so a repair that failed is still recognisable as a
  // repair.
  return repair.action === 'repair' ? { ...result, repair: true } : result
}
