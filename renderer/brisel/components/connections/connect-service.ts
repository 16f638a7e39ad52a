/*
 * Sends a connector to the flow that handles it: `sharepoint` has its own setup or, in
 * organisation mode, a coming-soon dialog, and other ids go to `connectConnector`.
 */
import { isOrgMode } from '../../lib/feature-flags'
import {
  connectConnector,
  type ConnectOptions,
  type ConnectorRef,
} from '../../state/actions/connect'
import { openComingSoon } from '../shell/open-dialogs'
import { openSharePointSetup } from '../sharepoint/open-dialogs'

/** The one way in which every screen begins to connect a service. */
export async function connectService(
  connector: ConnectorRef,
  options?: ConnectOptions,
): Promise<void> {
  // The options reach only this way; both SharePoint dialogs open without them.
  if (connector.id !== 'sharepoint') await connectConnector(connector, options)
  else if (isOrgMode()) {
    await openComingSoon({ feature: connector.label || 'SharePoint', connectorId: connector.id })
  } else await openSharePointSetup()
}
