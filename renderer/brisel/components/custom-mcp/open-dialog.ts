import { reloadConnections } from '../../state/data/connections'
import { openDialog } from '../../state/dialogs'

/** @public for the screens of connections, which offer it where the app can connect such servers */
export const openCustomMcp = () =>
  openDialog('custom-mcp', async () => (await import('./CustomMcpDialog')).CustomMcpDialog, {
    onConnected: () => void reloadConnections(),
  })
