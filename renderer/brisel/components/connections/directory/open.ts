import { host } from '../../../../platform/host'
import { openDialog } from '../../../state/dialogs'
import { openCustomMcp } from '../../custom-mcp/open-dialog'

/** Lists what can be connected. Where that is MCP servers alone, it leads to them at once. */
export const openConnectorPicker = () =>
  host.offers.connectors
    ? openDialog(
        'connector-picker',
        async () => (await import('./ConnectorPicker')).ConnectorPicker,
        {},
      )
    : openCustomMcp()
