import { lookup } from 'node:dns/promises'
import type { ClientRequest, IncomingMessage } from 'node:http'
import { Agent, request } from 'node:https'
import type { RequestOptions } from 'node:https'
import { BlockList, isIP } from 'node:net'
import { USER_AGENT } from '../../shared/product-name'

/**
 * The way to servers that a person typed: over HTTPS, to the public internet alone, and to the very
 * addresses that were checked. Tests hand in another internet.
 */
export interface Internet {
  readonly lookupAll: (host: string) => Promise<readonly Address[]>
  readonly isAllowedAddress: (address: string) => boolean
  readonly request: (options: RequestOptions) => ClientRequest
}

interface Address {
  readonly address: string
  readonly family: number
}

const listOf = (family: 'ipv4' | 'ipv6', networks: string) => {
  const list = new BlockList()
  for (const network of networks.trim().split(/\s+/)) {
    const [address = '', prefix] = network.split('/')
    list.addSubnet(address, Number(prefix), family)
  }
  return list
}

const NOT_PUBLIC_V4 = listOf(
  'ipv4',
  `0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24
   192.0.2.0/24 192.88.99.0/24 192.168.0.0/16 198.18.0.0/15 198.51.100.0/24 203.0.113.0/24
   224.0.0.0/4 240.0.0.0/4`,
)
/** Everything that was ever given out lies here, but for a few corners. */
const GLOBAL_V6 = listOf('ipv6', '2000::/3')
const NOT_PUBLIC_V6 = listOf('ipv6', '2001::/23 2001:db8::/32 2002::/16 3fff::/20')

const isPublic = (address: string) =>
  isIP(address) === 4
    ? !NOT_PUBLIC_V4.check(address, 'ipv4')
    : isIP(address) === 6 &&
      !address.includes('%') &&
      GLOBAL_V6.check(address, 'ipv6') &&
      !NOT_PUBLIC_V6.check(address, 'ipv6')

export const internet: Internet = {
  lookupAll: (host) => lookup(host, { all: true }),
  isAllowedAddress: isPublic,
  request,
}

/** By the names that the app has words for. */
type NetworkFault = 'refused_address' | 'unreachable'

export class NetworkError extends Error {
  constructor(readonly code: NetworkFault) {
    super(
      code === 'refused_address'
        ? 'This address is not on the public internet.'
        : 'The server could not be reached.',
    )
  }
}

/** The address in the form in which it will be used, or null for one that never can be. */
export function usableUrl(given: string): string | null {
  const url = URL.parse(given)
  const isUsable = url?.protocol === 'https:' && !url.username && !url.password && !url.hash
  return isUsable ? url.href : null
}

async function addressesOf({ hostname }: URL, { lookupAll, isAllowedAddress }: Internet) {
  const literal = hostname.replace(/^\[|\]$/g, '')
  const family = isIP(literal)
  const found = family ? [{ address: literal, family }] : await lookupAll(hostname).catch(() => [])
  if (found.length === 0) throw new NetworkError('unreachable')
  if (!found.every(({ address }) => isAllowedAddress(address))) {
    throw new NetworkError('refused_address')
  }
  return found
}

/** Whether a name leads anywhere is found out, and told, by whoever goes there. */
export const checkAddress = (url: string, via: Internet) =>
  addressesOf(new URL(url), via).catch((error: NetworkError) => {
    if (error.code === 'refused_address') throw error
  })

export interface Exchange {
  readonly method: 'POST' | 'DELETE'
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
  readonly signal: AbortSignal
}

/** Sends a request, and answers as soon as the answer begins. No redirect is followed. */
export async function send(
  address: string,
  { method, headers, body, signal }: Exchange,
  via: Internet,
): Promise<IncomingMessage> {
  const url = new URL(address)
  const found = await addressesOf(url, via)
  return new Promise((resolve, reject) => {
    const asked = via.request({
      method,
      headers: {
        'user-agent': USER_AGENT,
        ...headers,
        ...(body && { 'content-length': Buffer.byteLength(body) }),
      },
      hostname: url.hostname.replace(/^\[|\]$/g, ''),
      port: url.port || 443,
      path: url.pathname + url.search,
      agent: new Agent({ keepAlive: false }),
      lookup: (_host, { all }, callback) => {
        if (all) callback(null, [...found])
        else callback(null, found[0]?.address ?? '', found[0]?.family)
      },
      signal,
    })
    asked.on('error', () => reject(new NetworkError('unreachable')))
    asked.on('response', resolve)
    asked.end(body)
  })
}
