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

/** A peer that stays silent for this long is as good as gone. */
const SILENCE_MS = 60_000

/** One plain request with its whole answer. Rejects only when no answer comes. */
export const httpRequest: HttpRequest = (url, { method, headers, body } = {}) =>
  new Promise((resolve, reject) => {
    const send = new URL(url).protocol === 'https:' ? httpsRequestFrom : httpRequestFrom
    const request = send(url, { method, headers, timeout: SILENCE_MS }, (response) => {
      text(response).then(
        (answer) => resolve({ status: response.statusCode ?? 0, body: answer }),
        reject,
      )
    })
    request.on('timeout', () => request.destroy(new Error('The server did not answer in time.')))
    request.on('error', reject)
    request.end(body)
  })
