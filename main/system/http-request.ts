import { request as httpRequestFrom } from 'node:http'
import { request as httpsRequestFrom } from 'node:https'
import { text } from 'node:stream/consumers'
import { USER_AGENT } from '../../shared/product-name'
import { errorCode } from '../../node/fs-retry'
import { proxyAgentFor } from '../../node/proxy'

export interface HttpRequestOptions {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string
}
export interface HttpAnswer {
  /** 0 when the answer has none. */
  readonly status: number
  readonly body: string
}
export type HttpRequest = (url: string, options?: HttpRequestOptions) => Promise<HttpAnswer>

const CONNECT_MS = 20_000
/** A server that speaks https greets at once. One that waits for plain http would never say a word. */
const GREETING_MS = 8000
/** A model on a person's own machine is loaded first, and thinks about the smallest question. */
const SILENCE_MS = 180_000

const TOO_LATE = 'The server did not answer in time.'
const NOT_SECURE =
  'The server does not speak https. If it speaks plain http, its address begins with http://'

/** One plain request with its whole answer. Rejects only when no answer comes. */
export const httpRequest: HttpRequest = async (url, { method, headers, body } = {}) => {
  const isSecure = new URL(url).protocol === 'https:'
  const send = isSecure ? httpsRequestFrom : httpRequestFrom
  const agent = await proxyAgentFor(url)
  return new Promise((resolve, reject) => {
    const named = { 'User-Agent': USER_AGENT, ...headers }
    const request = send(url, { agent, method, headers: named }, (response) => {
      text(response).then(
        (answer) => resolve({ status: response.statusCode ?? 0, body: answer }),
        reject,
      )
    })
    // The socket's own time-outs begin anew when something was still to be written.
    let deadline: NodeJS.Timeout | undefined
    const limit = (ms: number, reason: string) => {
      clearTimeout(deadline)
      deadline = setTimeout(() => request.destroy(new Error(reason)), ms)
    }
    limit(CONNECT_MS, TOO_LATE)
    request.on('socket', (socket) => {
      const waitForAnswer = () => limit(SILENCE_MS, TOO_LATE)
      if (!socket.connecting) return waitForAnswer()
      socket.once('connect', isSecure ? () => limit(GREETING_MS, NOT_SECURE) : waitForAnswer)
      socket.once('secureConnect', waitForAnswer)
    })
    request.on('close', () => clearTimeout(deadline))
    request.on('error', (error) =>
      reject(errorCode(error) === 'EPROTO' ? new Error(NOT_SECURE, { cause: error }) : error),
    )
    request.end(body)
  })
}
