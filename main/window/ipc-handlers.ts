import type { OsServices } from '../../shell/types'
import { registerConnectorHandlers } from '../connectors/connector-handlers'
import { registerAccountHandlers } from './handlers/account-handlers'
import { registerInstallHandlers } from './handlers/install-handlers'
import { registerServerHandlers } from './handlers/server-handlers'
import { registerSettingsHandlers } from './handlers/settings-handlers'
import { registerSystemHandlers } from './handlers/system-handlers'
import { focusMainWindow } from './main-window'

/** Answers what does not depend on a window. Called once, before there is one; `boot/services.ts` holds the rest. */
export function setupIPC(os: OsServices): void {
  registerInstallHandlers()
  registerServerHandlers()
  registerSettingsHandlers()
  registerSystemHandlers(os)
  registerAccountHandlers()
  registerConnectorHandlers(focusMainWindow)
}
