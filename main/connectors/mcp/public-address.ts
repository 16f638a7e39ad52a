import { BlockList, isIP } from 'node:net'

/**
 * Which addresses belong to the public internet. What a person types as a server, and what such a
 * server names, may lead to no other.
 */
const REFUSED_V4 = [
  ['0.0.0.0', 8], // this network
  ['10.0.0.0', 8], // private
  ['100.64.0.0', 10], // shared behind a provider's translation
  ['127.0.0.0', 8], // this machine
  ['169.254.0.0', 16], // this link
  ['172.16.0.0', 12], // private
  ['192.0.0.0', 24], // protocol assignments
  ['192.0.2.0', 24], // documentation
  ['192.88.99.0', 24], // 6to4 relays
  ['192.168.0.0', 16], // private
  ['198.18.0.0', 15], // benchmarks
  ['198.51.100.0', 24], // documentation
  ['203.0.113.0', 24], // documentation
  ['224.0.0.0', 4], // multicast
  ['240.0.0.0', 4], // reserved, and the broadcast address
] as const

const REFUSED_V6 = [
  ['::', 8], // this machine, and IPv4 addresses in several disguises
  ['100::', 64], // discarded
  ['2001::', 23], // protocol assignments, Teredo among them
  ['2001:db8::', 32], // documentation
  ['2002::', 16], // 6to4, which carries an IPv4 address
  ['3fff::', 20], // documentation
  ['5f00::', 16], // segment routing
  ['fc00::', 7], // unique local
  ['fe80::', 10], // this link
  ['fec0::', 10], // this site
  ['ff00::', 8], // multicast
] as const

/** Two lists: in one, the first row for IPv6 would refuse every IPv4 address as well. */
const refusedV4 = blockListOf('ipv4', REFUSED_V4)
const refusedV6 = blockListOf('ipv6', REFUSED_V6)

function blockListOf(
  family: 'ipv4' | 'ipv6',
  rows: readonly (readonly [network: string, prefix: number])[],
): BlockList {
  const list = new BlockList()
  for (const [network, prefix] of rows) list.addSubnet(network, prefix, family)
  return list
}

/** Takes an address as a resolver or a URL writes it. Names are not addresses, and not public. */
export function isPublicAddress(address: string): boolean {
  const bare = withoutBrackets(address)
  const mapped = mappedV4(bare)
  if (mapped !== null) return isPublicAddress(mapped)
  switch (isIP(bare)) {
    case 4:
      return !refusedV4.check(bare, 'ipv4')
    case 6:
      // An address with a zone is one of this machine's own links.
      return !bare.includes('%') && !refusedV6.check(bare, 'ipv6')
    default:
      return false
  }
}

/** @param host as a URL writes it */
export const isIpLiteralHost = (host: string): boolean => isIP(withoutBrackets(host)) !== 0

export const withoutBrackets = (host: string): string => /^\[(.*)\]$/s.exec(host)?.[1] ?? host

/** The IPv4 address within an IPv6 one, in both ways of writing it. */
function mappedV4(address: string): string | null {
  const lower = address.toLowerCase()
  const dotted = /^::ffff:(\d{1,3}(?:\.\d{1,3}){3})$/.exec(lower)?.[1]
  if (dotted !== undefined) return dotted
  const [, high, low] = /^::ffff:([\da-f]{1,4}):([\da-f]{1,4})$/.exec(lower) ?? []
  if (high === undefined || low === undefined) return null
  return [high, low]
    .map((group) => Number.parseInt(group, 16))
    .flatMap((group) => [group >> 8, group & 0xff])
    .join('.')
}
