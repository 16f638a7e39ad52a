import type { SavedConnection } from '../../api/connections/connectors'
import { openDialog } from '../../state/dialogs'

/**
 * @param name of the connection to change; without it, a new one is made
 * @returns the saved connection, or nothing when the person turned away
 */
export const openSharePointSetup = (name?: string): Promise<SavedConnection | undefined> =>
  openDialog<{ readonly name?: string }, SavedConnection>(
    'sharepoint-setup',
    async () => (await import('./SharePointSetupDialog')).SharePointSetupDialog,
    { name },
  )
