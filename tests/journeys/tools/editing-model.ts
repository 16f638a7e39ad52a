import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

interface Asked {
  readonly stream?: boolean
  readonly messages: readonly { readonly role: string; readonly content: unknown }[]
}

/**
 * A model that knows two things. "Make FILE: TEXT" has it write a file, and "Say NEW instead of OLD"
 * change the one that it was told of.
 * @param known what it writes when it is told no text, by the files' names
 * @returns its address, and all that it was asked
 */
export async function startEditingModel(known: Readonly<Record<string, string>> = {}): Promise<{
  readonly address: string
  readonly asked: string[]
}> {
  const asked: string[] = []
  const server = createServer(async (request, response) => {
    if (request.method === 'GET') return response.end('{"data":[{"id":"small-model"}]}')
    const { stream, messages } = (await json(request)) as Asked
    if (!stream) return response.end('{}')
    const all = JSON.stringify(messages)
    asked.push(all)
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    const { role, content } = messages.at(-1) ?? {}
    // As real ones do, it insists on what is doubted.
    const isDone = role === 'tool' && !JSON.stringify(content).includes('do this again')
    const call = isDone ? null : wantedCall(messages, all, known)
    const delta = call
      ? { tool_calls: [{ index: 0, id: `call-${asked.length}`, type: 'function', function: call }] }
      : { content: 'That is done.' }
    response.write(`data: ${JSON.stringify({ choices: [{ index: 0, delta }] })}\n\n`)
    return response.end('data: [DONE]\n\n')
  }).listen(0, '127.0.0.1')
  await new Promise<void>((resolve) => server.once('listening', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

function wantedCall(
  messages: Asked['messages'],
  all: string,
  known: Readonly<Record<string, string>>,
) {
  const question = JSON.stringify(messages.findLast(({ role }) => role === 'user')?.content ?? '')
  const text = question.replaceAll('\\"', '"').replaceAll('\\n', '\n')
  const [, name = ''] = /Make (\S+\.html) please/.exec(text) ?? []
  const app = known[name]
  if (app) return called('create_file', { title: name, filename: name, content: app })
  const [, filename, content] = /Make (\S+): (.+)/.exec(text) ?? []
  if (filename && content) {
    const page = content.slice(0, content.lastIndexOf('>') + 1)
    return called('create_file', { title: 'Our bread', filename, content: page })
  }
  const [, next, old] = /Say (.+?) instead of (.+?)["\n]/.exec(text) ?? []
  const file = /id ([\da-f-]{32,36})/.exec(all)?.[1]
  if (!next || !old || !file) return null
  return called('change_file', { file, summary: `Says ${next}`, changes: [{ old, new: next }] })
}

const called = (name: string, given: object) => ({ name, arguments: JSON.stringify(given) })
