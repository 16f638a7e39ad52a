import type { IncomingMessage } from 'node:http'
import { asRecord, asText, isRecord, type JsonRecord, parseJson } from '../../shared/json'
import { NetworkError, send } from './internet'
import type { Exchange, Internet } from './internet'

/** The messages of the protocol, as they travel over HTTP. */

/** Where a server is, and what it lets in now: a token changes every hour or so. */
export interface McpAccess {
  readonly url: string
  readonly token: string | null
}

export interface Session {
  readonly id: string | null
  readonly protocol: string
}

/** The login has to be renewed, or the person has to log in again. */
export class TokenRejected extends Error {
  readonly code = 'token_rejected'
  constructor() {
    super('The server does not accept this login.')
  }
}
/** The server has forgotten the session, as after a restart. */
export class SessionLost extends Error {}
/** What the server itself said of a request. */
class Refusal extends Error {}

/** One server, and the way there. */
export interface Line {
  readonly access: () => McpAccess
  readonly via: Internet
  /** Hears of a login that the server does not take. */
  readonly onRejected?: (token: string | null) => void
}

const MAX_BYTES = 16 * 1024 * 1024
/** While it works on one request. */
const MOST_QUESTIONS = 100
const METHOD_NOT_FOUND = -32_601
let lastId = 0

/** Sends a request, and waits for the answer among all that the server says meanwhile. */
export async function ask(
  line: Line,
  session: Session | null,
  request: { readonly method: string; readonly params: JsonRecord },
  signal: AbortSignal,
): Promise<{ readonly result: JsonRecord; readonly sessionId: string | null }> {
  lastId += 1
  const id = lastId
  const response = await tell(line, session, { id, ...request }, signal)
  let questions = 0
  for await (const message of messagesOf(response)) {
    if (message.method === undefined && message.id === id) {
      if (isRecord(message.error)) throw new Refusal(asText(message.error.message))
      const result = asRecord(message.result)
      return { result, sessionId: asText(response.headers['mcp-session-id']) || null }
    }
    if (message.method !== undefined && message.id !== undefined) {
      questions += 1
      if (questions > MOST_QUESTIONS) break
      const heard = await tell(line, session, answerTo(message), signal)
      heard.resume()
    }
  }
  throw new NetworkError('unreachable')
}

/** A server may ask, too. It learns that somebody is here, and has nothing else to offer. */
const answerTo = ({ id, method }: JsonRecord): JsonRecord =>
  method === 'ping'
    ? { id, result: {} }
    : { id, error: { code: METHOD_NOT_FOUND, message: 'Method not found' } }

export async function tell(
  { access, via, onRejected }: Line,
  session: Session | null,
  message: JsonRecord,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const { url, token } = access()
  const exchange: Exchange = {
    method: 'POST',
    headers: {
      accept: 'application/json, text/event-stream',
      'content-type': 'application/json',
      ...headersOf(session, token),
    },
    body: JSON.stringify({ jsonrpc: '2.0', ...message }),
    signal,
  }
  const response = await send(url, exchange, via)
  const { statusCode: status = 0 } = response
  if (status >= 200 && status < 300) return response
  const refusal = status === 400 ? await refusalOf(message, response) : null
  response.destroy()
  if (refusal) throw refusal
  // The login is good, and a new one would reach no further.
  if (status === 403 && /insufficient_scope/.test(response.headers['www-authenticate'] ?? '')) {
    throw new Refusal('The login at this server does not allow this.')
  }
  if (status === 401 || status === 403) {
    onRejected?.(token)
    throw new TokenRejected()
  }
  const isLost = (status === 404 || status === 400) && session?.id
  throw isLost ? new SessionLost() : new NetworkError('unreachable')
}

/** What a server says of this very request. Of a session that it has forgotten it speaks to nobody. */
async function refusalOf({ id }: JsonRecord, response: IncomingMessage): Promise<Refusal | null> {
  try {
    for await (const { id: answered, error } of messagesOf(response)) {
      if (id !== undefined && answered === id) return new Refusal(asText(asRecord(error).message))
    }
  } catch {
    // It broke off, and has said nothing of use.
  }
  return null
}

/** Tells the server that nobody comes back. It may have no ear for that. */
export async function endSession(
  { access, via }: Line,
  session: Session,
  signal: AbortSignal,
): Promise<void> {
  if (!session.id) return
  const { url, token } = access()
  const exchange: Exchange = { method: 'DELETE', headers: headersOf(session, token), signal }
  const response = await send(url, exchange, via).catch(() => null)
  response?.resume()
}

const headersOf = (session: Session | null, token: string | null) => ({
  ...(token && { authorization: `Bearer ${token}` }),
  ...(session && { 'mcp-protocol-version': session.protocol }),
  ...(session?.id && { 'mcp-session-id': session.id }),
})

/** The messages of an answer, which comes whole or as a stream of events. */
async function* messagesOf(response: IncomingMessage): AsyncGenerator<JsonRecord> {
  const isStream = asText(response.headers['content-type']).startsWith('text/event-stream')
  const decoder = new TextDecoder()
  let size = 0
  let rest = ''
  let data: string[] = []
  try {
    for await (const chunk of response as AsyncIterable<Buffer>) {
      size += chunk.length
      if (size > MAX_BYTES) throw new NetworkError('unreachable')
      const part = decoder.decode(chunk, { stream: true })
      rest += part
      // A line that comes letter by letter is read once, when it has ended.
      if (!isStream || !part.includes('\n')) continue
      const lines = rest.split(/\r?\n/)
      rest = lines.pop() ?? ''
      for (const line of lines) {
        if (line.startsWith('data:')) data.push(line.slice('data:'.length))
        if (line !== '' || data.length === 0) continue
        yield* messagesIn(data.join('\n'))
        data = []
      }
    }
  } catch {
    throw new NetworkError('unreachable')
  }
  if (!isStream) yield* messagesIn(rest)
}

function messagesIn(json: string): readonly JsonRecord[] {
  const value = parseJson(json)
  return (Array.isArray(value) ? value : [value]).filter(isRecord)
}
