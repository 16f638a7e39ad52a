import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { admitOwnPerson } from '../../../node/http/own-person'

export interface LoopbackServer {
  readonly port: number
  readonly close: () => void
}

/** Answers a request to an address of this server. */
export type LoopbackAnswer = (
  address: URL,
  response: ServerResponse,
  request: IncomingMessage,
) => void

/**
 * Serves the person's own browser for a moment, and nobody else's: everybody on the machine can read the
 * address that a browser was started with. Resolves once it listens on this machine alone.
 * @param port 0 for any that is free; rejects when a fixed one is taken
 */
export function listenOnLoopback(port: number, answer: LoopbackAnswer): Promise<LoopbackServer> {
  return new Promise((resolve, reject) => {
    const server = createServer((request, response) => {
      // A connection that stays open would bring the next sign-in's tab to this one.
      response.setHeader('Connection', 'close')
      response.on('finish', () => request.socket.destroySoon())
      // Any program here can ask, for anything: what is no address ends nobody's sign-in.
      const address = URL.parse(request.url ?? '/', 'http://127.0.0.1')
      if (address) answer(address, response, request)
      else response.writeHead(400).end()
    })
    server.once('error', reject)
    admitOwnPerson(server).listen(port, '127.0.0.1', () => {
      resolve({
        port: (server.address() as AddressInfo).port,
        close() {
          server.close()
          server.closeAllConnections()
        },
      })
    })
  })
}
