import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { BUILD_HOSTED_DOMAIN } from '../../shared/build-channel.gen'
import { applicationName } from '../../shell/application'
import type { MenuItem, OsServices } from '../../shell/types'
import { getServerLogPath } from '../server/server-log'
import { currentAboutText } from './about-panel'
import { EDIT_MENU } from './edit-menu'

const DOCUMENTATION_URL = `https://docs.${BUILD_HOSTED_DOMAIN}/brisel`
const SEPARATOR: MenuItem = { kind: 'separator' }

interface MenuActions {
  readonly showAbout: () => void
  readonly showDocumentation: () => void
  readonly showLogs: () => void
  readonly quit: () => void
}

const LOGS_LABELS: Readonly<Partial<Record<string, string>>> = {
  darwin: 'Reveal Logs in Finder',
  win32: 'Show Logs in Explorer',
}

const VIEW_MENU: MenuItem = {
  kind: 'submenu',
  label: 'View',
  items: [
    { kind: 'item', label: 'Reload', role: 'reload' },
    { kind: 'item', label: 'Force Reload', role: 'forceReload' },
    { kind: 'item', label: 'Toggle Developer Tools', role: 'toggleDevTools' },
    { kind: 'item', label: 'Toggle Full Screen', role: 'togglefullscreen' },
    { kind: 'item', label: 'Zoom In', role: 'zoomIn' },
    { kind: 'item', label: 'Zoom Out', role: 'zoomOut' },
    { kind: 'item', label: 'Actual Size', role: 'resetZoom' },
  ],
}

const WINDOW_MENU: MenuItem = {
  kind: 'submenu',
  label: 'Window',
  items: [
    { kind: 'item', label: 'Minimize', role: 'minimize' },
    { kind: 'item', label: 'Close', role: 'close' },
  ],
}

/** A Mac keeps Quit under the app's own name; elsewhere it ends the File menu. */
export function menuBar(platform: string, name: string, actions: MenuActions): readonly MenuItem[] {
  const mac = platform === 'darwin'
  const quit: MenuItem = { kind: 'item', label: 'Quit', role: 'quit', click: actions.quit }
  const own: MenuItem = {
    kind: 'submenu',
    label: name,
    items: [
      { kind: 'item', label: 'About Verdile Brisel', click: actions.showAbout },
      SEPARATOR,
      quit,
    ],
  }
  const file: MenuItem = {
    kind: 'submenu',
    label: 'File',
    items: [mac ? { kind: 'item', label: 'Close Window', role: 'close' } : quit],
  }
  const help: MenuItem = {
    kind: 'submenu',
    label: 'Help',
    items: [
      {
        kind: 'item',
        label: 'Verdile Brisel Documentation',
        click: actions.showDocumentation,
      },
      SEPARATOR,
      {
        kind: 'item',
        label: LOGS_LABELS[platform] ?? 'Show Logs in File Manager',
        click: actions.showLogs,
      },
    ],
  }
  return [...(mac ? [own] : []), file, EDIT_MENU, VIEW_MENU, WINDOW_MENU, help]
}

/** Before the first server there is no log, only the place where it will be. */
async function showLogs(os: OsServices): Promise<void> {
  const path = getServerLogPath()
  if (existsSync(path)) return os.showInFolder(path)
  mkdirSync(dirname(path), { recursive: true })
  await os.openPath(dirname(path))
}

export const appMenu = (os: OsServices, quit: () => void): readonly MenuItem[] =>
  menuBar(process.platform, applicationName(), {
    showAbout: () => void currentAboutText().then((text) => os.showError('Verdile Brisel', text)),
    showDocumentation: () => void os.openExternal(DOCUMENTATION_URL),
    showLogs: () => void showLogs(os),
    quit,
  })
