/*
 * Takes away a saved connection along the path that fits where its login is kept: through the
 * host's keychain, through the host's own MCP handling, or by deleting the server's record alone.
 * Once that has succeeded, the local list is cut, a sign-in under that name is settled and the
 * change is announced. A failure on the way throws before any of this, so the connection stays in
 * view. Connections of an organisation go by their own ids and skip the local list.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import { textOf } from '../../../../shared/json'
import { readable } from '../../../lib/message-of'
import { CUSTOM_MCP_ENGINE, isCustomMcpId } from '../../../../shared/custom-mcp'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import {
  deleteCustomConnection,
  deleteDatasource,
  deleteDatasourceConnection,
  fetchSavedConnection,
} from '../../api/connections/connectors'
import { whenRefused } from '../../api/core'
import type { ConnectionRef } from '../../lib/turn/types'
import {
  connectionsChanged,
  type CustomConnection,
  type DatasourceConnection,
  savedConnections,
  signInSettled,
} from '../data/connections'

/** Removes what a person connected, with its login. Throws where something of it stays. */
export const disconnectConnection = (connection: ConnectionRef): Promise<void> =>
  disconnect(connection).catch((error: unknown) => {
    // Noted here and thrown on, as the caller still has to tell the person.
    diagnostic('renderer.brisel.App', 'WARNING', 'connectors_disconnect_failed', error)
    throw error
  })

async function disconnect({ engine, name }: ConnectionRef): Promise<void> {
  // A 404 means that the record is already gone, which is as good as deleted. It is a function so
  // that the request starts on the paths that need it and not before.
  const removeRecord = () => whenRefused([404], null, deleteDatasource(engine, name))
  if (engine === CUSTOM_MCP_ENGINE) await disconnectCustomConnection(name, removeRecord)
  else {
    // Outside the desktop app no account is looked up, so the record is deleted directly.
    const account = host.isDesktop ? await accountOf(engine, name) : ''
    if (account) await revoke(engine, name, account)
    else await removeRecord()
  }
  // Engine and name together identify a connection: one of the same engine under another name
  // stays. A list that was not loaded yet is left so.
  const others = savedConnections.get()?.filter((one) => one.engine !== engine || one.name !== name)
  if (others) savedConnections.set(others)
  signInSettled({ engine, name })
  connectionsChanged()
}

/**
 * Typed as unknown so that a missing method can be looked up too, and is simply not found.
 */
const WITH_LOGIN: readonly unknown[] = ['browser_oauth_builtin', 'mcp']

/** The account whose login the app keeps. Empty for connections without one. */
async function accountOf(engine: string, name: string): Promise<string> {
  const detail = await whenRefused([404], null, fetchSavedConnection(engine, name))
  return WITH_LOGIN.includes(detail?.method) ? textOf(detail?.fields?.['account_email']) : ''
}

async function revoke(engine: string, name: string, account: string): Promise<void> {
  const answer = await host.keychainRevoke(engine, name, account)
  // The host reports a failure in its answer; thrown here, it stops `disconnect` before the list
  // is changed.
  if (!answer.ok) throw new Error(answer.reason)
}

/** @param removeRecord for a connection of which the app itself keeps nothing */
export async function disconnectCustomConnection(
  id: string,
  removeRecord: () => Promise<unknown>,
): Promise<void> {
  // Null for an id that is not the app's own kind; such a connection goes straight to
  // `removeRecord`.
  const answer = isCustomMcpId(id) ? await host.customMcpDisconnect(id) : null
  if (answer?.ok) return
  // `unavailable` falls through to the record as well. Other failures throw first, so the record
  // is kept.
  if (answer && answer.code !== 'unavailable') {
    throw new Error(
      readable(answer.reason, sharedTranslator('library')('connectFailures.removeServer')),
    )
  }
  await removeRecord()
}

/** What an organisation's server keeps. */
export async function removeFromOrganization(
  connection: DatasourceConnection | CustomConnection,
): Promise<void> {
  // The two kinds are told apart by which id they carry.
  if ('datasourceId' in connection) await deleteDatasourceConnection(connection.datasourceId)
  else await deleteCustomConnection(connection.connectionId)
  connectionsChanged()
}
