/*
 * Gives TypeScript callers the types of the plain JavaScript module beside it; signatures here
 * must change together with that code.
 */
import type { ClosedPlaces } from '../types'

export declare function plainHost(host: string): string
export declare function isIpLiteral(host: string): boolean
export declare function isLoopback(host: string): boolean
export declare function isMetadataAddress(host: string): boolean
export declare function closedBy(
  address: string,
  closed: ClosedPlaces,
): 'invalid' | 'domain' | 'link-local' | 'port' | null
