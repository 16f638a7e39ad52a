const THIS_MACHINE = /^(?:(?:[\w-]+\.)*localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1\])(?=[:/?#]|$)/i

/** Completes an address that somebody wrote without a protocol. What runs on this machine has no certificate. */
export const withProtocol = (address: string): string =>
  `${THIS_MACHINE.test(address) ? 'http' : 'https'}://${address}`
