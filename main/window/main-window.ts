import { basename } from 'node:path'
import { IPC } from '../../shared/ipc-channels'
import type { AppWindow, Download, Off, Shell } from '../../shell/types'
import { restoreAppIcon } from '../account/hosted/org-branding'
import { guardDocumentPreviewFrames } from '../server/document-preview-guard'
import { connectPage, push } from '../system/ipc'
import { getIconPath } from './app-icon'
import { appMenu } from './app-menu'
import { followLanguage, texts } from '../system/language'
import { endsWithin } from '../system/quit-flush'
import { mainWindowWebPreferences } from './page-bridge'
import { choosePage } from './page-choice'
import { followPageDialogs } from './page-dialogs'
import { reviveDeadPage } from './page-life'
import { pageRules } from './page-rules'
import { followPageStorage, savePage } from './page-storage'
import { guardServerRequests } from './server-requests'
import { installHideOnClose } from './window-close'

/** The cover over the loading page fades once the window is seen, or nobody would see it fade. */
const VEIL_DELAY_MS = 140
const LIFT_VEIL = `document.getElementById('boot-veil')?.classList.add('boot-veil--fade')`

/** A page that hangs keeps nobody from closing. */
const SAVE_CEILING_MS = 1500

interface MainWindowOptions {
  readonly shell: Shell
  /** The port under which the page addresses the local server, wherever that really listens. */
  readonly apiPort: number
  readonly quit: () => void
  readonly isQuitting: () => boolean
  /** Begins what lives as long as the window. */
  readonly startServices: (window: AppWindow) => Off
  /** Where the page of the window was that this one replaces. */
  readonly address?: string
}

let mainWindow: AppWindow | null = null

export async function createWindow({
  shell,
  apiPort,
  quit,
  isQuitting,
  startServices,
  address,
}: MainWindowOptions): Promise<AppWindow> {
  const main = mainWindowWebPreferences(shell, apiPort)
  const window = await shell.openWindow({
    min: { width: 640, height: 440 },
    title: 'Verdile Brisel',
    icon: getIconPath(),
    background: '#0a0a0f',
    main,
  })
  mainWindow = window
  const endServices = startServices(window)
  void restoreAppIcon(showAppIcon)
  installHideOnClose(window, process.platform, isQuitting)
  // By the time that the app ends behind its window, no page is left that could be asked to save.
  window.onCloseRequest(async () => {
    if (!isQuitting()) await endsWithin(savePage(), SAVE_CEILING_MS)
    return true
  })

  const guard = guardDocumentPreviewFrames(window.main)
  const endRequests = guardServerRequests(shell, window, apiPort, guard)
  const dialogs = followPageDialogs(window.main)
  connectPage(window.main)
  window.main.setRules(pageRules(shell, window, guard, dialogs.ask))
  const showMenus = () => window.setMenuBar(appMenu(shell.os, quit, texts()))
  showMenus()
  window.onLanguage((tag) => {
    followLanguage(tag)
    showMenus()
  })
  window.onVisibility((visible) => push(IPC.APP_WINDOW_VISIBILITY, visible))
  const endDownloads = main.partition.onDownload(tellOfDownload)
  window.onPainted(() => {
    window.reveal()
    // Otherwise the first keys go to the page around the view.
    void window.main.focus().catch(() => {})
    setTimeout(() => void window.main.evaluate(LIFT_VEIL).catch(() => {}), VEIL_DELAY_MS)
  })
  window.onClosed(() => {
    mainWindow = null
    endDownloads()
    dialogs.end()
    endRequests()
    endServices()
  })
  if (process.env.VEKKO_DEVTOOLS === '1') {
    const off = window.main.onLoaded(() => {
      off()
      void window.main.openDevTools()
    })
  }
  reviveDeadPage(window)
  const home = choosePage(window.main)
  // In this order no change is missed: storage is followed before the page's request is answered.
  const following = followPageStorage(window.main)
  void window.main.load(address ?? home)
  await following
  return window
}

/** The browser saves files without a word. */
function tellOfDownload(download: Download): void {
  download.onDone((state, path) => {
    if (state === 'cancelled') return
    push(IPC.APP_DOWNLOAD_ENDED, path ? basename(path) : download.suggestedName, path)
  })
}

/** Brings the app back before the person's eyes. */
export function focusMainWindow(): void {
  mainWindow?.focus().catch(() => {})
}

/** The organisation's icon, or null for the app's own. */
export function showAppIcon(image: string | null): void {
  mainWindow?.setIcon(image).catch(() => {})
}
