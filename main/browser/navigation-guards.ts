import { lookup } from 'node:dns/promises'
import { BUILD_HOSTED_DOMAIN, BUILD_HOSTED_SHORT_DOMAIN } from '../../shared/build-channel.gen'
import {
  closedBy,
  isIpLiteral,
  isLoopback,
  isMetadataAddress,
} from '../../shell/host-page/closed-places.js'
import type { ClosedPlaces, Navigation } from '../../shell/types'

/**
 * Where no page goes, and no agent. A browser that is signed in to the hosted service would let an agent act
 * as the person there: make keys, and approve its own steps.
 */
export const CLOSED: Omit<ClosedPlaces, 'ports'> = {
  domains: [
    {
      name: BUILD_HOSTED_DOMAIN,
      open: [BUILD_HOSTED_DOMAIN, `docs.${BUILD_HOSTED_DOMAIN}`],
    },
    { name: BUILD_HOSTED_SHORT_DOMAIN, open: [] },
  ],
  // Here clouds give a machine its keys.
  hosts: ['metadata', 'metadata.google.internal'],
}

const REFUSALS = {
  invalid: 'that is not a valid address',
  domain: "Tasmery's sign-in and app hosts are blocked in this browser",
  'link-local': 'link-local and cloud metadata addresses are blocked in this browser',
}

/** Why no page may reach the address, in words for the agent, or null. */
export function refusedDestination(address: string): string | null {
  const reason = closedBy(address, { ...CLOSED, ports: [] })
  return reason === null || reason === 'port' ? null : REFUSALS[reason]
}

/** What may fill a tab. */
export function navigationAllowed(address: string): boolean {
  return (
    address === 'about:blank' ||
    (URL.canParse(address) && /^https?:$/.test(new URL(address).protocol))
  )
}

type Resolve = (host: string) => Promise<readonly string[]>
const resolveHost: Resolve = async (host) =>
  (await lookup(host, { all: true })).map(({ address }) => address)

/**
 * Whether a name leads to a closed place, which its spelling doesn't tell. A name that can't be resolved fails by
 * itself.
 */
export async function leadsToClosed(
  address: string,
  ports: readonly number[],
  resolve: Resolve = resolveHost,
): Promise<boolean> {
  const { hostname, protocol, port } = new URL(address)
  if (isIpLiteral(hostname)) return false
  const found = await resolve(hostname).catch(() => [])
  const asked = Number(port) || (protocol === 'https:' ? 443 : 80)
  return found.some((ip) => isMetadataAddress(ip) || (isLoopback(ip) && ports.includes(asked)))
}

/**
 * Judges the documents of a tab. All other requests are judged by the host page, and by the browser: it lets no
 * page from elsewhere into the person's own network.
 */
export const guardNavigation =
  (ports: () => readonly number[], resolve?: Resolve) =>
  async ({ url, isMainFrame }: Navigation): Promise<'allow' | 'deny' | 'block'> => {
    if (!navigationAllowed(url)) return isMainFrame ? 'deny' : 'allow'
    if (url === 'about:blank') return 'allow'
    return (await leadsToClosed(url, ports(), resolve)) ? 'block' : 'allow'
  }
