import { connectionsChanged } from '../../state/data/connections'
import { openDialog } from '../../state/dialogs'

/** Only where the app can connect such servers. */
export const openCustomMcp = () =>
  openDialog('custom-mcp', async () => (await import('./CustomMcpDialog')).CustomMcpDialog, {
    onConnected: connectionsChanged,
  })
