import { diagnostic } from '../../../shared/diagnostics'
import { asList, asRecord, isRecord, isText, type JsonRecord } from '../../../shared/json'
import { isOAuthEngine } from '../../keychain/connector-clients'
import { type AskServer, askServer, connectionPath, recordIn } from '../server-requests'
import { isBuiltInMethod, readBuiltInMethod } from './connector-spec'
import { grants } from './grants'
import {
  hasRefreshLoop,
  servedStore,
  startRefreshLoop,
  stopForeignRefreshLoops,
} from './token-refresh'

const LOG = 'main.app'

interface World {
  readonly ask: AskServer
  readonly servedStore: typeof servedStore
  readonly grants: Pick<typeof grants, 'read'>
  readonly start: typeof startRefreshLoop
}
const world: World = { ask: askServer, servedStore, grants, start: startRefreshLoop }

/** After each start of the server: its connections are kept fresh, and no other account's. */
export async function startOrphanRefreshLoops(outside = world): Promise<void> {
  stopForeignRefreshLoops()
  try {
    for (const { engine, name } of await listConnections(outside.ask)) {
      await resume(engine, name, outside).catch((error: unknown) => {
        diagnostic(LOG, 'WARNING', 'token_refresh_could_not_resume_loop_for', error)
      })
    }
  } catch (error) {
    diagnostic(LOG, 'WARNING', 'token_refresh_orphan_cleanup_failed', error)
  }
}

interface ListedConnection {
  readonly engine: string
  readonly name: string
}

/** What the server has. Rejects where it cannot say. */
export async function listConnections(ask: AskServer): Promise<readonly ListedConnection[]> {
  const response = await ask('/connectors/connections/')
  if (!response.ok) throw Object.assign(new Error('No list'), { status: response.status })
  const answer: unknown = await response.json()
  const entries = asList(answer)
  return entries.flatMap((entry) =>
    isRecord(entry) && isText(entry['engine']) && isText(entry['name'])
      ? [{ engine: entry['engine'], name: entry['name'] }]
      : [],
  )
}

export const fieldsOf = (detail: JsonRecord): JsonRecord => asRecord(detail['fields'])

async function resume(engine: string, name: string, outside: World): Promise<void> {
  if (!isOAuthEngine(engine)) return
  const store = outside.servedStore()
  const response = await outside.ask(connectionPath(engine, name))
  if (!response.ok) return
  const detail = await recordIn(response)
  // Other fields that would tell come back masked.
  if (!isBuiltInMethod(detail['method'])) return
  const { status, account_email: accountEmail, expires_at: expiresAt } = fieldsOf(detail)
  if (status === 'needs_reconnect' || !isText(accountEmail) || !isText(expiresAt)) return
  if (hasRefreshLoop(engine, accountEmail)) return
  const oauth = (await readBuiltInMethod(engine, outside.ask))?.oauth
  if (!oauth?.token_url || oauth.supports_refresh === false) return
  // Who disconnects an account in one organisation ends its grant for all. Its token still works for a while.
  const isGone = await outside.grants.read(engine, accountEmail).then(
    (grant) => grant === null,
    () => false,
  )
  // Another account's server may have taken over since.
  if (outside.servedStore() !== store) return
  outside.start({
    engine,
    name,
    accountEmail,
    expiresAt,
    tokenUrl: oauth.token_url,
    tokenAuthStyle: oauth.token_auth_style,
    refreshTokenOptional: isGone || oauth.refresh_token_optional === true,
  })
  diagnostic(LOG, 'INFO', 'token_refresh_resumed_loop_for')
}
