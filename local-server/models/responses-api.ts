import { asRecord, asText, isRecord, type JsonRecord, recordsOf } from '../../shared/json'
import { readArgs } from './begun-object'
import { priorityIn, readUsage, toolFor } from './chat-completions-api'
import { toldBy } from './model'
import type { CutOff, Image, ModelMessage, ModelPart, ModelRequest } from './model'
import type { Objections } from './objections'
import { brokenOff } from './refusals'
import { streamEvents } from './wire'

const CUT_OFF: readonly CutOff[] = ['max_output_tokens', 'content_filter']

/** The responses protocol: one provider gives tools to its thinking models in this one alone. */
export async function* askResponses(
  request: ModelRequest,
  met: Objections,
): AsyncGenerator<ModelPart> {
  const output: JsonRecord[] = []
  for await (const event of streamEvents(request, '/responses', questionOf(request, met), isEnd)) {
    const item = asRecord(event.item)
    switch (event.type) {
      case 'response.output_text.delta':
      case 'response.refusal.delta':
        yield { kind: 'text', text: asText(event.delta) }
        break
      case 'response.function_call_arguments.delta':
        yield { kind: 'call-text', text: asText(event.delta) }
        break
      case 'response.output_item.added':
        if (item.type !== 'function_call') break
        yield { kind: 'call-start', id: asText(item.call_id), name: asText(item.name) }
        break
      case 'response.output_item.done': {
        if (item.type !== 'function_call') {
          output.push(item)
          break
        }
        const args = readArgs(asText(item.arguments))
        yield { kind: 'call', call: { id: asText(item.call_id), name: asText(item.name), ...args } }
        output.push({ ...item, arguments: JSON.stringify(args.begun ?? args.args) })
        break
      }
      case 'response.failed':
        throw brokenOff(request.connection, asRecord(event.response))
      case 'response.incomplete':
      case 'response.completed': {
        const { incomplete_details: why, usage } = asRecord(event.response)
        const reason = CUT_OFF.find((one) => one === asRecord(why).reason)
        if (reason) yield { kind: 'cut-off', reason }
        if (isRecord(usage)) yield { kind: 'usage', usage: readUsage(usage) }
      }
    }
  }
  // A thought that led to nothing is refused when it comes back.
  while (output.at(-1)?.type === 'reasoning') output.pop()
  if (output.length > 0) yield { kind: 'echo', message: { output } }
}

const isEnd = ({ type }: JsonRecord) =>
  ['response.completed', 'response.incomplete', 'response.failed'].includes(asText(type))

function questionOf(request: ModelRequest, met: Objections) {
  const { model, effort, system, messages, tools } = request
  return {
    model,
    stream: true,
    // Nothing stays there, so its thoughts have to come along.
    store: false,
    include: ['reasoning.encrypted_content'],
    ...(effort && { reasoning: { effort } }),
    ...priorityIn(request, met),
    instructions: system,
    input: messages.flatMap(wireItems),
    tools: tools.map((tool) => ({ type: 'function', strict: false, ...toolFor(tool, met) })),
  }
}

const wireImage = ({ mime, data }: Image) => ({
  type: 'input_image',
  detail: 'auto',
  image_url: `data:${mime};base64,${data}`,
})

function wireItems(message: ModelMessage): readonly object[] {
  switch (message.role) {
    case 'user': {
      const words = message.text === '' ? [] : [{ type: 'input_text', text: message.text }]
      return [{ role: 'user', content: [...message.images.map(wireImage), ...words] }]
    }
    case 'assistant':
      return [{ role: 'assistant', content: message.text }]
    case 'echo':
      return recordsOf(message.message.output)
    case 'tool':
      return message.results.map(({ images = [], ...result }) => ({
        type: 'function_call_output',
        call_id: result.id,
        output:
          images.length === 0
            ? toldBy(result)
            : [{ type: 'input_text', text: toldBy(result) }, ...images.map(wireImage)],
      }))
  }
}
