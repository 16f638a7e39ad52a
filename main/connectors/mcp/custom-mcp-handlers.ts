/*
 * Binds each IPC channel for custom MCP servers to the function that answers it, and passes the
 * page's request on. Connect and reconnect can send the person to a browser, so a success there
 * also brings the main window back.
 */
import { IPC } from '../../../shared/ipc-channels'
import { answer } from '../../system/ipc'
import { connectCustomMcp } from './custom-mcp-connect'
import {
  customMcpAvailable,
  customSummary,
  disconnectCustom,
  listCustomTools,
  reconnectCustom,
  setCustomTools,
} from './custom-mcp-manage'

/**
 * The page's questions about MCP servers that a person adds.
 * @param focusMainWindow brings the person back from their browser
 */
export function registerCustomMcpHandlers(focusMainWindow: () => void): void {
  answer(IPC.CONNECTIONS_CUSTOM_MCP_AVAILABLE, customMcpAvailable)
  answer(IPC.CONNECTIONS_CUSTOM_MCP_CONNECT, async (options) => {
    const result = await connectCustomMcp(options)
    // A refused or cancelled connect leaves the focus where it is; the page finds the reason in
    // `result`.
    if (result.ok) focusMainWindow()
    return result
  })
  answer(IPC.CONNECTIONS_CUSTOM_MCP_SUMMARY, (request) => customSummary(request))
  answer(IPC.CONNECTIONS_CUSTOM_MCP_TOOLS, (request) => listCustomTools(request))
  answer(IPC.CONNECTIONS_CUSTOM_MCP_SET_TOOLS, (request) => setCustomTools(request))
  answer(IPC.CONNECTIONS_CUSTOM_MCP_RECONNECT, async (request) => {
    const result = await reconnectCustom(request)
    if (result.ok) focusMainWindow()
    return result
  })
  answer(IPC.CONNECTIONS_CUSTOM_MCP_DISCONNECT, (request) => disconnectCustom(request))
}
