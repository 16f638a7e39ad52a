import { openAddress } from '../../../lib/open-address'

/** The address behind a remark about a passage, which is shown and leads nowhere. */
export const COMMENT_SCHEME = 'engram:'

const SAFE_LINK_PROTOCOLS: ReadonlySet<string> = new Set(['http:', 'https:', 'mailto:'])

export function isSafeLinkUrl(url: unknown): url is string {
  if (typeof url !== 'string' || url === '') return false
  const parsed = URL.parse(url, 'http://_local')
  return parsed !== null && SAFE_LINK_PROTOCOLS.has(parsed.protocol)
}

/** Opens a link of an answer outside the app. Any other address does nothing. */
export function openSafeLink(url: unknown): void {
  if (!isSafeLinkUrl(url)) return
  openAddress(url)
}

const LOOPBACK = /^(?:localhost|.*\.localhost|0\.0\.0\.0|\[?::1\]?|127(?:\.\d{1,3}){3})$/

const isOfLocalhost = (name: string): boolean => name.endsWith('.localhost')

function isLoopbackPage(link: string, page: Location): boolean {
  const url = URL.parse(link)
  if (!url) return false
  const name = url.hostname.toLowerCase().replace(/\.$/, '')
  const isOwn =
    isOfLocalhost(page.hostname) &&
    isOfLocalhost(name) &&
    url.protocol === page.protocol &&
    url.port === page.port
  return !isOwn && LOOPBACK.test(name)
}

/**
 * Whether a link leads into the person's machine or the agent's sandbox rather than to the web. In a
 * web build (`web`) a server on this machine is such a place too.
 */
export function isLocalArtifactLink(
  link: unknown,
  {
    web = false,
    page = window.location,
  }: { readonly web?: boolean; readonly page?: Location } = {},
): boolean {
  if (typeof link !== 'string') return false
  const target = link.trim()
  if (/^[a-z]:[\\/]/i.test(target) || /^(?:file|sandbox):/i.test(target)) return true
  if (web && /^https?:/i.test(target)) return isLoopbackPage(target, page)
  if (/^(?:https?|mailto):/i.test(target)) return false
  return /(?:^|\/)(?:\.vekko\/artifacts|\.brisel)\//.test(target) || target.startsWith('/mnt/')
}
