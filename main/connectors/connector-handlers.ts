/*
 * Connects the page's requests about sign-ins, access modes, pickers, Notion pages and publishing
 * to the functions that carry them out. One call registers all the handlers; most pass their
 * options straight on, while the access mode is checked here first. The callback that brings the
 * window forward is handed to the flows that lead through a browser.
 */
import { diagnostic } from '../../shared/diagnostics'
import { IPC } from '../../shared/ipc-channels'
import type {
  BuiltInOAuthOptions,
  BuiltInOAuthResult,
  OAuthConnectOptions,
  OAuthConnectResult,
} from '../../shared/ipc-records'
import { answer } from '../system/ipc'
import { isAccessMode, setConnectionAccessMode } from './access-modes'
import { cancelCustomMcpConnects } from './mcp/custom-mcp-connect'
import { registerCustomMcpHandlers } from './mcp/custom-mcp-handlers'
import { takeNotices } from './notify-renderer'
import { connectBuiltIn } from './oauth/connector-connect'
import { revokeConnection } from './oauth/connector-revoke'
import { cancelCurrentOAuth, oauthConnect } from './oauth/oauth-service'
import { cancelCurrentDrivePicker } from './pickers/drive-picker-service'
import { fetchNotionPage, searchNotionPages } from './pickers/notion-pages'
import { pickDriveFiles } from './pickers/pick-drive-files'
import { publishWithApproval } from './publish-approval'

/**
 * The page's questions about connections.
 * @param focusMainWindow brings the person back from their browser
 */
export function registerConnectorHandlers(focusMainWindow: () => void): void {
  answer(IPC.OAUTH_CONNECT, (options) => handleOAuthConnect(options, focusMainWindow))
  // One cancel request covers both kinds of sign-in, since it doesn't say which of them is under
  // way.
  answer(IPC.OAUTH_CANCEL, () => {
    cancelCurrentOAuth()
    cancelCustomMcpConnects()
    return true
  })
  answer(IPC.OAUTH_TAKE_REFRESH_ERRORS, takeNotices)
  answer(IPC.KEYCHAIN_REVOKE, (connection) => revokeConnection(connection))
  answer(IPC.OAUTH_PICK_DRIVE_FILES, (options) => pickDriveFiles(options, focusMainWindow))
  answer(IPC.OAUTH_CANCEL_PICKER, () => {
    cancelCurrentDrivePicker()
    return true
  })
  answer(IPC.CONNECTIONS_SET_ACCESS_MODE, async ({ engine, name, accessMode }) => {
    if (!engine || !name) return { ok: false, reason: 'engine and name are required.' }
    // The page's value is checked at run time, as its declared type proves nothing about what was
    // really sent; "admin", for instance, is refused before the keychain is touched.
    if (!isAccessMode(accessMode)) {
      return { ok: false, reason: 'accessMode must be read, write or none.' }
    }
    // Keychain errors can reject here, so they are logged and turned into the same kind of result
    // as a refusal.
    return setConnectionAccessMode(engine, name, accessMode).catch((error: unknown) => {
      diagnostic('main.app', 'WARNING', 'connections_set_access_mode_failed', error)
      return { ok: false, reason: 'Could not change tool access.' }
    })
  })
  answer(IPC.NOTION_SEARCH_PAGES, ({ name, query }) => searchNotionPages(name, query))
  answer(IPC.NOTION_FETCH_PAGE, ({ name, page }) => fetchNotionPage(name, page))
  answer(IPC.PUBLISH_WITH_APPROVAL, (options) => publishWithApproval(options))
  registerCustomMcpHandlers(focusMainWindow)
}

/** With the app's own client only the account's name comes back; with the person's, their tokens. */
async function handleOAuthConnect(
  options: BuiltInOAuthOptions | OAuthConnectOptions,
  onSignedIn: () => void,
): Promise<BuiltInOAuthResult | OAuthConnectResult> {
  // The fields decide the case: an engine without an authUrl goes to the built-in flow, which gets
  // the callback itself. Anything else takes the general flow, and the window is focused only if
  // that succeeds.
  if ('engine' in options && !('authUrl' in options)) return connectBuiltIn(options, onSignedIn)
  const result = await oauthConnect(options as OAuthConnectOptions)
  if (result.ok) onSignedIn()
  return result
}
