import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'
import type { JourneyApp } from './app'

interface Asked {
  readonly model: string
  readonly stream?: boolean
  readonly messages: readonly { readonly role: string; readonly content: unknown }[]
}

/** The answer to who asks for this ends when it is stopped, and not before. */
export const ENDLESS = 'Go on until I stop you'
/** Who asks for this gets a file as well. */
export const AS_PAGE = 'as a web page'

const PAGE = { title: 'Our bread', filename: 'bread.html', content: '<h1>Rye</h1>' }
const PAGE_CALL = {
  tool_calls: [
    { index: 0, id: 'page', function: { name: 'create_file', arguments: JSON.stringify(PAGE) } },
  ],
}

/** How each protocol puts a piece of an answer. */
const PIECES = {
  completions: (content: string) => ({ choices: [{ index: 0, delta: { content } }] }),
  messages: (text: string) => ({
    type: 'content_block_delta',
    delta: { type: 'text_delta', text },
  }),
}

/**
 * Models, as people run them on their own machine (`/v1/chat/completions`) or reach with a key
 * (`/v1/messages`). They count the questions, which tells whether they were given the whole conversation.
 * @param keyNow the only key that is taken, which may change
 */
export async function startModelServer(
  keyNow: () => string = () => '',
  ...names: readonly string[]
): Promise<string> {
  const server = createServer(async (request, response) => {
    const { 'x-api-key': sent, authorization } = request.headers
    if (keyNow() && ![sent, authorization?.replace('Bearer ', '')].includes(keyNow())) {
      return response.writeHead(401).end('{}')
    }
    if (request.method === 'GET') {
      const data = (names.length > 0 ? names : ['small-model']).map((id) => ({ id }))
      return response.end(JSON.stringify({ data }))
    }
    const { model, stream, messages } = (await json(request)) as Asked
    const last = JSON.stringify(messages.at(-1)?.content)
    const questions = messages.filter(({ role }) => role === 'user').length
    const kind = request.url?.endsWith('/messages') ? 'messages' : 'completions'
    if (!stream) return response.end('{}')
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    if (last.includes(AS_PAGE)) {
      response.write(`data: ${JSON.stringify({ choices: [{ index: 0, delta: PAGE_CALL }] })}\n\n`)
      return response.end('data: [DONE]\n\n')
    }
    for (const piece of ['Rye keeps longest. ', `That was question ${questions}.`, ` – ${model}`]) {
      response.write(`data: ${JSON.stringify(PIECES[kind](piece))}\n\n`)
    }
    if (last.includes(ENDLESS)) return
    return response.end('data: {"type":"message_stop"}\n\ndata: [DONE]\n\n')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** The first run of somebody who has a model of their own. */
export async function setUpOwnModel(app: JourneyApp, modelServer: string): Promise<void> {
  await app.click('Continue without an account →')
  await app.click('Custom')
  await app.click('http://127.0.0.1:11434/v1')
  await app.type(`${modelServer}/v1`)
  await app.press('Tab')
  // It says itself what it has.
  await app.see('small-model')
  await app.click('Connect')
  await app.see('SETUP COMPLETE!')
  await app.see('No tasks yet')
}
