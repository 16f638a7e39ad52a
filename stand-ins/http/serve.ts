import { createServer } from 'node:http'
import type { IncomingMessage, Server } from 'node:http'
import { BadBody, readBytes, readJson } from './calls'
import type { Call } from './calls'
import { refuse } from './replies'
import type { Reply } from './replies'
import { writeReply } from './write-reply'

export type Answer = (request: IncomingMessage, url: URL) => Promise<Reply>

/** A server on which no request can end without an answer, and no fault ends the program. */
export const serve = (answer: Answer): Server =>
  createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://127.0.0.1')
    answer(request, url)
      .catch((error: unknown): Reply => {
        if (error instanceof BadBody) return refuse(error.status, error.message)
        console.error(`${request.method} ${url.pathname} failed:`, error)
        if (isDiskFull(error)) return refuse(507, 'There is no room left on this machine’s disk.')
        return refuse(500, 'The server could not finish this request. Its log says why.')
      })
      .then((reply) => writeReply(reply, request, response))
      .catch((error: unknown) => {
        console.error('An answer could not be written:', error)
        response.destroy()
      })
  })

const isDiskFull = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'ENOSPC'

/** A HEAD request is answered as a GET request, without the body. */
export const methodOf = ({ method = 'GET' }: IncomingMessage) =>
  method === 'HEAD' ? 'GET' : method

export const callOf = (
  request: IncomingMessage,
  url: URL,
  params: Call['params'],
  trust: Pick<Call, 'fromApp' | 'fromWindow'> = { fromApp: false, fromWindow: false },
): Call => ({
  ...trust,
  method: methodOf(request),
  params,
  query: url.searchParams,
  headers: request.headers,
  json: () => readJson(request),
  bytes: () => readBytes(request),
})
