import { host } from '../platform/host'

/** Leads out of the app. What becomes of it there is the system's matter. */
export function openAddress(address: string): void {
  host.openExternal(address).catch(() => undefined)
}
