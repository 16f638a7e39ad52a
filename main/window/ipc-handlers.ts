import type { OsServices } from '../../shell/types'
import { registerCodingHandlers } from '../coding/coding-terminal'
import { registerConnectorHandlers } from '../connectors/connector-handlers'
import { registerUpdateJournalHandlers } from '../updates/update-journal'
import { registerUpdateHandlers } from '../updates/updater'
import { registerAccountHandlers } from './handlers/account-handlers'
import { registerInstallHandlers } from './handlers/install-handlers'
import { registerServerHandlers } from './handlers/server-handlers'
import { registerSettingsHandlers } from './handlers/settings-handlers'
import { registerSystemHandlers } from './handlers/system-handlers'
import { focusMainWindow } from './main-window'

/** Answers every request that a page can make. Called once, before there is a window. */
export function setupIPC(os: OsServices): void {
  registerInstallHandlers()
  registerServerHandlers()
  registerSettingsHandlers()
  registerSystemHandlers(os)
  registerAccountHandlers()
  registerConnectorHandlers(focusMainWindow)
  registerCodingHandlers()
  registerUpdateHandlers()
  registerUpdateJournalHandlers()
}
