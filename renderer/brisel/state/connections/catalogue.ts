/** The services that can be connected. */
import { useEffect } from 'react'
import { createStore, useStore } from '../../../lib/store'
import { type ConnectorEntry, fetchConnectors } from '../../api/connections/connectors'
import { isOrgMode } from '../../lib/feature-flags'

export type Catalogue = readonly ConnectorEntry[]

/** As it was last had: a list that was read once is there at once the next time. */
export const catalogue = createStore<Catalogue>([])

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

export async function reloadCatalogue(): Promise<void> {
  const entries = await fetchConnectors({ includeUnavailable: isOrgMode() })
  if (entries.length > 0) catalogue.set(entries)
}
