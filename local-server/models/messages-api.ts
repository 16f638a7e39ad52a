import { asRecord, asText, isRecord, type JsonRecord, recordsOf, trimmed } from '../../shared/json'
import { readArgs } from './begun-object'
import { countOf, toldBy } from './model'
import type { CutOff, Image, ModelMessage, ModelPart, ModelRequest, Usage } from './model'
import type { Objections } from './objections'
import { plainSchema } from './plain-schema'
import { streamEvents } from './wire'

/** A whole page can be in one answer. */
const MAX_TOKENS = 32_000
/** What the smallest models allow. */
const FEWEST_TOKENS = 4096

const CUT_OFF: Readonly<Record<string, CutOff>> = {
  max_tokens: 'max_output_tokens',
  model_context_window_exceeded: 'max_output_tokens',
  refusal: 'content_filter',
}

/** The messages protocol: typed content blocks, each opened, filled and closed by events. */
export async function* askMessages(
  request: ModelRequest,
  met: Objections,
): AsyncGenerator<ModelPart> {
  const content: JsonRecord[] = []
  let block: JsonRecord | null = null
  let place: unknown
  let args = ''
  let usage: JsonRecord = {}
  /** Some gateways forget to tell that a block ends, or tell it twice: its call is made once. */
  const ended = (): readonly ModelPart[] => {
    const whole = block
    block = null
    if (whole?.type === 'tool_use') {
      const call = { id: asText(whole.id), name: asText(whole.name), ...readArgs(args) }
      content.push({ ...whole, input: call.begun ?? call.args })
      return [{ kind: 'call', call }]
    }
    // An empty text is sent now and then, and refused when it comes back.
    if (whole && (whole.type !== 'text' || trimmed(whole.text) !== '')) content.push(whole)
    return []
  }
  for await (const event of streamEvents(request, '/messages', questionOf(request, met), isEnd)) {
    const delta = asRecord(event.delta)
    // The question is counted when the answer begins, and the answer when it ends.
    const { usage: counted } = isRecord(event.message) ? event.message : event
    if (isRecord(counted)) usage = { ...usage, ...counted }
    switch (event.type) {
      case 'content_block_start':
        if (event.index !== place) yield* ended()
        place = event.index
        block = asRecord(event.content_block)
        args = ''
        if (block.type === 'tool_use') {
          yield { kind: 'call-start', id: asText(block.id), name: asText(block.name) }
        }
        break
      case 'content_block_delta':
        if (delta.type === 'text_delta') yield { kind: 'text', text: asText(delta.text) }
        if (delta.type === 'thinking_delta') yield { kind: 'thought', text: asText(delta.thinking) }
        if (delta.type === 'input_json_delta') {
          args += asText(delta.partial_json)
          yield { kind: 'call-text', text: asText(delta.partial_json) }
        }
        if (block) block = grown(block, delta)
        break
      case 'content_block_stop':
        yield* ended()
        break
      case 'message_delta': {
        const reason = CUT_OFF[asText(delta.stop_reason)]
        if (reason) yield { kind: 'cut-off', reason }
        break
      }
    }
  }
  yield* ended()
  if (Object.keys(usage).length > 0) yield { kind: 'usage', usage: readUsage(usage) }
  // A thought that was cut off is refused when it comes back.
  while (asText(content.at(-1)?.type).endsWith('thinking')) content.pop()
  if (content.length > 0) yield { kind: 'echo', message: { role: 'assistant', content } }
}

const readUsage = (told: JsonRecord): Usage => ({
  input: countOf(told.input_tokens),
  cached: countOf(told.cache_read_input_tokens),
  written: countOf(told.cache_creation_input_tokens),
  output: countOf(told.output_tokens),
  cost: null,
})

/** A delta continues the fields of its block that have the same names. */
function grown(block: JsonRecord, delta: JsonRecord): JsonRecord {
  const fields = ['text', 'thinking', 'signature'].filter((field) => asText(delta[field]) !== '')
  const longer = fields.map((field) => [field, asText(block[field]) + asText(delta[field])])
  return { ...block, ...Object.fromEntries(longer) }
}

const isEnd = ({ type }: JsonRecord) => type === 'message_stop'

function questionOf({ model, system, messages, tools }: ModelRequest, met: Objections) {
  const mark = met.has('marks') ? {} : KEEP
  return {
    model,
    max_tokens: met.has('length') ? FEWEST_TOKENS : MAX_TOKENS,
    system: [{ type: 'text', text: system, ...mark }],
    stream: true,
    messages: withMark(messages.map(wireMessage), mark),
    tools: tools.map(({ name, description, parameters }) => ({
      name,
      description,
      input_schema: met.has('schemas') ? plainSchema(parameters) : parameters,
    })),
  }
}

/**
 * What came before a mark is read anew only after minutes without a question. Otherwise each step of a
 * task pays for all steps before it, and counts against the limit by the minute.
 */
const KEEP = { cache_control: { type: 'ephemeral' } } as const

function withMark(messages: readonly JsonRecord[], mark: object): readonly JsonRecord[] {
  const last = messages.at(-1)
  const blocks = recordsOf(last?.content)
  if (blocks.length === 0) return messages
  return [
    ...messages.slice(0, -1),
    { ...last, content: [...blocks.slice(0, -1), { ...blocks.at(-1), ...mark }] },
  ]
}

const wireImage = ({ mime, data }: Image) => ({
  type: 'image',
  source: { type: 'base64', media_type: mime, data },
})

function wireMessage(message: ModelMessage): JsonRecord {
  switch (message.role) {
    case 'user':
      return {
        role: 'user',
        content: [
          ...message.images.map(wireImage),
          ...(message.text === '' ? [] : [{ type: 'text', text: message.text }]),
        ],
      }
    case 'assistant':
      return { role: 'assistant', content: message.text }
    case 'echo':
      return message.message
    case 'tool':
      return {
        role: 'user',
        content: message.results.map(({ images = [], ...result }) => ({
          type: 'tool_result',
          tool_use_id: result.id,
          content:
            images.length === 0
              ? toldBy(result)
              : [{ type: 'text', text: toldBy(result) }, ...images.map(wireImage)],
          is_error: !result.ok,
        })),
      }
  }
}
