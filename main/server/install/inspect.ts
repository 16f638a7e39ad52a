/*
 * Finds out whether the app can use the server it has, with tests in a fixed order. A server from
 * a source folder or shipped with the app passes with no look at its version. Otherwise a binary
 * must exist, its version must be readable, and that version must reach the minimum. The first
 * test that fails gives the reason, and the result carries what was known by then, so that a
 * caller can say what it found.
 */
import { diagnostic } from '../../../shared/diagnostics'
import { getDevServerDir, getMinServerVersion, getShippedServer } from '../server-source'
import { getBriselServerBin, inspectInstalledVersion } from '../uv-paths'
import { meetsMinVersion } from './versions'

const LOG = 'main.installer'

export type InstallInspection =
  /** Without a binary the server runs from its source folder, or came with the app. */
  | { readonly installed: true; readonly binary: string | null }
  | { readonly installed: false; readonly reason: 'binary-missing' }
  | {
      readonly installed: false
      readonly reason: 'version-unknown'
      readonly binary: string
      readonly detail: string
    }
  | {
      readonly installed: false
      readonly reason: 'below-minimum'
      readonly binary: string
      readonly version: string
      readonly minVersion: string
    }

/** Whether a server is installed that this app can work with. */
export async function inspectBriselServerInstall(): Promise<InstallInspection> {
  if (getDevServerDir() !== null || getShippedServer() !== null)
    return { installed: true, binary: null }
  const binary = await getBriselServerBin()
  if (binary === null) return { installed: false, reason: 'binary-missing' }

  const probe = await inspectInstalledVersion()
  if (probe.version === null) {
    const event = 'installer_brisel_server_version_could_not_be_determined_reinstall_needed'
    diagnostic(LOG, 'INFO', event)
    return { installed: false, reason: 'version-unknown', binary, detail: probe.reason }
  }
  const { version } = probe
  const minVersion = getMinServerVersion()
  // An equal version passes. A comparison that gives NaN is false for `>=`, so it ends here as too
  // old.
  if (!meetsMinVersion(version, minVersion)) {
    diagnostic(LOG, 'INFO', 'installer_brisel_server_is_below_minimum_needs_upgrade')
    return { installed: false, reason: 'below-minimum', binary, version, minVersion }
  }
  return { installed: true, binary }
}
