import { openDialog } from '../../../state/dialogs'

/** Lists what can be connected. */
export const openConnectorPicker = () =>
  openDialog(
    'connector-picker',
    async () => (await import('./ConnectorPicker')).ConnectorPicker,
    {},
  )
