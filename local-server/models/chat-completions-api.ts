import { randomUUID } from 'node:crypto'
import { asList, asRecord, asText, isRecord, type JsonRecord, recordsOf } from '../../shared/json'
import { readArgs } from './begun-object'
import type { Connection } from './connections'
import { countOf, ProviderError } from './model'
import type {
  CutOff,
  Image,
  ModelCall,
  ModelMessage,
  ModelPart,
  ModelRequest,
  Usage,
} from './model'
import { streamEvents } from './wire'
import type { WireRequest } from './wire'

export const completionsHeaders = ({ key }: Connection): Readonly<Record<string, string>> =>
  key === '' ? {} : { Authorization: `Bearer ${key}` }

/** An address that names a version is taken as it stands; others get the first one. */
export function apiUrl({ baseUrl }: Connection, path: string) {
  const base = baseUrl.replace(/\/+$/, '')
  return /\/v\d/.test(base) ? `${base}${path}` : `${base}/v1${path}`
}

const CUT_OFF: Readonly<Record<string, CutOff>> = {
  length: 'max_output_tokens',
  content_filter: 'content_filter',
}

/** Where servers put what a model thinks. Some write it down under both names. */
const THOUGHTS = ['reasoning_content', 'reasoning'] as const

/** The chat-completions protocol: one choice whose delta holds text and pieces of tool calls. */
export async function* askChatCompletions(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { baseUrl } = request.connection
  try {
    yield* ask(request, !countsNothing.has(baseUrl))
  } catch (error) {
    const isAboutCounts = error instanceof ProviderError && /stream_options/.test(error.message)
    if (!isAboutCounts || countsNothing.has(baseUrl)) throw error
    countsNothing.add(baseUrl)
    yield* ask(request, false)
  }
}

/** Servers that refuse to be asked for what an answer took. */
const countsNothing = new Set<string>()

async function* ask(request: ModelRequest, withUsage: boolean): AsyncGenerator<ModelPart> {
  const said: Record<string, string> = { content: '' }
  const calls: WrittenCall[] = []
  let usage: JsonRecord | null = null
  for await (const event of streamEvents(request, wireRequest(request, withUsage), isEnd)) {
    if (isRecord(event.usage)) usage = event.usage
    const [choice] = asList(event.choices)
    if (!isRecord(choice)) continue
    // An answer that comes all at once holds a message instead.
    const delta = [choice.delta, choice.message].find(isRecord) ?? {}
    const thought = THOUGHTS.find((field) => asText(delta[field]) !== '') ?? 'reasoning'
    for (const field of [thought, 'content']) {
      const words = asText(delta[field])
      if (words === '') continue
      said[field] = (said[field] ?? '') + words
      yield { kind: field === 'content' ? 'text' : 'thought', text: words }
    }
    for (const piece of recordsOf(delta.tool_calls)) {
      const call = takePiece(calls, piece)
      if (call) yield { kind: 'call-start', id: call.id, name: call.name }
      yield { kind: 'call-text', text: argsIn(asRecord(piece.function)) }
    }
    const reason = CUT_OFF[asText(choice.finish_reason)]
    if (reason) yield { kind: 'cut-off', reason }
  }
  if (usage) yield { kind: 'usage', usage: readUsage(usage) }
  for (const { id, name, args } of calls) {
    yield { kind: 'call', call: { id, name, ...readArgs(args) } }
  }
  if (said.content === '' && calls.length === 0) return
  const toolCalls =
    calls.length > 0
      ? {
          tool_calls: calls.map(({ id, name, args, more }) =>
            wireCall({ id, name, ...readArgs(args) }, more),
          ),
        }
      : {}
  yield { kind: 'echo', message: { role: 'assistant', ...said, ...toolCalls } }
}

/** Some servers count with every piece, and the last count is the whole. */
function readUsage(told: JsonRecord): Usage {
  const { prompt_tokens: prompt, completion_tokens: output, prompt_tokens_details: of } = told
  const cached = isRecord(of) ? countOf(of.cached_tokens) : 0
  const cost = typeof told.cost === 'number' ? told.cost : null
  const input = Math.max(0, countOf(prompt) - cached)
  return { input, cached, written: 0, output: countOf(output), cost }
}

interface WrittenCall {
  readonly index: unknown
  readonly id: string
  readonly name: string
  args: string
  /** What else the server said of the call, such as a signature that it asks for again. */
  readonly more: JsonRecord
}

/** A text in pieces. Some servers give the object itself, at once. */
const argsIn = ({ arguments: args }: JsonRecord): string =>
  isRecord(args) ? JSON.stringify(args) : asText(args)

/** Answers the call that a piece begins, if it begins one. */
function takePiece(calls: WrittenCall[], piece: JsonRecord): WrittenCall | null {
  const { index, id, function: written, ...more } = piece
  const { name } = asRecord(written)
  const args = argsIn(asRecord(written))
  const known = calls.findLast((call) => call.index === index)
  // Some servers give all calls of an answer the same number, or none.
  if (known && (asText(name) === '' || id === known.id)) {
    known.args += args
    return null
  }
  const begun = { index, id: asText(id) || `call_${randomUUID()}`, name: asText(name), more }
  const call = { ...begun, args }
  calls.push(call)
  return call
}

/** Servers parse what a call was given, and refuse a request that holds broken JSON. */
const wireCall = ({ id, name, args, begun = args }: ModelCall, more: JsonRecord = {}) => ({
  ...more,
  id,
  type: 'function',
  function: { name, arguments: JSON.stringify(begun) },
})

/** An answer whose calls stood in its text, as it should have come. */
export const withCalls = (message: JsonRecord, written: string, calls: readonly ModelCall[]) => ({
  ...message,
  content: asText(message.content).slice(0, -written.length),
  tool_calls: calls.map((call) => wireCall(call)),
})

const isEnd = ({ choices }: JsonRecord) =>
  asList(choices).some((choice) => isRecord(choice) && Boolean(choice.finish_reason))

function wireRequest(request: ModelRequest, withUsage: boolean): WireRequest {
  const { connection, model, effort, system, messages, tools } = request
  return {
    url: apiUrl(connection, '/chat/completions'),
    headers: completionsHeaders(connection),
    body: {
      model,
      stream: true,
      ...(withUsage ? { stream_options: { include_usage: true } } : {}),
      ...(effort ? { reasoning_effort: effort } : {}),
      messages: [{ role: 'system', content: system }, ...messages.flatMap(wireMessage)],
      // Some servers refuse an empty list.
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, parameters }) => ({
          type: 'function',
          function: { name, description, parameters },
        })),
      }),
    },
  }
}

const wireImage = ({ mime, data }: Image) => ({
  type: 'image_url',
  image_url: { url: `data:${mime};base64,${data}` },
})

function wireMessage(message: ModelMessage): readonly object[] {
  switch (message.role) {
    case 'user': {
      const images = message.images.map(wireImage)
      const words = message.text === '' ? [] : [{ type: 'text', text: message.text }]
      // Small model servers know plain text only, so parts are sent where there are pictures.
      return [{ role: 'user', content: images.length > 0 ? [...images, ...words] : message.text }]
    }
    case 'assistant':
      return [{ role: 'assistant', content: message.text }]
    case 'echo':
      return [message.message]
    case 'tool': {
      const results = message.results.map(({ id, text: content }) => ({
        role: 'tool',
        tool_call_id: id,
        content,
      }))
      // A result is text alone here.
      const images = message.results.flatMap((result) => result.images ?? []).map(wireImage)
      return images.length > 0 ? [...results, { role: 'user', content: images }] : results
    }
  }
}
