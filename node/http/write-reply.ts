/*
 * Turns the reply that a route returned into what goes over the connection, one case for each
 * kind. Files and event streams are handed on to their own writers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { openEventChannel } from './replies'
import type { Reply } from './replies'
import { sendFile } from './send-file'

export async function writeReply(reply: Reply, request: IncomingMessage, response: ServerResponse) {
  switch (reply.kind) {
    case 'json': {
      const body = JSON.stringify(reply.body)
      // The length counts bytes, not characters: "é" is one character but two bytes. A HEAD
      // request is told it as well, though no body follows.
      response.writeHead(reply.status, {
        'Content-Type': 'application/json; charset=utf-8',
        'Content-Length': Buffer.byteLength(body),
        'Cache-Control': 'no-store',
        ...reply.headers,
      })
      response.end(request.method === 'HEAD' ? undefined : body)
      return
    }
    case 'empty':
      response.writeHead(204)
      response.end()
      return
    case 'bytes':
      response.writeHead(reply.status ?? 200, {
        'Content-Type': reply.type,
        'Content-Length': Buffer.byteLength(reply.body),
        'X-Content-Type-Options': 'nosniff',
        ...reply.headers,
      })
      response.end(request.method === 'HEAD' ? undefined : reply.body)
      return
    case 'file':
      // Headers or a name left undefined fall back to the defaults of `sendFile`.
      await sendFile(reply.path, request, response, reply.headers, reply.name)
      return
    case 'events': {
      // `open` starts the events and returns the function that stops them, which has to run once
      // the listener is gone.
      const close = reply.open(openEventChannel(response))
      // Who has left while this was looked for says so no more.
      if (response.destroyed) close()
      else response.once('close', close)
    }
  }
}
