import { diagnostic } from '../../../shared/diagnostics'
import { textOrNull } from '../../../shared/json'
import { fetchHealth } from '../../server/server-state'
import { uiServerCompatSkipReason } from '../update-logic'
import { currentManifest, LOG, openCompatGate, otaEnabled } from './ui-cache'

/** Why a build of the page that needs this server or a newer one must wait, or null. */
export async function serverCompatSkip(minServerVersion: string | null): Promise<string | null> {
  if (minServerVersion === null) return null
  const version = (await fetchHealth())?.['server_version']
  return uiServerCompatSkipReason({
    minServerVersion,
    serverVersion: textOrNull(version),
  })
}

/**
 * Looks whether the build in the cache may be served with the server that runs now. It is never given up
 * here: a server that is down or old for a moment says nothing against it.
 */
export async function verifyServedUiCompat(): Promise<'none' | 'verified' | 'deferred'> {
  const manifest = otaEnabled() ? currentManifest() : null
  if (manifest === null) return 'none'
  if ((await serverCompatSkip(manifest.minServerVersion)) !== null) {
    diagnostic(LOG, 'WARNING', 'ui_updater_active_ota_cache_not_served_this_session')
    return 'deferred'
  }
  openCompatGate(manifest.version)
  return 'verified'
}
