import { isRecord } from '../../../../shared/json'
import type { JsonRecord } from '../../../../shared/json'
import { list, text } from '../../../http/calls'
import type { Connection } from './connections'
import type { CutOff, ModelCall, ModelMessage, ModelPart, ModelRequest } from './model'
import { brokenOff, streamEvents } from './wire'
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

/** The chat-completions protocol: one choice whose delta holds text and pieces of tool calls. */
export async function* askChatCompletions(request: ModelRequest): AsyncGenerator<ModelPart> {
  const calls = new Map<number, ModelCall>()
  for await (const event of streamEvents(request, wireRequest(request), isEnd)) {
    if (event.error) throw brokenOff(request.connection, event)
    const [choice] = list(event.choices)
    if (!isRecord(choice)) continue
    const delta = isRecord(choice.delta) ? choice.delta : {}
    const thought = text(delta.reasoning_content) || text(delta.reasoning)
    if (thought) yield { kind: 'thought', text: thought }
    if (text(delta.content)) yield { kind: 'text', text: text(delta.content) }
    for (const piece of list(delta.tool_calls)) {
      if (!isRecord(piece)) continue
      const index = Number(piece.index ?? 0)
      const known = calls.get(index)
      const call = extend(known, piece.id, piece.function)
      calls.set(index, call)
      if (!known) yield { kind: 'call-start', id: call.id, name: call.name }
    }
    const reason = CUT_OFF[text(choice.finish_reason)]
    if (reason) yield { kind: 'cut-off', reason }
  }
  for (const call of calls.values()) yield { kind: 'call', call }
}

function extend(known: ModelCall | undefined, id: unknown, piece: unknown): ModelCall {
  const fields = isRecord(piece) ? piece : {}
  return {
    id: known?.id || text(id) || `call_${Math.random().toString(36).slice(2)}`,
    name: (known?.name ?? '') + text(fields.name),
    args: (known?.args ?? '') + text(fields.arguments),
  }
}

const isEnd = ({ choices }: JsonRecord) =>
  list(choices).some((choice) => isRecord(choice) && Boolean(choice.finish_reason))

function wireRequest(request: ModelRequest): WireRequest {
  const { connection, model, effort, system, messages, tools } = request
  return {
    url: apiUrl(connection, '/chat/completions'),
    headers: completionsHeaders(connection),
    body: {
      model,
      stream: true,
      ...(effort ? { reasoning_effort: effort } : {}),
      messages: [{ role: 'system', content: system }, ...messages.flatMap(wireMessage)],
      // Some servers refuse an empty list.
      ...(tools.length > 0 && {
        tools: tools.map((tool) => ({ type: 'function', function: tool })),
      }),
    },
  }
}

function wireMessage(message: ModelMessage): readonly object[] {
  switch (message.role) {
    case 'user': {
      const images = message.images.map(({ mime, data }) => ({
        type: 'image_url',
        image_url: { url: `data:${mime};base64,${data}` },
      }))
      // Small model servers know plain text only, so parts are sent where there are pictures.
      const parts = [...images, { type: 'text', text: message.text }]
      return [{ role: 'user', content: images.length > 0 ? parts : message.text }]
    }
    case 'assistant': {
      const calls = message.calls.map(({ id, name, args }) => ({
        id,
        type: 'function',
        function: { name, arguments: args },
      }))
      const tools = calls.length > 0 ? { tool_calls: calls } : {}
      return [{ role: 'assistant', content: message.text, ...tools }]
    }
    case 'tool':
      return message.results.map(({ id, text: content }) => ({
        role: 'tool',
        tool_call_id: id,
        content,
      }))
  }
}
