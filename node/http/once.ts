import type { IncomingMessage } from 'node:http'
import { REQUEST_NAME_HEADER } from '../../shared/request-name'
import type { Reply } from './replies'

const REMEMBERED_MS = 60_000
const NAME = REQUEST_NAME_HEADER.toLowerCase()

/**
 * Where a connection breaks before the answer, browsers send the request once more, whatever it does. Under one
 * name it is done once, and answered as often as it is asked.
 */
export function answerOnce() {
  const known = new Map<string, Promise<Reply>>()
  return async (request: IncomingMessage, act: () => Promise<Reply> | Reply): Promise<Reply> => {
    const name = request.headers[NAME]
    if (typeof name !== 'string') return act()
    const about = `${name} ${request.url}`
    const begun = known.get(about)
    if (begun) {
      const reply = await begun.catch(() => undefined)
      // Events that were heard by somebody else are none.
      return reply && reply.kind !== 'events' ? reply : act()
    }
    const reply = (async () => act())()
    known.set(about, reply)
    const forget = () => known.delete(about)
    reply.then(() => setTimeout(forget, REMEMBERED_MS).unref(), forget)
    return reply
  }
}
