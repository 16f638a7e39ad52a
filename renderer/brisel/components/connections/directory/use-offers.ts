import { useEffect, useState } from 'react'
import { host } from '../../../../platform/host'
import { fetchCanBuildCustomConnector } from '../../../api/connections/connectors'
import { isOrgMode } from '../../../lib/feature-flags'

/** Ways to connect what the catalogue does not have. */
export interface Offers {
  /** The agent builds a connector together with the person. */
  readonly canBuild: boolean
  /** The app connects an MCP server by its address. */
  readonly canAddServer: boolean
}

export function useOffers(): Offers {
  const [offers, setOffers] = useState<Offers>({ canBuild: false, canAddServer: false })
  useEffect(() => {
    let isShown = true
    const offer = (change: Partial<Offers>) =>
      isShown && setOffers((known) => ({ ...known, ...change }))
    void fetchCanBuildCustomConnector().then((canBuild) => offer({ canBuild }))
    if (!isOrgMode()) {
      host.customMcpAvailable().then(
        (canAddServer) => offer({ canAddServer }),
        () => undefined,
      )
    }
    return () => {
      isShown = false
    }
  }, [])
  return offers
}
