import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { BUILD_HOSTED_DOMAIN } from '../../shared/build-channel.gen'
import type { PlainTextKey, Translate } from '../../shared/i18n/translate'
import { applicationName } from '../../shell/application'
import type { MenuItem, OsServices } from '../../shell/types'
import { getServerLogPath } from '../server/server-log'
import { currentAboutText } from './about-panel'
import { editMenu } from './edit-menu'

const DOCUMENTATION_URL = `https://docs.${BUILD_HOSTED_DOMAIN}/brisel`
const PRODUCT = 'Verdile Brisel'
const SEPARATOR: MenuItem = { kind: 'separator' }

interface MenuActions {
  readonly showAbout: () => void
  readonly showDocumentation: () => void
  readonly showLogs: () => void
  readonly quit: () => void
}

const LOGS_TEXTS: Readonly<Partial<Record<string, PlainTextKey<'desktop'>>>> = {
  darwin: 'menu.logsFinder',
  win32: 'menu.logsExplorer',
}

const viewMenu = (t: Translate<'desktop'>): MenuItem => ({
  kind: 'submenu',
  label: t('menu.view'),
  items: [
    { kind: 'item', label: t('menu.reload'), role: 'reload' },
    { kind: 'item', label: t('menu.forceReload'), role: 'forceReload' },
    { kind: 'item', label: t('menu.developerTools'), role: 'toggleDevTools' },
    { kind: 'item', label: t('menu.fullScreen'), role: 'togglefullscreen' },
    { kind: 'item', label: t('menu.zoomIn'), role: 'zoomIn' },
    { kind: 'item', label: t('menu.zoomOut'), role: 'zoomOut' },
    { kind: 'item', label: t('menu.actualSize'), role: 'resetZoom' },
  ],
})

const windowMenu = (t: Translate<'desktop'>): MenuItem => ({
  kind: 'submenu',
  label: t('menu.window'),
  items: [
    { kind: 'item', label: t('menu.minimize'), role: 'minimize' },
    { kind: 'item', label: t('menu.close'), role: 'close' },
  ],
})

/** A Mac keeps Quit under the app's own name; elsewhere it ends the File menu. */
export function menuBar(
  platform: string,
  name: string,
  actions: MenuActions,
  t: Translate<'desktop'>,
): readonly MenuItem[] {
  const mac = platform === 'darwin'
  const quit: MenuItem = { kind: 'item', label: t('menu.quit'), role: 'quit', click: actions.quit }
  const about: MenuItem = {
    kind: 'item',
    label: t('menu.about', { product: PRODUCT }),
    click: actions.showAbout,
  }
  const file: MenuItem = {
    kind: 'submenu',
    label: t('menu.file'),
    items: [mac ? { kind: 'item', label: t('menu.closeWindow'), role: 'close' } : quit],
  }
  const help: MenuItem = {
    kind: 'submenu',
    label: t('menu.help'),
    items: [
      {
        kind: 'item',
        label: t('menu.documentation', { product: PRODUCT }),
        click: actions.showDocumentation,
      },
      SEPARATOR,
      { kind: 'item', label: t(LOGS_TEXTS[platform] ?? 'menu.logs'), click: actions.showLogs },
    ],
  }
  const own: MenuItem = {
    kind: 'submenu',
    label: name,
    // Services stand in the system's own menu, which only the browser can fill.
    items: [
      about,
      SEPARATOR,
      { kind: 'item', label: t('menu.hide', { product: name }), role: 'hide' },
      { kind: 'item', label: t('menu.hideOthers'), role: 'hideOthers' },
      { kind: 'item', label: t('menu.showAll'), role: 'unhide' },
      SEPARATOR,
      quit,
    ],
  }
  return [...(mac ? [own] : []), file, editMenu(t, platform), viewMenu(t), windowMenu(t), help]
}

/** Before the first server there is no log, only the place where it will be. */
async function showLogs(os: OsServices): Promise<void> {
  const path = getServerLogPath()
  if (existsSync(path)) return os.showInFolder(path)
  mkdirSync(dirname(path), { recursive: true })
  await os.openPath(dirname(path))
}

export function appMenu(
  os: OsServices,
  quit: () => void,
  t: Translate<'desktop'>,
): readonly MenuItem[] {
  const actions: MenuActions = {
    showAbout: () => void currentAboutText().then((text) => os.showInformation(PRODUCT, text)),
    showDocumentation: () => void os.openExternal(DOCUMENTATION_URL),
    showLogs: () => void showLogs(os),
    quit,
  }
  return menuBar(process.platform, applicationName(), actions, t)
}
