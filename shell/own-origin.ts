import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { listenOnLoopback } from './loopback'
import { secretName } from './view/bridge'
import type { FileSource, Json, Off, ServedFile } from './types'

/** The app's own page. Storage belongs to this address, so it never changes. */
export const APP_HOST = 'app.localhost'
/** The page that holds the views. Only the browser itself asks for it. */
export const HOST_PAGE_HOST = 'host.localhost'

const VALUES_PATH = '/.shell/values'
/**
 * What a view of the app's page shows before its first load. Being of the same site, it lets that load
 * have the process that has started meanwhile.
 */
const BLANK_PATH = '/.shell/blank'
export const BLANK_APP_PAGE = `http://${APP_HOST}${BLANK_PATH}`

export interface OwnOrigin {
  readonly port: number
  /** Lets whoever knows the secret ask for the values, from a script that can't wait for an answer. */
  offerValues(values: () => Json): {
    readonly url: string
    readonly secret: string
    readonly stop: Off
  }
  close(): void
}

/**
 * Serves the app's files and the host page on a port of the loopback interface. The browser reaches
 * it under fixed names without a port, so that the pages' origins outlive the port.
 */
export async function startOwnOrigin(sources: {
  readonly app: FileSource
  readonly hostPage: FileSource
}): Promise<OwnOrigin> {
  const offers = new Map<string, () => Json>()
  const server = createServer({ noDelay: true }, (request, response) => {
    answer(request, response, sources, offers).catch(() => {
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    })
  })
  server.keepAliveTimeout = 120_000
  return {
    port: await listenOnLoopback(server),
    offerValues(values) {
      const secret = secretName()
      offers.set(secret, values)
      return {
        url: `http://${APP_HOST}${VALUES_PATH}`,
        secret,
        stop: () => void offers.delete(secret),
      }
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  sources: { readonly app: FileSource; readonly hostPage: FileSource },
  offers: ReadonlyMap<string, () => Json>,
): Promise<void> {
  // Pages of other sites can make their names point here; only our own names get an answer.
  const host = request.headers.host
  if (host !== APP_HOST && host !== HOST_PAGE_HOST) {
    response.writeHead(421).end()
    return
  }
  const { pathname, search } = new URL(request.url ?? '/', `http://${host}`)
  if (request.method === 'POST' && host === APP_HOST && pathname === VALUES_PATH) {
    const values = offers.get(await text(request))
    if (values) {
      send(response, 200, { body: JSON.stringify(values()), type: 'application/json' })
    } else response.writeHead(403).end()
    return
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405).end()
    return
  }
  if (pathname === BLANK_PATH) {
    send(response, 200, { body: '', type: 'text/html' })
    return
  }
  const source = host === APP_HOST ? sources.app : sources.hostPage
  const file = await source(decodeURIComponent(pathname), search)
  if (!file) send(response, 404, { body: 'Not found', type: 'text/plain' })
  else if (file.body instanceof Readable) {
    response.writeHead(200, { ...file.headers, 'content-type': file.type })
    await pipeline(file.body, response)
  } else send(response, 200, file)
}

function send(response: ServerResponse, status: number, file: ServedFile): void {
  response.writeHead(status, {
    'cache-control': 'no-store',
    ...file.headers,
    'content-type': file.type,
  })
  response.end(file.body)
}
