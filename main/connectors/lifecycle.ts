import { appSecretGeneration } from '../server/app-secret'
import { activeStoreRoot } from '../server/server-state'
import { syncCustomMcpConnections } from './mcp/custom-mcp-held'
import { refreshCustomAfterSleep, stopAllCustomRefreshLoops } from './mcp/custom-mcp-refresh'
import { syncAppHeldMcpConnections } from './mcp-app-held'
import { startOrphanRefreshLoops } from './oauth/resume-refresh'
import { refreshAfterSleep, stopAllRefreshLoops } from './oauth/token-refresh'

/** What connections need of the app's own life. */

/** After each start of the server, which may work for another account than the one before. */
export async function resumeConnections(): Promise<void> {
  await Promise.all([resumeAddedServers(), resumeAccounts()])
}

async function resumeAccounts(): Promise<void> {
  await startOrphanRefreshLoops()
  await syncAppHeldMcpConnections()
}

async function resumeAddedServers(): Promise<void> {
  const store = activeStoreRoot()
  const run = appSecretGeneration()
  const isCurrent = () => run !== null && appSecretGeneration() === run
  if (store !== null) await syncCustomMcpConnections(store, isCurrent)
}

export function renewConnectionsAfterSleep(): void {
  refreshAfterSleep()
  refreshCustomAfterSleep()
}

/** Before the server stops: a token that was redeemed could not be delivered any more. */
export function stopRenewingConnections(): void {
  stopAllRefreshLoops()
  stopAllCustomRefreshLoops()
}
