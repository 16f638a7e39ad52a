import { isRecord, parseJson } from '../../../../shared/json'
import type { JsonRecord } from '../../../../shared/json'
import { list, text } from '../../../http/calls'
import { whoIs } from './connections'
import type { Connection } from './connections'
import { ProviderError } from './model'
import type { ModelRequest } from './model'

export interface WireRequest {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: JsonRecord
}

/** Both protocols put one JSON object on each data line. Some servers end with this one instead. */
const END_LINE = /^data:\s*\[DONE\]/

/**
 * Sends a request and answers the events of its streamed answer as they come. An answer that stops
 * before the provider says that it ends was broken off, however politely the connection closed.
 */
export async function* streamEvents(
  request: ModelRequest,
  wire: WireRequest,
  isEnd: (event: JsonRecord) => boolean,
): AsyncGenerator<JsonRecord> {
  const { connection } = request
  const silence = limitSilence(request)
  try {
    const response = await send(connection, wire, silence.signal)
    if (!response.ok) throw await refusalOf(connection, response)
    let heard = false
    let ended = false
    for await (const line of linesOf(response, silence)) {
      // Not every server closes the connection with it.
      if (END_LINE.test(line)) return
      for (const event of eventOfLine(line)) {
        heard = true
        if (isEnd(event)) ended = true
        yield event
      }
    }
    if (ended) return
    if (heard) throw brokenOff(connection)
    const message = `${whoIs(connection)} sent something that is no model’s answer.`
    throw new ProviderError(connection, 'provider_overloaded', `${message} Is its address right?`)
  } finally {
    silence.end()
  }
}

/** @param event what the provider said of it, where it did */
export function brokenOff(connection: Connection, event: JsonRecord = {}) {
  const told = providerMessage(JSON.stringify(event))
  const status = isRecord(event.error) ? Number(event.error.code) : NaN
  const message = told || `${whoIs(connection)} broke off in the middle of its answer.`
  return new ProviderError(connection, codeOf(status || 500, told), message)
}

interface Silence {
  readonly signal: AbortSignal
  readonly heard: () => void
  readonly end: () => void
}

/** Ends a request whose model says nothing more, as well as one that the person stops. */
function limitSilence({ connection, signal, patienceMs }: ModelRequest): Silence {
  const limit = new AbortController()
  const timer = setTimeout(() => {
    const message = `${whoIs(connection)} has sent nothing for ${Math.round(patienceMs / 1000)} s.`
    limit.abort(new ProviderError(connection, 'model_timeout', message))
  }, patienceMs)
  return {
    signal: AbortSignal.any([signal, limit.signal]),
    heard: () => void timer.refresh(),
    end: () => clearTimeout(timer),
  }
}

/** A lost connection ends the lines like any other end. */
async function* linesOf({ body }: Response, silence: Silence): AsyncGenerator<string> {
  let rest = ''
  const decoder = new TextDecoder()
  try {
    for await (const chunk of body ?? []) {
      silence.heard()
      const lines = (rest + decoder.decode(chunk, { stream: true })).split(/\r?\n/)
      rest = lines.pop() ?? ''
      yield* lines
    }
  } catch {
    silence.signal.throwIfAborted()
  }
  yield rest
}

export const send = (
  connection: Connection,
  { url, headers, body }: WireRequest,
  signal: AbortSignal,
) =>
  fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
    signal,
  }).catch((error: unknown) => {
    signal.throwIfAborted()
    const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error
    const reason = (cause instanceof Error && cause.message) || 'no connection'
    const message = `${whoIs(connection)} at ${connection.baseUrl} doesn’t answer: ${reason}.`
    throw new ProviderError(connection, 'provider_overloaded', message)
  })

function eventOfLine(line: string): readonly JsonRecord[] {
  const event = line.startsWith('data:') ? parseJson(line.slice('data:'.length)) : null
  return isRecord(event) ? [event] : []
}

/** The sentence for people in a provider's error body. Some wrap the object in a list. */
export function providerMessage(body: string): string {
  const value = parseJson(body)
  const first = Array.isArray(value) ? list(value)[0] : value
  if (!isRecord(first)) return ''
  const { error } = first
  return (isRecord(error) ? text(error.message) : text(error)) || text(first.message)
}

async function refusalOf(connection: Connection, response: Response) {
  const { status } = response
  const told = providerMessage(await response.text().catch(() => ''))
  const message = told || `${whoIs(connection)} answered with HTTP ${status}.`
  const seconds = Number(response.headers.get('retry-after'))
  const wait = seconds > 0 ? { retry_after: seconds, retry_at: inSeconds(seconds) } : {}
  return new ProviderError(connection, codeOf(status, told), message, status === 429 ? wait : {})
}

/** A bare mention of the key does not count: a new one would not help then. */
const BAD_KEY = /api[ _]?key( is)? (not valid|invalid)|(invalid|pass a valid) api[ _]?key/i
const UNKNOWN_MODEL = /(invalid|unknown|not a valid) model|model\b.*\bnot (found|exist)/i

function codeOf(status: number, told: string) {
  if (status === 401 || status === 403 || BAD_KEY.test(told)) return 'provider_auth'
  if (status === 404 ? /model/i.test(told) : UNKNOWN_MODEL.test(told)) return 'model_not_found'
  if (status === 429) return 'rate_limited'
  return status >= 500 ? 'provider_overloaded' : 'provider_error'
}

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()
