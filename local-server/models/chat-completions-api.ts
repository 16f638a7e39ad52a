import {
  asList,
  asRecord,
  asText,
  isRecord,
  isText,
  type JsonRecord,
  recordsOf,
} from '../../shared/json'
import { providerAt } from '../store/shared-key'
import { readArgs } from './begun-object'
import { countOf, newCallId, toldBy } from './model'
import type {
  CutOff,
  Image,
  ModelCall,
  ModelMessage,
  ModelPart,
  ModelRequest,
  ModelTool,
  Usage,
} from './model'
import type { Objections } from './objections'
import { plainSchema } from './plain-schema'
import { brokenOff } from './refusals'
import { streamEvents } from './wire'

/** Some say more behind a colon. */
const CUT_OFF: readonly (readonly [RegExp, CutOff])[] = [
  [/^(model_)?length/, 'max_output_tokens'],
  [/^content_filter/, 'content_filter'],
]

/** The model's call made no sense, or its server failed. */
const FAILED = /malformed|^error$/i

/** Where servers put what a model thinks. Some write it down under both names. */
const THOUGHTS = ['reasoning_content', 'reasoning'] as const

/** The chat-completions protocol: one choice whose delta holds text and pieces of tool calls. */
export async function* askChatCompletions(
  request: ModelRequest,
  met: Objections,
): AsyncGenerator<ModelPart> {
  const said: Record<string, string> = { content: '' }
  const calls: WrittenCall[] = []
  const details: JsonRecord[] = []
  let usage: JsonRecord | null = null
  const events = streamEvents(request, '/chat/completions', questionOf(request, met), isEnd)
  for await (const event of events) {
    if (isRecord(event.usage)) usage = event.usage
    const [choice] = asList(event.choices)
    if (!isRecord(choice)) continue
    // An answer that comes all at once holds a message instead.
    const delta = [choice.delta, choice.message].find(isRecord) ?? {}
    for (const [field, words] of wordsIn(delta)) {
      if (field !== UNWANTED) said[field] = (said[field] ?? '') + words
      yield { kind: field === 'content' ? 'text' : 'thought', text: words }
    }
    for (const detail of recordsOf(delta.reasoning_details)) addDetail(details, detail)
    for (const piece of recordsOf(delta.tool_calls)) {
      const call = takePiece(calls, piece)
      if (call) yield { kind: 'call-start', id: call.id, name: call.name }
      yield { kind: 'call-text', text: argsIn(asRecord(piece.function)) }
    }
    const end = asText(choice.finish_reason)
    if (FAILED.test(end)) throw brokenOff(request.connection)
    const cut = CUT_OFF.find(([reason]) => reason.test(end))
    if (cut) yield { kind: 'cut-off', reason: cut[1] }
  }
  if (usage) yield { kind: 'usage', usage: readUsage(usage) }
  const whole = calls.map(({ id, name, args }) => ({ id, name, ...readArgs(args) }))
  for (const call of whole) yield { kind: 'call', call }
  if (said.content === '' && whole.length === 0) return
  const wired = whole.map((call, at) => wireCall(call, calls[at]?.more))
  const toolCalls = wired.length > 0 ? { tool_calls: wired } : {}
  const signed = details.length > 0 ? { reasoning_details: details } : {}
  yield { kind: 'echo', message: { role: 'assistant', ...said, ...signed, ...toolCalls } }
}

/** Thoughts that their server refuses when they come back. */
const UNWANTED = 'thinking'

/** What a piece says, by the field that holds it. One server mixes words and thoughts in a list. */
function wordsIn(delta: JsonRecord): readonly (readonly [field: string, words: string])[] {
  const thought = THOUGHTS.find((field) => asText(delta[field]) !== '') ?? 'reasoning'
  const parts = recordsOf(delta.content).flatMap(({ thinking, text }) => [
    ...recordsOf(thinking).map((one) => [UNWANTED, asText(one.text)] as const),
    ['content', asText(text)] as const,
  ])
  const fields = [thought, 'content'].map((field) => [field, asText(delta[field])] as const)
  return [...fields, ...parts].filter(([, words]) => words !== '')
}

