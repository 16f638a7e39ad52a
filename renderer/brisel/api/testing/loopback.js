/*
 * Runs a small HTTP server for tests: it answers CORS preflights itself and hands any other
 * request to `answer` once its whole body is read.
 */
import { createServer } from 'node:http'

/** Plain JavaScript, because the page's own code must not see the types of Node. */
export function listenOnLoopback(answer) {
  const server = createServer((request, response) => {
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Allow-Headers', '*')
    response.setHeader('Access-Control-Allow-Methods', '*')
    if (request.method === 'OPTIONS') {
      response.end()
      return
    }
    const pieces = []
    request.on('data', (piece) => pieces.push(piece))
    request.on('end', () => {
      const { method, url, headers } = request
      answer({ method, path: url, headers, body: Buffer.concat(pieces).toString() }, response)
    })
  })
  return new Promise((resolve) => {
    // Port 0 lets the system pick a free port, so the number is known only once the server
    // listens.
    server.listen(0, '127.0.0.1', () =>
      resolve({
        port: server.address().port,
        close: () => {
          // `close` alone would leave a stream that is still being answered open.
          server.closeAllConnections()
          server.close()
        },
      }),
    )
  })
}
