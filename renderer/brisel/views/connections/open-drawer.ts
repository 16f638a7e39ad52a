import { openDialog } from '../../state/dialogs'
import type { ConnectionEntry } from './connection-entries'

/** Shows what is known of a connection, and what can be changed. */
export function openConnection(entry: ConnectionEntry): void {
  if (entry.kind === 'saved') {
    const load = async () => (await import('./drawer/ConnectionDrawer')).ConnectionDrawer
    void openDialog('connection', load, { entry })
  } else if (entry.kind === 'datasource') {
    const load = async () => (await import('./drawer/DatasourceDrawer')).DatasourceDrawer
    void openDialog('datasource', load, { entry })
  }
}
