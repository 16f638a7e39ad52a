import { savedConnections } from '../../state/data/connections'
import { openDialog } from '../../state/dialogs'
import { openSharePointSetup } from './open-dialogs'

/**
 * Copies files into a project. Whoever has no connection yet makes one on the way. An organisation's
 * server has no such files.
 */
export async function startSharePointImport(projectName: string): Promise<void> {
  const known = savedConnections.get()?.filter(({ engine }) => engine === 'sharepoint') ?? []
  const made = known.length === 0 ? await openSharePointSetup() : undefined
  const connections = made ? [made] : known
  if (connections.length === 0) return
  const load = async () => (await import('./SharePointImportModal')).SharePointImportModal
  await openDialog('sharepoint-import', load, { projectName, connections })
}
