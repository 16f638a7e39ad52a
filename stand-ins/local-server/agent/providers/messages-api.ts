import { isRecord } from '../../../../shared/json'
import type { JsonRecord } from '../../../../shared/json'
import { recordIn, text } from '../../../http/calls'
import type { Connection } from './connections'
import type { CutOff, ModelMessage, ModelPart, ModelRequest } from './model'
import { brokenOff, streamEvents } from './wire'
import type { WireRequest } from './wire'

const MAX_TOKENS = 16_000

export const messagesHeaders = ({ key }: Connection) => ({
  'x-api-key': key,
  'anthropic-version': '2023-06-01',
})

export const messagesUrl = ({ baseUrl }: Connection, path = '/messages') =>
  `${baseUrl.replace(/\/+$/, '').replace(/\/v1$/, '')}/v1${path}`

const CUT_OFF: Readonly<Record<string, CutOff>> = {
  max_tokens: 'max_output_tokens',
  refusal: 'content_filter',
}

/** The messages protocol: typed content blocks, each opened, filled and closed by events. */
export async function* askMessages(request: ModelRequest): AsyncGenerator<ModelPart> {
  let call: { readonly id: string; readonly name: string; args: string } | null = null
  for await (const event of streamEvents(request, wireRequest(request), isEnd)) {
    const delta = isRecord(event.delta) ? event.delta : {}
    switch (event.type) {
      case 'content_block_start': {
        const block = isRecord(event.content_block) ? event.content_block : {}
        if (block.type !== 'tool_use') break
        call = { id: text(block.id), name: text(block.name), args: '' }
        yield { kind: 'call-start', id: call.id, name: call.name }
        break
      }
      case 'content_block_delta':
        if (delta.type === 'text_delta') yield { kind: 'text', text: text(delta.text) }
        if (delta.type === 'thinking_delta') yield { kind: 'thought', text: text(delta.thinking) }
        if (delta.type === 'input_json_delta' && call) call.args += text(delta.partial_json)
        break
      case 'content_block_stop':
        if (call) yield { kind: 'call', call }
        call = null
        break
      case 'message_delta': {
        const reason = CUT_OFF[text(delta.stop_reason)]
        if (reason) yield { kind: 'cut-off', reason }
        break
      }
      case 'error':
        throw brokenOff(request.connection, event)
    }
  }
}

const isEnd = ({ type }: JsonRecord) => type === 'message_stop'

function wireRequest({ connection, model, system, messages, tools }: ModelRequest): WireRequest {
  return {
    url: messagesUrl(connection),
    headers: messagesHeaders(connection),
    body: {
      model,
      max_tokens: MAX_TOKENS,
      system,
      stream: true,
      messages: messages.map(wireMessage),
      tools: tools.map(({ name, description, parameters }) => ({
        name,
        description,
        input_schema: parameters,
      })),
    },
  }
}

function wireMessage(message: ModelMessage) {
  switch (message.role) {
    case 'user':
      return {
        role: 'user',
        content: [
          ...message.images.map(({ mime, data }) => ({
            type: 'image',
            source: { type: 'base64', media_type: mime, data },
          })),
          { type: 'text', text: message.text },
        ],
      }
    case 'assistant':
      return {
        role: 'assistant',
        content: [
          ...(message.text.trim() ? [{ type: 'text', text: message.text.trimEnd() }] : []),
          ...message.calls.map(({ id, name, args }) => ({
            type: 'tool_use',
            id,
            name,
            // A call that the model did not finish goes back empty: the protocol wants an object.
            input: recordIn(args),
          })),
        ],
      }
    case 'tool':
      return {
        role: 'user',
        content: message.results.map(({ id, text: content, ok }) => ({
          type: 'tool_result',
          tool_use_id: id,
          content,
          is_error: !ok,
        })),
      }
  }
}
