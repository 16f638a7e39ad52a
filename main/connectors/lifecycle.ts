import { syncAppHeldMcpConnections } from './mcp-app-held'
import { startOrphanRefreshLoops } from './oauth/resume-refresh'
import { refreshAfterSleep, stopAllRefreshLoops } from './oauth/token-refresh'

/** What connections need of the app's own life. */

/** After each start of the server, which may work for another account than the one before. */
export async function resumeConnections(): Promise<void> {
  await startOrphanRefreshLoops()
  await syncAppHeldMcpConnections()
}

export function renewConnectionsAfterSleep(): void {
  refreshAfterSleep()
}

/** Before the server stops: a token that was redeemed could not be delivered any more. */
export function stopRenewingConnections(): void {
  stopAllRefreshLoops()
}
