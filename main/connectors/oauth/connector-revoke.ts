/*
 * Takes a connection apart in a fixed order: renewals are barred and given time to settle, the
 * service is asked to end the grant, and then the stored token, the access mode and the server's
 * entry are removed. The token and its renewals go by engine and account, the access mode and the
 * server's entry by engine and name.
 */
import { CUSTOM_MCP_ENGINE } from '../../../shared/custom-mcp'
import type { ConnectionAccount, Outcome } from '../../../shared/ipc-records'
import { endsWithin } from '../../system/quit-flush'
import { fetchWithSecret } from '../../../node/system-fetch'
import { forgetAccessMode } from '../access-modes'
import { askServer, connectionPath } from '../server-requests'
import { clientPath, readBuiltInMethod, readClient } from './connector-spec'
import { grants, keyOf } from './grants'
import { buildRevokeRequest } from './revoke-request'
import { refreshesSettled, revokedConnections, stopRefreshLoop } from './token-refresh'

const SETTLED_WITHIN_MS = 5000
const REVOKE_TIMEOUT_MS = 10_000

/**
 * What a caller may replace with its own. The set of revoked connections and the refresh loop stay
 * shared, whatever is passed in.
 */
interface RevokeWorld {
  readonly ask: typeof askServer
  readonly send: typeof fetchWithSecret
  readonly grants: typeof grants
  readonly forgetAccessMode: typeof forgetAccessMode
}
const world: RevokeWorld = { ask: askServer, send: fetchWithSecret, grants, forgetAccessMode }

/** Disconnects an account. Here it always ends; the service hears of it where it can be reached. */
export async function revokeConnection(
  { engine, name, accountEmail }: ConnectionAccount,
  outside = world,
): Promise<Outcome> {
  if (!engine || !name || !accountEmail) {
    return { ok: false, reason: 'engine, name, and accountEmail are required.' }
  }
  if (engine === CUSTOM_MCP_ENGINE) {
    const reason = 'Custom MCP servers are disconnected through their own channel.'
    return { ok: false, reason }
  }
  // Before all else, so that a renewal under way brings nothing back.
  revokedConnections.add(keyOf(engine, accountEmail))
  stopRefreshLoop(engine, accountEmail)
  // A renewal may just be exchanging the token, and only the new one ends the grant.
  await endsWithin(refreshesSettled(engine, accountEmail), SETTLED_WITHIN_MS)
  // Functions, not promises, so that a step starts only when the one before has settled: endGrant
  // must read the token before replace with null removes it.
  for (const step of [
    () => endGrant(engine, accountEmail, outside),
    () => outside.grants.replace(engine, accountEmail, null),
    () => outside.forgetAccessMode(engine, name),
    () => outside.ask(connectionPath(engine, name), { method: 'DELETE' }),
  ]) {
    // A rejection is dropped, so a service that is offline does not keep the token here.
    await step().catch(() => {})
  }
  return { ok: true }
}

async function endGrant(
  engine: string,
  accountEmail: string,
  { ask, grants: held, send }: RevokeWorld,
): Promise<void> {
  const grant = await held.read(engine, accountEmail)
  const oauth = grant && (await readBuiltInMethod(engine, ask))?.oauth
  // Compared with false because an absent supports_revoke means true.
  if (!grant || !oauth?.revoke_url || oauth.supports_revoke === false) return
  const client = await ask(clientPath(engine)).then(readClient, () => ({
    clientId: '',
    clientSecret: '',
  }))
  await send(oauth.revoke_url, {
    method: 'POST',
    ...buildRevokeRequest(engine, grant.token, client),
    signal: AbortSignal.timeout(REVOKE_TIMEOUT_MS),
  })
}
