import { createServer } from 'node:http'
import type { IncomingMessage, Server } from 'node:http'
import { HELD, isDiskFull, isHeld, isWriteProtected, NO_ROOM } from '../fs-retry'
import { BadBody, readBytes, readJson } from './calls'
import type { Call } from './calls'
import { refuse } from './replies'
import type { Reply } from './replies'
import { writeReply } from './write-reply'

export type Answer = (request: IncomingMessage, url: URL) => Promise<Reply>

/** A server on which no request can end without an answer, and no fault ends the program. */
export const serve = (answer: Answer): Server =>
  createServer((request, response) => {
    replyTo(request, answer)
      .then((reply) => writeReply(reply, request, response))
      .catch((error: unknown) => {
        console.error('An answer could not be written:', error)
        response.destroy()
      })
  })

async function replyTo(request: IncomingMessage, answer: Answer): Promise<Reply> {
  // Any page can ask for an address that is none, such as "//".
  const url = URL.parse(request.url ?? '', 'http://127.0.0.1')
  if (!url) return refuse(400, 'This is no address.')
  try {
    return await answer(request, url)
  } catch (error) {
    if (error instanceof BadBody) return refuse(error.status, error.message)
    console.error(`${request.method} ${url.pathname} failed:`, error)
    if (isDiskFull(error)) return refuse(507, NO_ROOM)
    if (isHeld(error)) return refuse(423, HELD)
    if (isWriteProtected(error))
      return refuse(507, 'Nothing can be written to this machine’s disk. Is it write-protected?')
    return refuse(500, 'The server could not finish this request. Its log says why.')
  }
}

/** A HEAD request is answered as a GET request, without the body. */
export const methodOf = ({ method = 'GET' }: IncomingMessage) =>
  method === 'HEAD' ? 'GET' : method

export const callOf = (
  request: IncomingMessage,
  url: URL,
  params: Call['params'],
  fromWindow = false,
): Call => ({
  fromWindow,
  params,
  query: url.searchParams,
  headers: request.headers,
  json: () => readJson(request),
  bytes: () => readBytes(request),
  isGivenUp: () => request.socket.destroyed,
})
