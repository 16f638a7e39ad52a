import { diagnostic } from '../../shared/diagnostics'
import type { ServerStartResult } from '../../shared/ipc-records'
import { isPackaged } from '../../shell/application'
import { briselEnvPath } from '../home/brisel-home'
import { migrateOffDeviceKey } from '../account/hosted/device-key-migration'
import { finishQuorlSignOut } from '../account/hosted/sign-out'
import { refreshTokensOnly } from '../account/quorl-auth'
import { establishQuorlCredential } from '../account/quorl-credential'
import { getRefreshToken } from '../account/token-store'
import { checkInstallStatus } from '../server/installer'
import { startServer } from '../server/server-process'
import { getServerDiagnostics } from '../server/server-state'
import { updateFileAtomic } from '../../node/write-file-atomic'
import { clearInterruptedInstall } from '../updates/server/replaced-server'
import {
  recreateVenvIfUnsupportedPython,
  repairServerInstall,
  startServerAfterUpdate,
} from '../updates/server/server-repair'
import { recordUpdatePhase } from '../updates/update-journal'
import { initUpdater } from '../updates/app-updates'
import { countTerminalsAtWork } from '../coding/coding-terminal'
import { bootServer, bootUpdate } from '../server/boot-gate'
import { devMode } from '../home/home-settings'
import { endsWithin } from '../system/quit-flush'

/** A hosted service that hangs must not keep the page on its loading screen. */
const BOOT_CREDENTIAL_TIMEOUT_MS = 15_000
/** Enough for a service that answers, and the server starts with the right credential at once. */
const SESSION_HEAD_START_MS = 5000

const info = (event: string) => diagnostic('main.app', 'INFO', event)

/**
 * Starts the installed server behind the window, and lets the page go on once it is known how that
 * went. Whatever happens here, the page never waits for ever.
 */
export async function runServerChain(): Promise<void> {
  try {
    await finishQuorlSignOut()
    await clearInterruptedInstall()
    const { vekkoInstalled } = await checkInstallStatus()
    if (!vekkoInstalled) {
      info('server_skipped_brisel_server_not_installed_setup_screen_will_handle')
      bootUpdate.settle()
      return
    }
    const isAnswered = await endsWithin(refreshStoredSession(), SESSION_HEAD_START_MS)
    const started = await startWithRepair()
    if (started.ok) {
      info('server_running_on_http_127_0_0_1')
    } else {
      diagnostic('main.app', 'ERROR', 'server_start_failed')
    }
    // Before the page is let go: it asks at once whether the server can take a task.
    if (!(await migrateOffDeviceKey())) {
      // A service that hung before the server started is not worth a second wait.
      const limitMs = isAnswered ? BOOT_CREDENTIAL_TIMEOUT_MS : 0
      await endsWithin(establishQuorlCredential(refreshTokensOnly), limitMs)
    }
    bootServer.settle()
    startUpdates()
  } catch (error) {
    diagnostic('main.app', 'ERROR', 'server_check_and_start_failed', error)
    bootUpdate.settle()
  } finally {
    bootServer.settle()
  }
}

/** Mends an install that cannot start, once, and tries again. */
async function startWithRepair(): Promise<ServerStartResult> {
  const first = await startServerAfterUpdate(() => noteRepaired('interrupted-update'))
  if (first.ok) return first
  diagnostic('main.app', 'ERROR', 'server_start_failed_attempting_recovery')
  const errorCode = await repair()
  if (errorCode === null) return first
  noteRepaired(errorCode)
  return startServer()
}

function noteRepaired(errorCode: string): void {
  info('server_install_repaired_starting_again')
  recordUpdatePhase({ channel: 'server', phase: 'repaired', trigger: 'boot', errorCode })
}

async function repair(): Promise<string | null> {
  if (await recreateVenvIfUnsupportedPython()) return 'unsupported-python'
  return (await repairServerInstall(getServerDiagnostics().recentLog)) ? 'broken-install' : null
}

async function refreshStoredSession(): Promise<void> {
  if (getRefreshToken() === null) return
  const { status } = await refreshTokensOnly()
  switch (status) {
    case 'ok':
      return
    case 'invalid_grant':
      return forgetHostedKeys()
    case 'transient':
      return diagnostic(
        'main.app',
        'WARNING',
        'auth_boot_token_refresh_failed_transiently_keeping_session_retry_scheduled',
      )
    case 'handoff_pending':
      return info('auth_boot_token_refreshed_sidecar_gets_it_when_it_starts')
    case 'no_refresh_token':
    case 'superseded':
      return diagnostic('main.app', 'WARNING', 'auth_boot_token_refresh_skipped_keeping_session')
  }
}

/** A session that has ended takes the keys along that came with it. */
const forgetHostedKeys = (): Promise<void> =>
  updateFileAtomic(
    briselEnvPath(),
    (file) => file?.replace(/^VEKKO_(?:OPENAI|QUORL)_API_KEY=.*\n?/gm, '') ?? null,
  )

function startUpdates(): void {
  if (!isPackaged) info('updater_skipped_not_a_packaged_build')
  else if (devMode() !== null) info('updater_skipped_dev_mode')
  else return void initUpdater(bootUpdate.settle, countTerminalsAtWork)
  bootUpdate.settle()
}
