/** Takes connections away, and tells where that fails. */
import { CUSTOM_MCP_ENGINE } from '../../../../shared/custom-mcp'
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { disconnectConnection, removeFromOrganization } from '../../state/connections/disconnect'
import { confirm, openDialog } from '../../state/dialogs'
import type { ConnectionEntry } from './connection-entries'
import { factsOf } from './connection-facts'

/** The keys of entries that are on their way out. */
export const removing = createStore<ReadonlySet<string>>(new Set())

/**
 * Builds a new set instead of changing the stored one, which others may be reading. Adding or
 * removing the same key twice does no harm.
 */
function setRemoving(key: string, isRemoving: boolean): void {
  const others = new Set(removing.get())
  others.delete(key)
  removing.set(isRemoving ? others.add(key) : others)
}

export async function askToDisconnect(entry: ConnectionEntry): Promise<void> {
  const t = sharedTranslator('library')
  const { engine, name } = entry.connection
  const isServer = engine === CUSTOM_MCP_ENGINE
  // A server's own text comes before the datasource's and the shared one. For other connections
  // this is false, and spreading false adds no message.
  const message = isServer
    ? t('customMcp.detail.disconnectMessage')
    : entry.kind === 'datasource'
      ? t('connectionCard.removeDatasource', { name: entry.subtitle })
      : factsOf(entry, t).isShared && t('connectionCard.disconnectShared')
  const isSure = await confirm({
    title: isServer
      ? t('customMcp.detail.disconnectTitle', { name: entry.title })
      : t('connectionCard.disconnectTitle', { engine, name }),
    ...(message && { message }),
    confirmLabel: t('connectionCard.disconnect'),
    destructive: true,
  })
  if (isSure) await disconnect(entry)
}

/** Answers whether the connection is gone. What went wrong is told. */
export async function disconnect(entry: ConnectionEntry): Promise<boolean> {
  setRemoving(entry.key, true)
  try {
    // Datasource and custom connections both belong to the organisation and are taken away through
    // it.
    await (entry.kind === 'saved'
      ? disconnectConnection(entry.connection)
      : removeFromOrganization(entry.connection))
    return true
  } catch (error) {
    const scope = 'renderer.brisel.views.CustomizeView'
    diagnostic(scope, 'ERROR', 'connectors_delete_failed', error)
    // Cleared before the dialog, because the wait below may last until that is closed, and finally
    // runs only afterwards.
    setRemoving(entry.key, false)
    // The dialog's code is loaded only when a removal fails.
    const load = async () => (await import('./DisconnectFailed')).DisconnectFailed
    await openDialog('disconnect-failed', load, { reason: messageOf(error) })
    // Lets callers such as the drawer stay open and stop what would have followed.
    return false
  } finally {
    setRemoving(entry.key, false)
  }
}
