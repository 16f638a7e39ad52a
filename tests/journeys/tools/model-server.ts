import { createServer } from 'node:http'
import { text } from 'node:stream/consumers'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'

/** A model server as people run them on their own machine. It says the same to everybody. */
export async function startModelServer(answer: string): Promise<string> {
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      const isStreamed = body.includes('"stream":true')
      const choices = [{ index: 0, [isStreamed ? 'delta' : 'message']: { content: answer } }]
      const said = JSON.stringify({ choices, data: [{ id: 'small-model' }] })
      response.writeHead(200, {
        'Content-Type': isStreamed ? 'text/event-stream' : 'application/json',
      })
      response.end(isStreamed ? `data: ${said}\n\ndata: [DONE]\n\n` : said)
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
}
