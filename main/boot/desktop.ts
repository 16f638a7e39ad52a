import { startShell } from '../../shell'
import { folderPath } from '../../shell/application'
import { showError } from '../../shell/os/dialogs'
import { createListeners } from '../../shell/listeners'
import { claimFolder } from '../../shell/running-app'
import type { Off, Shell } from '../../shell/types'
import { initTokenStore } from '../account/token-store'
import { openAppBridge } from '../browser/bridge/app-bridge'
import { CLOSED } from '../browser/navigation-guards'
import { leftProfiles } from '../browser/profile'
import { resolveServerPort } from '../server/server-port'
import { pageFile } from '../window/page-files'
import { adoptAppIdentity } from './app-identity'
import { prepareHome } from './housekeeping'
import { installMainErrorDialog } from './main-error-dialog'

export interface Desktop {
  readonly shell: Shell
  /** The port under which the page addresses the local server. */
  readonly apiPort: number
  /** Somebody has started the app once more, and wants to see it. */
  readonly onCalled: (listener: () => void) => Off
  /** From here on the next start need not look for this app. */
  readonly leave: Off
}

/**
 * Sends the browser on its way, with no more of the app than that needs. It is the slowest part of a
 * start: the rest of the app loads while it gets ready.
 */
export async function startDesktop(): Promise<Desktop> {
  adoptAppIdentity()
  installMainErrorDialog(showError)
  const userData = folderPath('userData')
  const called = createListeners<[]>()
  const leave = await claimFolder(userData, called.emit)
  if (!leave) endBeside(userData)
  await initTokenStore()
  prepareHome()
  const apiPort = await resolveServerPort()
  const shell = await startShell({
    userData,
    headless: withoutWindow(process.env),
    windowSize: { width: 1200, height: 800 },
    files: pageFile,
    apiPort,
    closed: { ...CLOSED, ports: await openAppBridge() },
    leftPartitions: leftProfiles(userData),
    browser: process.env.BRISEL_BROWSER,
  })
  return { shell, apiPort, onCalled: called.add, leave }
}

const withoutWindow = ({ BRISEL_HEADLESS: way, BRISEL_SCREENSHOT: file }: NodeJS.ProcessEnv) =>
  way === 'picture' || (way === '1' && file) ? 'picture' : way === '1'

/** The app that runs already has come forward; nothing is left to do. */
function endBeside(userData: string): never {
  if (process.env.BRISEL_SCREENSHOT) {
    process.stderr.write(`No picture was taken: another Brisel is running in ${userData}\n`)
    process.exit(1)
  }
  process.stdout.write('Brisel is running already: here is its window.\n')
  process.exit(0)
}
