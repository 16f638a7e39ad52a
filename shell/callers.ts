import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { View } from './types'

/**
 * Names the view and frame that a request comes from. The host page sets it on requests of its views
 * with a secret that only it and this process know; it never travels on to the server. A header of our
 * own would make the browser ask first, at each address, whether it may be sent.
 */
export const TAG_HEADER = 'content-language'

export interface Asker {
  readonly view: View
  readonly isMainFrame: boolean
  readonly frameId: string | null
  /** Whether the view shows the app's own page. Every other view is a stranger to the server. */
  readonly isAppPage: boolean
  /** Whether no other view has the same storage: then none shares its connections either. */
  readonly isAlone: boolean
}

export interface CallerOptions {
  /** The origin of the app's own page. */
  readonly appOrigin: string
  readonly whoAsked: (tag: string) => Promise<Asker | null>
  /** Whether the calls of the app's page are to be marked, as everything else is. */
  readonly markCalls: (marked: boolean) => Promise<void>
}

/** So many calls in a row must tell nothing new before the page may call unmarked. */
const enough = 10

/**
 * Tells who sends a request: a view, or null for a stranger; 'again' when the browser has to send it
 * once more, because it came without a mark.
 *
 * To mark a call takes the browser longer than all the rest of its way. So the app's page may do
 * without on connections over which it has been marked before. The browser gives no two partitions the
 * same connection, and lets no script write the origin. A frame of the app's own origin could use the
 * page's functions as well.
 */
export function createCallers({ appOrigin, whoAsked, markCalls }: CallerOptions) {
  const known = new WeakMap<Duplex, string>()
  let nothingNew = 0
  const learn = (asker: Asker, tag: string, socket: Duplex) => {
    if (!asker.isAppPage || !asker.isMainFrame || !asker.isAlone) return
    nothingNew = known.get(socket) === tag ? nothingNew + 1 : 0
    known.set(socket, tag)
    if (nothingNew === enough) void markCalls(false)
  }
  return async (request: IncomingMessage): Promise<Asker | null | 'again'> => {
    const { headers, socket } = request
    const isOfApp = headers.origin === appOrigin
    const tag = String(headers[TAG_HEADER] ?? '')
    const asker = await whoAsked(tag)
    if (asker) {
      if (isOfApp) learn(asker, tag, socket)
      return asker
    }
    const page = isOfApp ? await whoAsked(known.get(socket) ?? '') : null
    if (page?.isAlone) return page
    if (!isCall(request)) return null
    nothingNew = 0
    await markCalls(true)
    return 'again'
  }
}

export const isPreflight = (request: IncomingMessage) =>
  request.method === 'OPTIONS' && request.headers['access-control-request-method'] !== undefined

/** What a script sent and will read, or a program that claims to be a page. */
const isCall = (request: IncomingMessage) =>
  request.headers['sec-fetch-dest'] === 'empty' && !isPreflight(request)
