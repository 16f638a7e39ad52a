import { APP_ORIGIN } from '../../shared/app-origin'
import { normalizeExternalBrowserUrl } from '../../shared/external-url'
import type { AppWindow, Navigation, Shell, ViewRules } from '../../shell/types'
import type { DocumentPreviewGuard } from '../server/document-preview-guard'
import { showContextMenu } from './edit-menu'
import { rendererPermission } from './renderer-permissions'

/** Switching account or organisation and signing out all replace the page by reloading it. */
export const isSelfReload = (address: unknown, current: unknown): boolean =>
  typeof address === 'string' && address !== '' && address === current

/** The page never leaves the app: whatever leads elsewhere opens in the system's browser. */
export function pageRules(
  shell: Shell,
  window: AppWindow,
  guard: DocumentPreviewGuard,
  dialog: ViewRules['dialog'],
): ViewRules {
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
    dialog,
    contextMenu: (context) => showContextMenu(window, context),
  }
}
