import { isFields, text } from '../../../http/calls'
import type { Fields } from '../../../http/calls'
import type { Connection } from './connections'
import { ProviderError } from './model'
import type { ModelMessage, ModelPart, ModelRequest } from './model'
import { streamEvents } from './wire'
import type { WireRequest } from './wire'

const MAX_TOKENS = 16_000

export const messagesHeaders = ({ key }: Connection) => ({
  'x-api-key': key,
  'anthropic-version': '2023-06-01',
})

export const messagesUrl = ({ baseUrl }: Connection) =>
  `${baseUrl.replace(/\/+$/, '').replace(/\/v1$/, '')}/v1/messages`

/** The messages protocol: typed content blocks, each opened, filled and closed by events. */
export async function* askMessages(request: ModelRequest): AsyncGenerator<ModelPart> {
  const { connection, signal } = request
  let call: { readonly id: string; readonly name: string; args: string } | null = null
  for await (const event of streamEvents(connection, wireRequest(request), isEnd, signal)) {
    const delta = isFields(event.delta) ? event.delta : {}
    switch (event.type) {
      case 'content_block_start': {
        const block = isFields(event.content_block) ? event.content_block : {}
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
      case 'message_delta':
        if (delta.stop_reason === 'max_tokens') yield { kind: 'cut-off' }
        break
      case 'error': {
        const error = isFields(event.error) ? event.error : {}
        throw new ProviderError('provider_overloaded', text(error.message), {
          provider_label: connection.label,
          reconnectable: false,
        })
      }
    }
  }
}

const isEnd = ({ type }: Fields) => type === 'message_stop'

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
            input: parseArgs(args),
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

/** A call that the model did not finish is sent back empty: the protocol wants an object. */
export function parseArgs(args: string) {
  try {
    const value: unknown = JSON.parse(args)
    return isFields(value) ? value : {}
  } catch {
    return {}
  }
}
