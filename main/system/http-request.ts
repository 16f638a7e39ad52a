import { request as httpRequestFrom } from 'node:http'
import { request as httpsRequestFrom } from 'node:https'
import { text } from 'node:stream/consumers'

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
/** A model on a person's own machine is loaded first, and thinks about the smallest question. */
const SILENCE_MS = 180_000

/** One plain request with its whole answer. Rejects only when no answer comes. */
export const httpRequest: HttpRequest = (url, { method, headers, body } = {}) =>
  new Promise((resolve, reject) => {
    const send = new URL(url).protocol === 'https:' ? httpsRequestFrom : httpRequestFrom
    const request = send(url, { method, headers, timeout: CONNECT_MS }, (response) => {
      text(response).then(
        (answer) => resolve({ status: response.statusCode ?? 0, body: answer }),
        reject,
      )
    })
    request.on('socket', (socket) => {
      const wait = () => request.setTimeout(SILENCE_MS)
      if (socket.connecting) socket.once('connect', wait)
      else wait()
    })
    request.on('timeout', () => request.destroy(new Error('The server did not answer in time.')))
    request.on('error', reject)
    request.end(body)
  })
