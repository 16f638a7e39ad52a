/*
 * Registers one listener for the page's requests to the server and hands back the shell's `Off`,
 * which the caller keeps. The gates are given in order: the wait for a starting server comes
 * before the check on creating responses.
 */
import type { AppWindow, Off, Shell } from '../../shell/types'
import { gateQuorlResponseCreationRequest } from '../account/quorl-response-request-gate'
import type { DocumentPreviewGuard } from '../server/document-preview-guard'
import { untilServerStartSettles } from '../server/request-hold'
import { getServerPort } from '../server/server-state'
import {
  gatesInOrder,
  holdWhileServerStarts,
  serverTokenListener,
} from '../server/server-token-listener'

/** Requests of the page to the server wait while it starts, and leave with what opens it. */
export function guardServerRequests(
  shell: Shell,
  window: AppWindow,
  apiPort: number,
  guard: DocumentPreviewGuard,
): Off {
  const port = () => apiPort
  return shell.onApiRequest(
    getServerPort,
    serverTokenListener({
      guard,
      serverPort: port,
      // Looked up when asked, since the window can close while the listener is still registered.
      mainWindow: () => (window.closed ? null : window.main),
      gate: gatesInOrder(
        holdWhileServerStarts(port, untilServerStartSettles),
        gateQuorlResponseCreationRequest(port),
      ),
    }),
  )
}
