import { host } from '../../../platform/host'

const CUSTOM_ID = /^cm-[0-9a-f]{32}$/

/**
 * Removes an MCP server that a person added, with its login. Throws where something of it stays.
 * @param removeRecord for a connection of which the app itself keeps nothing
 */
export async function disconnectCustomConnection(
  id: string,
  removeRecord: () => Promise<unknown>,
): Promise<void> {
  const answer = CUSTOM_ID.test(id) ? await host.customMcpDisconnect(id) : null
  if (answer?.ok) return
  if (answer && answer.code !== 'unavailable') {
    throw new Error(answer.reason || 'Could not remove the server.')
  }
  await removeRecord()
}
