// Which addresses no page may reach. The host page must answer each request at once, so the rule stands here;
// the main process uses the same one.

/** @import { ClosedPlaces } from '../types' */

/** @typedef {'invalid' | 'domain' | 'link-local' | 'port'} Reason */

const DOTTED = /^\d{1,3}(\.\d{1,3}){3}$/

/**
 * A host as it is compared: an IPv4 address inside an IPv6 one in its own form.
 * @param {string} host
 */
export function plainHost(host) {
  const plain = host
    .toLowerCase()
    .replace(/\.+$/, '')
    .replace(/^\[(.*)\]$/, '$1')
  const [, mapped] = /^::ffff:(.+)$/.exec(plain) ?? []
  if (mapped === undefined) return plain
  if (DOTTED.test(mapped)) return mapped
  const [, high, low] = /^([\da-f]{1,4}):([\da-f]{1,4})$/.exec(mapped) ?? []
  if (high === undefined || low === undefined) return plain
  return [high, low]
    .map((group) => parseInt(group, 16))
    .flatMap((group) => [group >> 8, group & 255])
    .join('.')
}

/** @param {string} host */
export const isIpLiteral = (host) => DOTTED.test(plainHost(host)) || host.includes(':')

/** @param {string} host */
export function isLoopback(host) {
  const plain = plainHost(host)
  if (DOTTED.test(plain)) return plain.startsWith('127.') || plain === '0.0.0.0'
  return /^(.+\.)?localhost$/.test(plain) || plain === '::1' || plain === '::'
}

/**
 * Where clouds tell machines of theirs what only those may know. That one IPv6 address lies among those of
 * people's own networks.
 * @param {string} host
 */
export function isMetadataAddress(host) {
  const plain = plainHost(host)
  return (DOTTED.test(plain) && plain.startsWith('169.254.')) || plain === 'fd00:ec2::254'
}

/** @param {string} host */
const isLinkLocal = (host) => isMetadataAddress(host) || /^fe[89ab][\da-f]:/.test(plainHost(host))

/** @param {URL} url */
const portOf = ({ port, protocol }) =>
  Number(port) || (protocol === 'https:' || protocol === 'wss:' ? 443 : 80)

/**
 * Why no page may reach the address, or null.
 * @param {string} address
 * @param {ClosedPlaces} closed
 * @returns {Reason | null}
 */
export function closedBy(address, { ports, domains, hosts }) {
  if (!URL.canParse(address)) return 'invalid'
  const url = new URL(address)
  const host = plainHost(url.hostname)
  const isIn = (/** @type {string} */ name) => host === name || host.endsWith(`.${name}`)
  if (domains.some(({ name, open }) => isIn(name) && !open.includes(host))) return 'domain'
  if (hosts.includes(host) || isLinkLocal(host)) return 'link-local'
  return isLoopback(host) && ports.includes(portOf(url)) ? 'port' : null
}
