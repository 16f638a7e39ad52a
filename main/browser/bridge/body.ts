import type { IncomingMessage } from 'node:http'
import { BridgeError } from '../../../shared/browser/contract'

const MAX_BODY_BYTES = 1_048_576

/** What a request's body says. Nothing where it has none. */
export async function readBody(request: IncomingMessage): Promise<unknown> {
  const tooLarge = () =>
    new BridgeError('too_large', `bodies are limited to ${MAX_BODY_BYTES} bytes`)
  if (Number(request.headers['content-length']) > MAX_BODY_BYTES) throw tooLarge()
  const chunks: Buffer[] = []
  let length = 0
  // The connection outlives a read that stops: the refusal goes back on it.
  const body: AsyncIterable<Buffer> = request.iterator({ destroyOnReturn: false })
  for await (const chunk of body) {
    length += chunk.length
    if (length > MAX_BODY_BYTES) throw tooLarge()
    chunks.push(chunk)
  }
  if (length === 0) return undefined
  try {
    return JSON.parse(Buffer.concat(chunks).toString('utf8')) as unknown
  } catch {
    throw new BridgeError('bad_request', 'the body is not JSON')
  }
}
