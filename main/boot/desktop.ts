import { startShell } from '../../shell'
import { folderPath } from '../../shell/application'
import { showError } from '../../shell/os/dialogs'
import type { Shell } from '../../shell/types'
import { initTokenStore } from '../account/token-store'
import { resolveServerPort } from '../server/server-port'
import { pageFile } from '../window/page-files'
import { adoptAppIdentity } from './app-identity'
import { prepareHome } from './housekeeping'
import { installMainErrorDialog } from './main-error-dialog'

export interface Desktop {
  readonly shell: Shell
  /** The port under which the page addresses the local server. */
  readonly apiPort: number
}

/**
 * Sends the browser on its way, with no more of the app than that needs. It is the slowest part of a
 * start: the rest of the app loads while it gets ready.
 */
export async function startDesktop(): Promise<Desktop> {
  adoptAppIdentity()
  installMainErrorDialog(showError)
  await initTokenStore()
  prepareHome()
  const apiPort = await resolveServerPort()
  const shell = await startShell({
    userData: folderPath('userData'),
    headless: process.env.BRISEL_HEADLESS === '1',
    files: pageFile,
    apiPort,
    browser: process.env.BRISEL_BROWSER,
  })
  return { shell, apiPort }
}
