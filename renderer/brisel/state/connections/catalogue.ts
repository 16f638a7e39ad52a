/** The services that can be connected. */
import { createStore } from '../../../lib/store'
import { type ConnectorEntry, fetchConnectors } from '../../api/connections/connectors'
import { isOrgMode } from '../../lib/feature-flags'

export type Catalogue = readonly ConnectorEntry[]

/** As it was last had: a list that was read once is there at once the next time. */
export const catalogue = createStore<Catalogue>([])

export async function reloadCatalogue(): Promise<void> {
  const entries = await fetchConnectors({ includeUnavailable: isOrgMode() })
  if (entries.length > 0) catalogue.set(entries)
}
