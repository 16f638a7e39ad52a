/** The services that can be connected. */
import { useEffect } from 'react'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import {
  type ConnectorEntry,
  fetchCanBuildCustomConnector,
  fetchConnectors,
} from '../../api/connections/connectors'
import { isOrgMode } from '../../lib/feature-flags'

export type Catalogue = readonly ConnectorEntry[]

/** As it was last had: a list that was read once is there at once the next time. */
export const catalogue = createStore<Catalogue>([])

/** Ways to connect what the catalogue does not have. */
export interface Offers {
  /** The agent builds a connector together with the person. */
  readonly canBuild: boolean
  /** The app connects an MCP server by its address. */
  readonly canAddServer: boolean
}

export const offers = createStore<Offers>({ canBuild: false, canAddServer: false })

let isAsked = false

/** For screens that only show what is connected. */
export function useCatalogue(): Catalogue {
  const entries = useStore(catalogue)
  useEffect(() => {
    if (isAsked || catalogue.get().length > 0) return
    isAsked = true
    void reloadCatalogue().finally(() => {
      isAsked = false
    })
  }, [])
  return entries
}

/** For screens that do without it. */
export const reloadCatalogue = (): Promise<void> => loadCatalogue().catch(() => undefined)

/** All at once: what came later would move a list that somebody is about to press. */
export async function loadCatalogue(): Promise<void> {
  const [entries, canBuild, canAddServer] = await Promise.all([
    fetchConnectors({ includeUnavailable: isOrgMode() }),
    fetchCanBuildCustomConnector(),
    !isOrgMode() && host.customMcpAvailable().catch(() => false),
  ])
  offers.set({ canBuild, canAddServer })
  if (entries.length > 0) catalogue.set(entries)
}
