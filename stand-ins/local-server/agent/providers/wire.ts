import { isFields, list, text } from '../../../http/calls'
import type { Fields } from '../../../http/calls'
import type { Connection } from './connections'
import { ProviderError } from './model'

export interface WireRequest {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: Fields
}

/** Both protocols put one JSON object on each data line. Some servers end with this one instead. */
const END_LINE = /^data:\s*\[DONE\]/

/**
 * Sends a request and answers the events of its streamed answer as they come. An answer that stops
 * before the provider says that it ends was broken off, however politely the connection closed.
 */
export async function* streamEvents(
  connection: Connection,
  request: WireRequest,
  isEnd: (event: Fields) => boolean,
  signal: AbortSignal,
): AsyncGenerator<Fields> {
  const response = await send(connection, request, signal)
  if (!response.ok) throw await refusalOf(connection, response)
  let ended = false
  for await (const line of linesOf(response, signal)) {
    if (END_LINE.test(line)) ended = true
    for (const event of eventOfLine(line)) {
      if (isEnd(event)) ended = true
      yield event
    }
  }
  if (ended) return
  const { label } = connection
  throw new ProviderError(
    'provider_overloaded',
    `${label} broke off in the middle of its answer.`,
    { provider_label: label, reconnectable: false },
  )
}

/** A lost connection ends the lines like any other end. */
async function* linesOf({ body }: Response, signal: AbortSignal): AsyncGenerator<string> {
  let rest = ''
  const decoder = new TextDecoder()
  try {
    for await (const chunk of body ?? []) {
      const lines = (rest + decoder.decode(chunk, { stream: true })).split(/\r?\n/)
      rest = lines.pop() ?? ''
      yield* lines
    }
  } catch {
    signal.throwIfAborted()
  }
  yield rest
}

export const send = (
  { label, baseUrl }: Connection,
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
    const reason = cause instanceof Error ? cause.message : String(cause)
    throw new ProviderError(
      'provider_unreachable',
      `${label} cannot be reached at ${baseUrl}: ${reason || 'no connection'}.`,
      { provider_label: label, reconnectable: false },
    )
  })

function eventOfLine(line: string): readonly Fields[] {
  if (!line.startsWith('data:')) return []
  try {
    const value: unknown = JSON.parse(line.slice('data:'.length))
    return isFields(value) ? [value] : []
  } catch {
    return []
  }
}

/** The sentence for people in a provider's error body. Some wrap the object in a list. */
export function providerMessage(body: string): string {
  try {
    const value: unknown = JSON.parse(body)
    const [first] = Array.isArray(value) ? list(value) : [value]
    if (!isFields(first)) return ''
    const { error } = first
    return (isFields(error) ? text(error.message) : '') || text(first.message)
  } catch {
    return ''
  }
}

async function refusalOf({ label }: Connection, response: Response) {
  const body = await response.text().catch(() => '')
  const { status } = response
  const message = providerMessage(body) || `${label} answered with HTTP ${status}.`
  const who = { provider_label: label, reconnectable: false }
  if (status === 401 || status === 403) return new ProviderError('provider_auth', message, who)
  if (status === 429) {
    const seconds = Number(response.headers.get('retry-after'))
    const wait = seconds > 0 ? { retry_after: seconds, retry_at: inSeconds(seconds) } : {}
    return new ProviderError('rate_limited', message, { ...who, ...wait })
  }
  return new ProviderError(status >= 500 ? 'provider_overloaded' : 'provider_error', message, who)
}

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()