/** A gateway has the thoughts in this form as well, signed, and asks for them again with their calls. */
function addDetail(details: JsonRecord[], piece: JsonRecord) {
  const last = details.at(-1)
  const isMore = last?.type === piece.type && last?.index === piece.index && isText(piece.text)
  if (isMore) details.pop()
  details.push(isMore ? { ...last, ...piece, text: asText(last?.text) + piece.text } : piece)
}

/** By the names of both protocols. Where servers count with every piece, the last count is the whole. */
export function readUsage(told: JsonRecord): Usage {
  const details = asRecord(told.prompt_tokens_details ?? told.input_tokens_details)
  const cached = countOf(details.cached_tokens)
  const input = Math.max(0, countOf(told.prompt_tokens ?? told.input_tokens) - cached)
  const output = countOf(told.completion_tokens ?? told.output_tokens)
  const cost = typeof told.cost === 'number' ? told.cost : null
  return { input, cached, written: 0, output, cost }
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
  const call = { index, id: asText(id) || newCallId(), name: asText(name), args, more }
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

/** Others refuse a request for it, and don't say why. */
export const priorityIn = ({ connection, isFast = false }: ModelRequest, met: Objections) => {
  const isKnown = [connection.type, providerAt(connection.baseUrl)].includes('openai')
  return isFast && isKnown && !met.has('priority') ? { service_tier: 'priority' } : {}
}

const isEnd = ({ choices }: JsonRecord) =>
  asList(choices).some((choice) => isRecord(choice) && Boolean(choice.finish_reason))

function questionOf(request: ModelRequest, met: Objections) {
  const { model, effort, system, messages, tools } = request
  return {
    model,
    stream: true,
    ...(met.has('counts') ? {} : { stream_options: { include_usage: true } }),
    ...(effort && !met.has('effort') ? { reasoning_effort: effort } : {}),
    ...priorityIn(request, met),
    messages: [{ role: 'system', content: system }, ...heeded(messages.flatMap(wireMessage), met)],
    // Some servers refuse an empty list.
    ...(tools.length > 0 && {
      tools: tools.map((tool) => ({ type: 'function', function: toolFor(tool, met) })),
    }),
  }
}

function heeded(messages: readonly JsonRecord[], met: Objections): readonly JsonRecord[] {
  const known = met.has('thoughts') ? messages.map(withoutThoughts) : messages
  if (!met.has('turns')) return known
  return known.flatMap((message, at) => {
    const isSecond = at > 0 && message.role === 'user' && known[at - 1]?.role !== 'assistant'
    return isSecond ? [{ role: 'assistant', content: 'Noted.' }, message] : [message]
  })
}

const withoutThoughts = (message: JsonRecord): JsonRecord =>
  Object.fromEntries(Object.entries(message).filter(([field]) => !field.startsWith('reasoning')))

const wireImage = ({ mime, data }: Image) => ({
  type: 'image_url',
  image_url: { url: `data:${mime};base64,${data}` },
})

function wireMessage(message: ModelMessage): readonly JsonRecord[] {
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
      const results = message.results.map((result) => ({
        role: 'tool',
        tool_call_id: result.id,
        content: toldBy(result),
      }))
      // A result is text alone here.
      const images = message.results.flatMap((result) => result.images ?? []).map(wireImage)
      return images.length > 0 ? [...results, { role: 'user', content: images }] : results
    }
  }
}

/** One provider lets a description have 1024 characters. */
const LONGEST_DESCRIPTION = 1024

export function toolFor({ name, description, parameters }: ModelTool, met: Objections) {
  const about = met.has('descriptions') ? description.slice(0, LONGEST_DESCRIPTION) : description
  const schema = met.has('schemas') ? plainSchema(parameters) : parameters
  // An object without fields is refused, too.
  const isEmpty = met.has('schemas') && Object.keys(asRecord(schema.properties)).length === 0
  return { name, description: about, ...(isEmpty ? {} : { parameters: schema }) }
}
