import type { Server as HttpServer } from 'node:http'
import { createServer, type Server } from 'node:net'
import { createServer as createTlsServer, type TlsOptions } from 'node:tls'

/** The first byte of whoever speaks TLS. */
const HANDSHAKE = 0x16

/** Lets a server answer on one port by http and by https. */
export function withTls(server: HttpServer, options: TlsOptions): Server {
  const secure = createTlsServer(options, (socket) => server.emit('connection', socket))
  return createServer((socket) => {
    // Who leaves before a word has said nothing.
    socket.on('error', () => socket.destroy())
    socket.once('readable', () => {
      const first: unknown = socket.read(1)
      if (!Buffer.isBuffer(first)) return
      socket.unshift(first)
      const speaksTls = first[0] === HANDSHAKE
      ;(speaksTls ? secure : server).emit('connection', socket)
    })
  })
}
