import type { ChallengeEntry } from '../../shared/browser/page'
import type { PageFrame } from './page-script/types'

type Kind = ChallengeEntry['kind']

const isUnder = (host: string, domain: string): boolean =>
  host === domain || host.endsWith(`.${domain}`)

/** The check for humans that a frame's address belongs to, or none. */
export function challengeKind(address: string): Kind | null {
  if (!URL.canParse(address)) return null
  const { protocol, hostname: host, pathname, searchParams } = new URL(address)
  if (protocol !== 'https:') return null
  if (host === 'challenges.cloudflare.com') return 'cloudflare'
  const isGoogle =
    host === 'www.google.com' || host === 'recaptcha.google.com' || isUnder(host, 'recaptcha.net')
  // The invisible kind never shows anything.
  if (isGoogle && pathname.startsWith('/recaptcha/'))
    return searchParams.get('size') === 'invisible' ? null : 'recaptcha'
  if (isUnder(host, 'hcaptcha.com')) return 'hcaptcha'
  if (isUnder(host, 'arkoselabs.com') || isUnder(host, 'funcaptcha.com')) return 'arkose'
  return host === 'geo.captcha-delivery.com' ? 'datadome' : null
}

/**
 * The checks that the person can see. A frame that the page's own elements don't show lies in a closed
 * shadow root or in another frame: it counts by being there, since a script in it could be noticed.
 */
export function challengesFrom(
  addresses: readonly string[],
  frames: readonly PageFrame[],
): readonly ChallengeEntry[] {
  const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '')
  const found = new Map<string, Kind>()
  for (const address of addresses) {
    const kind = challengeKind(address)
    const host = hostOf(address)
    if (!kind || found.has(host)) continue
    const own = frames.filter((frame) => hostOf(frame.url) === host)
    if (own.length === 0 || own.some((frame) => frame.visible)) found.set(host, kind)
  }
  return [...found].map(([host, kind]) => ({ host, kind }))
}
