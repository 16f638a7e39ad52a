import { withProtocol } from '../../../../shared/text/typed-address'
import { parseWebUrl } from '../web-url'

const LONGEST_URL = 4096
/** A scheme, unless the colon belongs to a port. */
const SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i
const HOST = /^(?:localhost|[^/?#:]+\.[^/?#:]+|[^/?#:]+(?=:\d))(?::\d+)?(?=[/?#]|$)/i

/** The address that somebody typed, or null when it is none. */
export function normalizeBrowserUrl(typed: string): string | null {
  const text = typed.trim()
  if (text === '' || text.length > LONGEST_URL || /\s/.test(text)) return null
  if (text.includes('://')) return parseWebUrl(text)?.href ?? null
  return !SCHEME.test(text) && HOST.test(text)
    ? (parseWebUrl(withProtocol(text))?.href ?? null)
    : null
}
