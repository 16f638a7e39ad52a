const THIS_MACHINE = /^(?:(?:[\w-]+\.)*localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1\])(?=[:/?#]|$)/i

/** Completes an address that somebody wrote without a protocol. What runs on this machine has no certificate. */
export const withProtocol = (address: string): string =>
  `${THIS_MACHINE.test(address) ? 'http' : 'https'}://${address}`

/** Names without a dot, numbers and `.local`. */
const NEARBY = /^(?:[^./:[\]]+|[\d.]+|[^/:]+\.local)(?=[/:]|$)/i

/** The address of a model server, as people write it. Those nearby seldom have a certificate either. */
export function modelServerAddress(typed: string): string {
  const address = typed.trim()
  if (address === '' || address.includes('://')) return address
  return NEARBY.test(address) ? `http://${address}` : withProtocol(address)
}
