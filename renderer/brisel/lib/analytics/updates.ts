/** The desktop's start and its updates. A web page has neither. */
import { BUILD_APP_VERSION } from '../../../../shared/build-channel.gen'
import type { ShellUpdateSnapshot, UpdateJournalEntry } from '../../../../shared/ipc-records'
import { asList, isRecord, textOrNull } from '../../../../shared/json'
import { BASE, fetchFromServer } from '../../../lib/local-server'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { host } from '../../../platform/host'
import { captureEvent, firstInPage, send } from './capture'

/**
 * Null when the request fails, takes over three seconds, or answers with something that is no
 * record, so the caller has nothing to catch.
 */
async function readServerVersion(): Promise<string | null> {
  try {
    const request = { signal: AbortSignal.timeout(3000) }
    const health: unknown = await (await fetchFromServer(`${BASE}/health`, request)).json()
    return isRecord(health) ? textOrNull(health.server_version) : null
  } catch {
    return null
  }
}

/** @param target the first screen */
export async function trackBootScreenResolved(target: string): Promise<void> {
  if (!host.isDesktop) return
  // Asked side by side. Each turns its own failure into null, because a single rejection would
  // make `Promise.all` reject and no event would be sent.
  const [install, version, serverVersion] = await Promise.all([
    host.checkInstall().catch(() => null),
    host.getVersionInfo().catch(() => null),
    readServerVersion(),
  ])
  // An install check that failed reads the same as nothing installed, false; an unknown version is
  // told as null.
  await captureEvent('boot_screen_resolved', {
    target,
    vekko_installed: install?.vekkoInstalled === true,
    server_deps_ready: install?.serverDepsReady === true,
    build_kind: version?.buildKind ?? null,
    shell_version: version?.app || null,
    ui_version: BUILD_APP_VERSION,
    server_version: serverVersion,
  })
}

/** It carries its own time and id, since it is told after a restart and perhaps twice. */
export async function trackUpdatePhase(entry?: UpdateJournalEntry | null): Promise<boolean> {
  // False means not told, and `reportUpdateJournal` then leaves the entry unacknowledged.
  if (!entry || !host.isDesktop) return false
  const properties = {
    channel: entry.channel ?? null,
    phase: entry.phase ?? null,
    from: entry.from ?? null,
    to: entry.to ?? null,
    error_code: entry.errorCode ?? null,
    trigger: entry.trigger ?? null,
    duration_ms: entry.durationMs ?? null,
    build_kind: entry.buildKind ?? null,
    component: entry.component ?? null,
    repair: entry.repair === true,
    journal_id: entry.id,
    journaled_at: entry.at ?? null,
  }
  // The entry's id serves as the event's uuid, so a second telling carries the same one, and the
  // time is the entry's own, not that of the sending.
  return captureEvent('update_phase', properties, { uuid: entry.id, timestamp: entry.at })
}

/**
 * Tells what the main process noted of updates. What does not arrive is told at the next start, but nothing of
 * the time in which the person had switched events off.
 */
export async function reportUpdateJournal(): Promise<void> {
  if (!host.isDesktop || !firstInPage('update_journal')) return
  const entries = await host.drainUpdateJournal().catch(() => [])
  // Only a plain false counts as off. A failed lookup gives null, and the entries then go to
  // `trackUpdatePhase` as usual.
  const isOff = (await host.getUsageEventsPref().catch(() => null)) === false
  const told: string[] = []
  for (const entry of entries) {
    // While events are off, an entry is acknowledged without being sent, so switching them on
    // later does not bring it back. Entries without an id are neither sent nor acknowledged.
    if (entry.id && (isOff || (await trackUpdatePhase(entry)))) told.push(entry.id)
  }
  if (told.length > 0) await host.ackUpdateJournal(told).catch(() => undefined)
}

const MILESTONES_KEY = 'brisel_shell_update_milestones_sent'

/** Whether nobody told of it in this session. Each snapshot repeats the phase it is in. */
function claimMilestone(...parts: readonly (string | undefined)[]): boolean {
  // A missing part keeps its place as empty text: `available`, `1.2.0` and no error code give
  // `available|1.2.0|`.
  const milestone = parts.map((part) => part ?? '').join('|')
  const stored = readStoredJson(MILESTONES_KEY, 'sessionStorage')
  const sent = asList(stored)
  if (sent.includes(milestone)) return false
  // Written before the caller sends, so an event that gets lost is not told again in this session.
  writeStored(MILESTONES_KEY, JSON.stringify([...sent, milestone]), 'sessionStorage')
  return true
}

const REPORTED_PHASES = ['available', 'ready-to-install', 'installing', 'failed']
const NOT_APPLIED = 'install-not-applied'

export function trackShellUpdatePhase(snapshot?: ShellUpdateSnapshot | null): void {
  if (!snapshot || !host.isDesktop) return
  const { channel, mode, lastInstall, targetVersion, errorCode } = snapshot
  // The claim has to come second in this test, as asking for it already marks the milestone as
  // told.
  if (lastInstall && claimMilestone('relaunched', lastInstall.expected)) {
    send('shell_update_phase', {
      channel,
      mode,
      phase: 'relaunched',
      current_version: lastInstall.version,
      target_version: lastInstall.expected,
      error_code: lastInstall.applied ? null : NOT_APPLIED,
      install_source: lastInstall.source ?? null,
    })
  }
  // Both phases share one milestone, so going from `available` to `downloading` with the same
  // version and error code sends one event.
  const phase = snapshot.phase === 'downloading' ? 'available' : snapshot.phase
  // The relaunch has told of that one already.
  if (!REPORTED_PHASES.includes(phase) || errorCode === NOT_APPLIED) return
  // Claimed after the filters, so that phases which are not reported are not stored. The error
  // code is part of the milestone: two failures of one version with different codes are both told.
  if (!claimMilestone(phase, targetVersion, errorCode)) return
  send('shell_update_phase', {
    channel,
    mode,
    phase,
    trigger: snapshot.trigger ?? null,
    install_source: phase === 'installing' ? (snapshot.installSource ?? null) : null,
    current_version: snapshot.currentVersion ?? null,
    target_version: targetVersion ?? null,
    error_code: errorCode ?? null,
    recoverable: phase === 'failed' ? snapshot.recoverable === true : null,
  })
}
