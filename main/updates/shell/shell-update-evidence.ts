import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../../shared/diagnostics'
import type { ShellUpdateSnapshot } from '../../../shared/ipc-records'
import { isText, parseRecord } from '../../../shared/json'
import { compareUpdaterSemVer } from '../../../shared/updates/version'
import { folderPath } from '../../../shell/application'
import { replaceFileSync } from '../../../node/write-file-atomic'
import { type InstallSource, transitionShellUpdate } from './shell-update-state'

/**
 * What an earlier launch has downloaded, and what became of its install: an install ends the app, so only
 * the next launch can tell.
 */
interface Evidence {
  readonly targetVersion: string
  readonly channel: 'prod' | 'stable'
  readonly downloadedAt: string
  /** A start tried to install it: one that fails must not be tried at every start. */
  readonly bootInstallAttemptedTarget?: string
  readonly installSource?: InstallSource
  /** The person was told already that it did not work. */
  readonly relaunchReported?: boolean
}

type Beginning = Pick<ShellUpdateSnapshot, 'mode' | 'currentVersion'> & {
  readonly channel: Evidence['channel']
}

export interface ShellUpdateEvidence {
  /** Where this launch begins. */
  readonly verdict: ShellUpdateSnapshot
  /** Fetched by a launch that was killed before it could install it. */
  readonly strandedTarget: string | undefined
  readonly priorBootTarget: () => string | undefined
  readonly note: (snapshot: ShellUpdateSnapshot) => void
  /** False where it could not be written down. */
  readonly markBootInstall: (targetVersion: string) => boolean
  readonly clear: () => void
}

const LOG = 'main.shell-auto-update-runtime'
const evidencePath = (): string => join(folderPath('userData'), 'shell-update-target.json')

function readEvidence(file: string): Evidence | undefined {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    return undefined
  }
  const record = parseRecord(text)
  if (!record) return undefined
  const { targetVersion, channel, downloadedAt } = record
  const { bootInstallAttemptedTarget, installSource, relaunchReported } = record
  if (!isText(targetVersion) || !isText(downloadedAt)) return undefined
  if (channel !== 'prod' && channel !== 'stable') return undefined
  if (bootInstallAttemptedTarget !== undefined && !isText(bootInstallAttemptedTarget))
    return undefined
  if (installSource !== undefined && installSource !== 'user' && installSource !== 'boot')
    return undefined
  if (relaunchReported !== undefined && typeof relaunchReported !== 'boolean') return undefined
  return {
    targetVersion,
    channel,
    downloadedAt,
    bootInstallAttemptedTarget,
    installSource,
    relaunchReported,
  }
}

/** Whether the last install took, as the state in which a launch begins. */
export function reconcileDownloadedTarget(
  beginning: Beginning,
  evidence: Evidence | undefined,
): ShellUpdateSnapshot {
  const fresh: ShellUpdateSnapshot = { ...beginning, phase: 'idle' }
  if (!evidence) return fresh
  const { currentVersion } = beginning
  const { targetVersion, bootInstallAttemptedTarget, relaunchReported } = evidence
  const installed = (compareUpdaterSemVer(currentVersion, targetVersion) ?? -1) >= 0
  // The mark of a start's attempt stays when the person tries again later.
  const source =
    evidence.installSource ?? (bootInstallAttemptedTarget === targetVersion ? 'boot' : 'user')
  const lastInstall = {
    applied: installed,
    version: currentVersion,
    expected: targetVersion,
    source,
  }
  const known = { ...fresh, targetVersion, ...(!relaunchReported && { lastInstall }) }
  return transitionShellUpdate(known, { type: 'RECONCILED', installed, currentVersion })
}

/** Reads what the last launch left, and keeps the record of this one. */
export function openShellUpdateEvidence(
  beginning: Beginning,
  file = evidencePath(),
): ShellUpdateEvidence {
  const { channel } = beginning
  const found = readEvidence(file)
  // Builds of two kinds may share a folder.
  const left = found?.channel === channel ? found : undefined
  const verdict = reconcileDownloadedTarget(beginning, left)
  const hasFailed = verdict.phase === 'failed'
  let bootTarget = left?.bootInstallAttemptedTarget
  let attempt = left?.installSource && { target: left.targetVersion, source: left.installSource }
  let reportedTarget: string | undefined
  let writtenTarget: string | undefined

  function write(evidence: Evidence): boolean {
    try {
      replaceFileSync(file, `${JSON.stringify(evidence, null, 2)}\n`)
      return true
    } catch (error) {
      diagnostic(LOG, 'WARNING', 'shell_updater_could_not_persist_downloaded_target', error)
      return false
    }
  }

  function clear(): void {
    writtenTarget = undefined
    try {
      rmSync(file, { force: true })
    } catch (error) {
      diagnostic(LOG, 'WARNING', 'shell_updater_could_not_clear_target_evidence', error)
    }
  }

  const about = (targetVersion: string) => ({
    targetVersion,
    channel,
    downloadedAt: new Date().toISOString(),
    ...(bootTarget === targetVersion && { bootInstallAttemptedTarget: targetVersion }),
  })

  function note({ phase, targetVersion, installSource = 'user' }: ShellUpdateSnapshot): void {
    if (!targetVersion) return
    if (phase === 'installing') {
      write({ ...about(targetVersion), installSource })
      attempt = { target: targetVersion, source: installSource }
      reportedTarget = undefined
    } else if (phase === 'ready-to-install' && targetVersion !== writtenTarget) {
      // The history of a target travels with it, or the next launch would tell it anew.
      const isWritten = write({
        ...about(targetVersion),
        ...(attempt?.target === targetVersion && { installSource: attempt.source }),
        ...(reportedTarget === targetVersion && { relaunchReported: true }),
      })
      if (isWritten) writtenTarget = targetVersion
    }
  }

  const isTried = bootTarget !== undefined || attempt !== undefined
  const strandedTarget = hasFailed && !isTried ? left?.targetVersion : undefined
  if (found && strandedTarget === undefined) clear()
  if (left && hasFailed && isTried) {
    // Should this launch not get as far, the next one still knows.
    reportedTarget = left.targetVersion
    write({ ...left, relaunchReported: true })
  }

  return {
    verdict,
    strandedTarget,
    priorBootTarget: () => bootTarget,
    note,
    markBootInstall(targetVersion) {
      const marks = { bootInstallAttemptedTarget: targetVersion, installSource: 'boot' } as const
      if (!write({ ...about(targetVersion), ...marks })) return false
      bootTarget = targetVersion
      writtenTarget = targetVersion
      return true
    },
    clear,
  }
}
