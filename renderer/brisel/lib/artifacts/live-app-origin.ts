import { LOCAL_APPS_DOMAIN, LOCAL_WEB_HOST } from '../../../../shared/web-page/app-origins'
import type { LiveAppState } from './live-apps'

const MOST_SLOTS = 16
const LAUNCH = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

/** Where a running app can be shown within the page. Empty where its address tells anything else. */
export function liveAppViewOrigin(
  run: LiveAppState | null,
  { protocol, hostname, port }: Pick<Location, 'protocol' | 'hostname' | 'port'>,
): string {
  if (protocol !== 'http:' || hostname !== LOCAL_WEB_HOST || run?.state !== 'running') return ''
  const { slot, launchId, address } = run
  const hasSlot = Number.isInteger(slot) && Number(slot) >= 1 && Number(slot) <= MOST_SLOTS
  if (!hasSlot || !LAUNCH.test(launchId)) return ''
  const origin = `http://app${Number(slot)}.${LOCAL_APPS_DOMAIN}${port && `:${port}`}`
  return address === `${origin}/` ? origin : ''
}
