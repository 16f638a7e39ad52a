import { diagnostic } from '../../../shared/diagnostics'
import { messageOf } from '../../../node/fetch-error'
import { areInstallationsEnding } from '../../server/installer'
import { authHeader } from '../../server/server-auth'
import { SERVER_HOST } from '../../server/server-health'
import { withServerLifecycle } from '../../server/server-lifecycle'
import { startServer } from '../../server/server-process'
import { isServerRunning, noteUnrecovered } from '../../server/server-state'
import { stopServer } from '../../server/server-stop'
import { uvToolsDir } from './ask-tool'
import { type InstallResult, installRelease } from './install'
import { serverEnvironmentIn, usualToolsFolder } from './installed-source'
import {
  noteProgress,
  noteReplacement,
  putBackReplaced,
  type ServerRelease,
  settleReplacement,
} from './replaced-server'
import { shortVersion } from './server-logic'
import { tellServerUpdate } from './server-status'

/** What became of an update of the server. */
export interface ServerUpdateResult {
  /** A new server is installed, and works. */
  readonly updated: boolean
  readonly previousVersion?: string
  readonly newVersion?: string
  readonly error?: string
  /** After a new server that did not work: whether the old one is back. Or the app ended before it was known. */
  readonly outcome?: 'rolled-back' | 'rollback-failed' | 'restore-failed' | 'cut-short'
  /** The update led back to the stable stream. */
  readonly repair?: true
}

/** One server in another's place. */
export interface Replacement {
  readonly uv: string
  readonly target: ServerRelease
  readonly previous: ServerRelease
  /** As people know them: versions, or commits. */
  readonly from: string
  readonly to: string
}

const AUTH_PROBE_MS = 3000

const WORDS = {
  index: {
    noun: 'version',
    failed: 'server_updater_new_version_failed_health_check_rolling_back',
    updated: 'server_updater_successfully_updated_to',
    restored: 'server_updater_rolled_back_to',
  },
  git: {
    noun: 'commit',
    failed: 'server_updater_new_commit_failed_health_check_rolling_back',
    updated: 'server_updater_git_update_applied_successfully',
    restored: 'server_updater_rolled_back_to_brisel',
  },
} as const

const log = (level: 'INFO' | 'ERROR', event: string) =>
  diagnostic('main.server-updater', level, event)

/**
 * Installs a server and keeps it only if it works. No other start or stop comes between, and the old one is
 * brought back if anything fails.
 */
export function replaceServer(replacement: Replacement): Promise<ServerUpdateResult> {
  return withServerLifecycle(async () => {
    const { uv, target, previous, from, to } = replacement
    const environment = serverEnvironmentIn((await uvToolsDir(uv)) ?? usualToolsFolder())
    noteReplacement({ environment, previous })
    const wasRunning = isServerRunning()
    if (wasRunning) await stopServer()
    tellServerUpdate({ phase: 'downloading', to: shortVersion(to) })
    const installed = await installRelease(uv, target, { keepReplaced: true }).catch(neverBegun)
    const failure = { updated: false, previousVersion: from, newVersion: to } as const
    if (!installed.ok && installed.unchanged) {
      await settleReplacement()
      if (wasRunning && !areInstallationsEnding()) await startServer()
      return { ...failure, error: installed.stderr }
    }
    if (installed.ok) noteProgress({ isInstalled: true })
    const reason = installed.ok
      ? await startAndProve().catch(messageOf)
      : `release installation failed: ${installed.stderr}`
    // The app is on its way out, and took the new server along. Its next start finds the note.
    if (reason !== null && areInstallationsEnding()) {
      return { ...failure, error: reason, outcome: 'cut-short' }
    }
    if (reason !== null) return { ...failure, ...(await rollBack(replacement, reason)) }
    await settleReplacement()
    log('INFO', WORDS[target.from].updated)
    const [previousVersion, newVersion] = [shortVersion(from), shortVersion(to)]
    return { updated: true, previousVersion, newVersion }
  })
}

/** Only what prepares an installation throws. The old server is down, and must come back all the same. */
const neverBegun = (error: unknown): InstallResult => ({
  ok: false,
  stderr: messageOf(error),
  unchanged: true,
})

/** Why the new server can't stay, or null when it works. */
async function startAndProve(): Promise<string | null> {
  tellServerUpdate({ phase: 'restarting' })
  const started = await startServer()
  if (!started.ok) return started.reason || 'health check failed'
  return (await refusesOurKey(started.port))
    ? 'answers /health but 401s on an authenticated route (auth mismatch)'
    : null
}

/** Health needs no key. Only a plain refusal counts: whatever else happens proves nothing. */
export async function refusesOurKey(port: number): Promise<boolean> {
  try {
    const response = await fetch(`http://${SERVER_HOST}:${port}/api/v1/conversations/`, {
      headers: authHeader(),
      signal: AbortSignal.timeout(AUTH_PROBE_MS),
    })
    await response.body?.cancel()
    return response.status === 401
  } catch {
    return false
  }
}

async function rollBack(
  { uv, target, previous, from, to }: Replacement,
  reason: string,
): Promise<Pick<ServerUpdateResult, 'error' | 'outcome'>> {
  const words = WORDS[target.from]
  const error = `New ${words.noun} failed to start: ${reason}`
  log('ERROR', words.failed)
  // The old release must not be put under a living process.
  if (isServerRunning()) await stopServer()
  const isBack = await putBackReplaced()
  const restored = isBack
    ? { ok: true, stderr: '' }
    : await installRelease(uv, previous).catch(neverBegun)
  const started = restored.ok ? await startServer().catch(notStarted) : null
  if (started?.ok) {
    await settleReplacement()
    log('INFO', words.restored)
    return { error, outcome: 'rolled-back' }
  }
  // The note stays: the next start of the app tries again to bring the old one back.
  const text = started
    ? notStartedText(target, from, to, started.reason)
    : notRestoredText(target, from, to, restored.stderr)
  noteUnrecovered(text)
  tellServerUpdate({ phase: 'error', critical: true, error: text })
  return { error, outcome: started ? 'restore-failed' : 'rollback-failed' }
}

const notStarted = (error: unknown) => ({ ok: false, reason: messageOf(error) }) as const

function notStartedText(target: ServerRelease, from: string, to: string, reason: string): string {
  const update =
    target.from === 'git'
      ? `Server update failed; rolled back to brisel@${shortVersion(from)}`
      : `Server update to ${to} failed; rolled back to ${from}`
  return `${update} but the restored server did not start (${reason}). Restart the app to recover.`
}

const notRestoredText = (target: ServerRelease, from: string, to: string, stderr: string): string =>
  target.from === 'git'
    ? `Server update failed and rollback also failed (${stderr}). Restart the app to recover.`
    : `Server update to ${to} failed and rollback to ${from} also failed. Restart the app to recover.`
