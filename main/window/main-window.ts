import { basename } from 'node:path'
import { APP_ORIGIN } from '../../shared/app-origin'
import { diagnostic } from '../../shared/diagnostics'
import { normalizeExternalBrowserUrl } from '../../shared/external-url'
import { IPC } from '../../shared/ipc-channels'
import { isPackaged } from '../../shell/application'
import type {
  AppWindow,
  Download,
  Navigation,
  Off,
  Shell,
  View,
  ViewRules,
} from '../../shell/types'
import { devMode } from '../home/home-settings'
import { restoreAppIcon } from '../account/hosted/org-branding'
import { gateQuorlResponseCreationRequest } from '../account/quorl-response-request-gate'
import {
  type DocumentPreviewGuard,
  guardDocumentPreviewFrames,
} from '../server/document-preview-guard'
import { untilServerStartSettles } from '../server/request-hold'
import { getServerPort } from '../server/server-state'
import {
  gatesInOrder,
  holdWhileServerStarts,
  serverTokenListener,
} from '../server/server-token-listener'
import { getBundledPath, resolveRendererLoad, rollbackUI } from '../updates/ui-updater'
import { appMenu } from './app-menu'
import { getIconPath } from './app-icon'
import { armOtaBootSelfHeal } from './boot-self-heal'
import { contextMenuFor } from './edit-menu'
import { isSelfReload } from './external-url'
import { followLanguage, texts } from './language'
import { connectPage, push } from '../system/ipc'
import { mainWindowWebPreferences } from './main-window-preferences'
import { PAGE_URL, servePageFrom, servePageFromDevServer } from './page-files'
import { followPageStorage } from './page-storage'
import { reviveDeadPage } from './page-life'
import { rendererPermission } from './renderer-permissions'
import { installHideOnClose } from './window-close'

/** The cover over the loading page fades once the window is seen, or nobody would see it fade. */
const VEIL_DELAY_MS = 140
const LIFT_VEIL = `document.getElementById('boot-veil')?.classList.add('boot-veil--fade')`

export interface MainWindowOptions {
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

const info = (event: string) => diagnostic('main.app', 'INFO', event)

let mainWindow: AppWindow | null = null

export async function createWindow(options: MainWindowOptions): Promise<AppWindow> {
  const { shell, apiPort, quit, isQuitting, startServices, address } = options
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

  const guard = guardDocumentPreviewFrames(window.main)
  guardServerRequests(options, window.main, guard)
  connectPage(window.main)
  window.main.setRules(pageRules(shell, window, guard))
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
  await followPageStorage(window.main)
  void window.main.load(address ?? home)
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

/** Requests to the server wait while it starts, and leave with what opens it. */
function guardServerRequests(
  { shell, apiPort }: MainWindowOptions,
  page: View,
  guard: DocumentPreviewGuard,
): void {
  const port = () => apiPort
  shell.onApiRequest(
    getServerPort,
    serverTokenListener({
      guard,
      serverPort: port,
      mainWindow: () => (mainWindow?.main === page ? page : null),
      gate: gatesInOrder(
        holdWhileServerStarts(port, untilServerStartSettles),
        gateQuorlResponseCreationRequest(port),
      ),
    }),
  )
}

/** The page never leaves the app: whatever leads elsewhere opens in the system's browser. */
function pageRules(shell: Shell, window: AppWindow, guard: DocumentPreviewGuard): ViewRules {
  const openOutside = (address: string) => {
    const url = normalizeExternalBrowserUrl(address)
    if (url !== null) void shell.os.openExternal(url).catch(() => {})
  }
  return {
    navigate(navigation: Navigation) {
      if (guard.navigate(navigation) === 'deny') return 'deny'
      if (!navigation.isMainFrame || isSelfReload(navigation.url, window.main.url)) return 'allow'
      openOutside(navigation.url)
      return 'deny'
    },
    popup(url, isByPerson) {
      // What an agent made runs here, too, and may not send people anywhere by itself.
      if (isByPerson) openOutside(url)
      return 'deny'
    },
    permission: rendererPermission(APP_ORIGIN),
    contextMenu(context) {
      const items = contextMenuFor(context, texts())
      if (items.length > 0) void window.popupMenu(items, context.at)
    },
  }
}

/** Decides which build of the page is served, and answers its address. */
function choosePage(page: View): string {
  const mode = devMode()
  const live = mode === 'live' || (!isPackaged && process.env.VITE_DEV === '1')
  if (live) {
    info('main_dev_mode_live_loading_from_http_localhost')
    servePageFromDevServer(
      process.env.VITE_RENDERER_URL ?? `http://localhost:${process.env.VITE_RENDERER_PORT ?? 5173}`,
    )
    return PAGE_URL
  }
  const chosen = mode === 'full' ? null : resolveRendererLoad()
  info(
    chosen
      ? 'main_loading_renderer_from'
      : 'main_dev_mode_full_using_bundled_renderer_skipping_ota_cache',
  )
  if (chosen?.kind === 'ota') {
    armOtaBootSelfHeal(page, rollbackUI, () => {
      servePageFrom(getBundledPath())
      void page.load(PAGE_URL)
    })
  }
  servePageFrom(chosen?.path ?? getBundledPath())
  return PAGE_URL
}
