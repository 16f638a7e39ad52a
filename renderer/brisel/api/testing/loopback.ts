// The page is compiled without Node's types, so that its code cannot use Node. The little that tests
// need of its server is described here.
interface Request {
  readonly method: string
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly setEncoding: (encoding: 'utf8') => void
  readonly on: (event: 'data' | 'end', run: (piece: string) => void) => void
}

export interface Answering {
  readonly setHeader: (name: string, value: string) => void
  readonly writeHead: (status: number, headers?: Readonly<Record<string, string>>) => Answering
  readonly write: (piece: string | Uint8Array) => void
  readonly end: (piece?: string | Uint8Array) => void
  /** Breaks the connection off. */
  readonly destroy: () => void
}

interface Server {
  readonly listen: (port: number, host: string, listening: () => void) => void
  readonly address: () => { readonly port: number }
  readonly closeAllConnections: () => void
  readonly close: () => void
}

interface Http {
  readonly createServer: (handle: (request: Request, response: Answering) => void) => Server
}

export interface Asked {
  readonly method: string
  readonly path: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: string
}

export type Answer = (asked: Asked, response: Answering) => unknown

/** A real server on a port of its own, for tests of what the page asks for. */
export async function listenOnLoopback(
  answer: Answer,
): Promise<{ readonly port: number; readonly close: () => void }> {
  const name = 'node:http'
  const http: Http = await import(/* @vite-ignore */ name)
  const server = http.createServer((request, response) => {
    for (const allowed of ['Origin', 'Headers', 'Methods']) {
      response.setHeader(`Access-Control-Allow-${allowed}`, '*')
    }
    if (request.method === 'OPTIONS') {
      response.end()
      return
    }
    const { method, url: path, headers } = request
    let body = ''
    request.setEncoding('utf8')
    request.on('data', (piece) => {
      body += piece
    })
    request.on('end', () => answer({ method, path, headers, body }, response))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    port: server.address().port,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
