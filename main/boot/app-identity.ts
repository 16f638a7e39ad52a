import { CHANNELS } from '../../shared/updates/channels'
import { diagnostic } from '../../shared/diagnostics'
import { setApplicationName } from '../../shell/application'
import { buildKind } from '../home/brisel-home'
import { startCrashReporter } from './crash-reporter'

/**
 * Gives each build kind but production a name, and with it a user-data folder, of its own. Must come
 * before any module reads that folder; the crash reporter keeps the one it finds.
 */
export function adoptAppIdentity(): void {
  const kind = buildKind()
  if (kind !== 'prod') {
    setApplicationName(CHANNELS[kind].appName)
    const event = 'app_identity_build_kind_app_name_userdata_isolated'
    diagnostic('main.app-identity', 'INFO', event, { build_channel: kind })
  }
  startCrashReporter()
}
