import { BRIDGE_TOKEN_PATTERN, BRIDGE_URL_PATTERN } from '../../shared/browser/contract'

/** Where the app's browser answers the agent, and its key. Held in memory alone. */
export interface BridgeAddress {
  readonly url: string
  readonly token: string
}
export interface BrowserBridge {
  readonly address: () => BridgeAddress | null
  /** Empty texts take it away. Answers whether the address is one of the app's. */
  readonly set: (address: BridgeAddress) => boolean
}

export function holdBrowserBridge(): BrowserBridge {
  let held: BridgeAddress | null = null
  return {
    address: () => held,
    set(address) {
      const isNone = address.url === '' && address.token === ''
      const isBridge =
        BRIDGE_URL_PATTERN.test(address.url) && BRIDGE_TOKEN_PATTERN.test(address.token)
      if (!isNone && !isBridge) return false
      held = isNone ? null : address
      return true
    },
  }
}
