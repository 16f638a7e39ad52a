import { IPC } from '../../shared/ipc-channels'
import { answer } from '../system/ipc'
import { cancelCurrentOAuth } from './oauth/oauth-service'

const REFUSED = { ok: false, reason: 'Connections cannot be made in this version.' } as const
const NO_CUSTOM_MCP = { ...REFUSED, code: 'unavailable' } as const

/** The page's questions about connections. This build makes none, and says so. */
export function registerConnectorHandlers(): void {
  answer(IPC.OAUTH_CONNECT, () => REFUSED)
  answer(IPC.OAUTH_CANCEL, () => {
    cancelCurrentOAuth()
    return true
  })
  answer(IPC.OAUTH_PICK_DRIVE_FILES, () => REFUSED)
  answer(IPC.OAUTH_CANCEL_PICKER, () => true)
  answer(IPC.KEYCHAIN_REVOKE, () => REFUSED)
  answer(IPC.CONNECTIONS_SET_ACCESS_MODE, () => REFUSED)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_AVAILABLE, () => false)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_CONNECT, () => NO_CUSTOM_MCP)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_TOOLS, () => NO_CUSTOM_MCP)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_SET_TOOLS, () => NO_CUSTOM_MCP)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_RECONNECT, () => NO_CUSTOM_MCP)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_DISCONNECT, () => NO_CUSTOM_MCP)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_SUMMARY, () => NO_CUSTOM_MCP)
  answer(IPC.NOTION_SEARCH_PAGES, () => REFUSED)
  answer(IPC.NOTION_FETCH_PAGE, () => REFUSED)
  answer(IPC.PUBLISH_WITH_APPROVAL, () => REFUSED)
}
