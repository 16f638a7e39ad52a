import { diagnostic } from '../../../shared/diagnostics'
import { SERVER_START_CAP_MS } from '../../../shared/server-status'
import { readEnvFile } from '../../home/brisel-home'
import { performQuorlSignOut } from './sign-out'
import { awaitSignOutSidecarFlush } from './sign-out-restart'

const log = (level: 'INFO' | 'WARNING' | 'ERROR', event: string, error?: unknown) =>
  diagnostic('main.app', level, event, error)

function holdsDeviceKey(): boolean {
  try {
    return readEnvFile().has('VEKKO_QUORL_API_KEY')
  } catch {
    return false
  }
}

/**
 * Older versions made a lasting key for the device and wrote it down. Such an install is signed out
 * once, so that the next sign-in leaves nothing on the disk. True when that was due.
 */
export async function migrateOffDeviceKey(): Promise<boolean> {
  if (!holdsDeviceKey()) return false
  log('INFO', 'quorl_auth_this_install_still_holds_a_minted_device_key_signing_out_to_migrate')
  try {
    await performQuorlSignOut()
    // What follows at the start needs the server that this brings up.
    await awaitSignOutSidecarFlush(SERVER_START_CAP_MS)
  } catch (error) {
    log('WARNING', 'quorl_auth_migration_sign_out_failed_will_retry_next_launch', error)
  }
  if (holdsDeviceKey()) {
    const event =
      'quorl_auth_migration_ran_but_vekko_quorl_api_key_is_still_in_env_it_will_retry_next_launch'
    log('ERROR', event)
  }
  return true
}
