import { startAwakeTimer } from '../../node/awake-timer'
import { isRecord, parseJson } from '../../shared/json'
import type { JsonRecord } from '../../shared/json'
import { fetchFromModel, whoIs } from './connections'
import type { Connection } from './connections'
import { ProviderError } from './model'
import type { ModelRequest } from './model'
import { brokenOff, isRefusal, refusalOf } from './refusals'

/** Both protocols put one JSON object on each data line. Some servers end with this one instead. */
const END_LINE = /^data:\s*\[DONE\]/

/**
 * Sends a request and answers the events of its streamed answer as they come. An answer that stops
 * before the provider says that it ends was broken off, however politely the connection closed.
 */
export async function* streamEvents(
  request: ModelRequest,
  path: string,
  body: JsonRecord,
  isEnd: (event: JsonRecord) => boolean,
): AsyncGenerator<JsonRecord> {
  const { connection } = request
  const silence = limitSilence(request)
  try {
    const response = await send(connection, path, body, silence.signal)
    if (!response.ok) throw await refusalOf(connection, response)
    let heard = false
    let ended = false
    let unread = ''
    const take = (event: JsonRecord) => {
      if (isRefusal(event)) throw brokenOff(connection, event)
      heard = true
      if (isEnd(event)) ended = true
      return event
    }
    for await (const line of linesOf(response, silence)) {
      // Not every server closes the connection with it.
      if (END_LINE.test(line)) return
      const events = eventOfLine(line)
      if (!heard && events.length === 0) unread += `${line}\n`
      for (const event of events) yield take(event)
    }
    // Not every server knows how to stream: some say all at once.
    const whole = heard ? null : parseJson(unread)
    if (isRecord(whole) && (isRefusal(whole) || whole.choices)) yield take(whole)
    if (ended) return
    if (heard) throw brokenOff(connection)
    throw new ProviderError(connection, 'provider_overloaded', noAnswerOf(connection))
  } finally {
    silence.end()
  }
}

/** As a network sends where one has to sign in first. */
export const noAnswerOf = (connection: Connection) =>
  `${whoIs(connection)} sent something that isn’t a model’s answer. Is its address right?`

interface Silence {
  readonly signal: AbortSignal
  readonly heard: () => void
  readonly end: () => void
}

/** Ends a request whose model says nothing more, as well as one that the person stops. */
function limitSilence({ connection, signal, patienceMs }: ModelRequest): Silence {
  const limit = new AbortController()
  const timer = startAwakeTimer(patienceMs, () => {
    const message = `${whoIs(connection)} has sent nothing for ${Math.round(patienceMs / 1000)} s.`
    limit.abort(new ProviderError(connection, 'model_timeout', message))
  })
  return {
    signal: AbortSignal.any([signal, limit.signal]),
    heard: timer.refresh,
    end: timer.end,
  }
}

/** A lost connection ends the lines like any other end. */
async function* linesOf({ body }: Response, silence: Silence): AsyncGenerator<string> {
  let rest = ''
  const decoder = new TextDecoder()
  try {
    for await (const chunk of body ?? []) {
      silence.heard()
      const part = decoder.decode(chunk, { stream: true })
      rest += part
      // A whole answer can stand in one line, which is read once, when it has ended.
      if (!part.includes('\n')) continue
      const lines = rest.split(/\r?\n/)
      rest = lines.pop() ?? ''
      yield* lines
    }
  } catch {
    silence.signal.throwIfAborted()
  }
  yield rest
}

/** Half of a sign, which a text holds that was cut within an emoji: strict providers refuse the whole request for it. */
const inWholeSigns = (_name: string, value: unknown) =>
  typeof value === 'string' ? value.replaceAll(/\p{Surrogate}/gu, '\uFFFD') : value

export const send = (connection: Connection, path: string, body: JsonRecord, signal: AbortSignal) =>
  fetchFromModel(connection, path, {
    method: 'POST',
    body: JSON.stringify(body, inWholeSigns),
    signal,
  }).catch((error: unknown) => {
    signal.throwIfAborted()
    const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error
    const reason = (cause instanceof Error && cause.message) || 'no connection'
    const message = `${whoIs(connection)} at ${connection.baseUrl} doesn’t answer.`
    throw new ProviderError(connection, 'provider_overloaded', message, { provider_code: reason })
  })

/** One server puts its refusals on lines of their own kind. */
function eventOfLine(line: string): readonly JsonRecord[] {
  const [, kind, value = ''] = /^(data|error):(.*)$/.exec(line) ?? []
  const event = parseJson(value)
  if (!isRecord(event)) return []
  return [kind === 'error' ? { error: event } : event]
}
