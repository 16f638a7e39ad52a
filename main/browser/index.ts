import { shellHostsInAppBrowser } from '../../shared/browser/contract'
import { diagnostic } from '../../shared/diagnostics'
import { folderPath } from '../../shell/application'
import type { AppWindow, Off, Shell } from '../../shell/types'
import { accountDataRoot } from '../home/brisel-home'
import { authHeader } from '../server/server-auth'
import {
  activeAccountDataRoot,
  activeStoreRoot,
  getServerPort,
  runningServerPort,
} from '../server/server-state'
import { appBridge } from './bridge/app-bridge'
import type { Bridge } from './bridge/server'
import { BrowserDownloads } from './downloads/browser-downloads'
import { markDownloaded } from './downloads/quarantine'
import { InAppBrowserHost, type Accounts } from './host'
import { refusedDestination } from './navigation-guards'
import { answerPane } from './pane-requests'
import { openProfiles } from './profile'
import { BrowserRegistration } from './registration'
import { createTabFactory } from './tab-factory'
import type { ShowMenu } from './tab-types'

let host: InAppBrowserHost | null = null

/** Whether pages can be shown within the window, and the agent can reach them. */
export const supportsInAppBrowser = (shell: Shell): boolean =>
  shell.embedsViews && shellHostsInAppBrowser(shell.engineVersion) && appBridge() !== null

/** The browser of all tasks, for as long as a window lives. What they had open goes with it. */
export const inAppBrowser =
  (showMenu: ShowMenu) =>
  (shell: Shell, window: AppWindow): Off => {
    const bridge = appBridge()
    if (!bridge || !supportsInAppBrowser(shell)) {
      diagnostic('main.browser-host', 'INFO', 'browser_host_off_on_unsupported_shell')
      return () => {}
    }
    host ??= createHost(shell, bridge, showMenu)
    const ends = [host.attach(window), answerPane(host, window)]
    return () => ends.forEach((end) => end())
  }

/** Each server that starts has to hear of the browser. */
export const offerBrowserToServer = async (): Promise<void> => host?.serverStarted()

const accounts: Accounts = {
  signedIn: accountDataRoot,
  served() {
    const storeRoot = activeStoreRoot()
    return storeRoot === null ? null : { storeRoot, accountRoot: activeAccountDataRoot() }
  },
}

function createHost(shell: Shell, bridge: Bridge, showMenu: ShowMenu): InAppBrowserHost {
  const closedPorts = () => [getServerPort(), bridge.port]
  return new InAppBrowserHost({
    bridge,
    accounts,
    openProfile: openProfiles(shell, folderPath('userData'), closedPorts),
    refusedDestination,
    tabs: createTabFactory(closedPorts, showMenu),
    registration: new BrowserRegistration({ serverPort: runningServerPort, authHeader }),
    downloads: new BrowserDownloads(folderPath('downloads'), markDownloaded),
  })
}
