import { createHash, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage, Server } from 'node:http'
import { WINDOW_PROOF_HEADER } from '../../../shared/server-launch'
import { refuse } from '../../http/replies'
import type { Reply } from '../../http/replies'
import { findRoute } from '../../http/router'
import type { Route } from '../../http/router'
import { callOf, methodOf, serve } from '../../http/serve'

const API = '/api/v1'

export interface Keys {
  readonly authToken: string
  readonly appSecret: string
  readonly windowProof: string
}

export interface HttpServerOptions {
  readonly keys: Keys
  /** Routes below the API's address, which ask for the bearer token unless they are `open`. */
  readonly routes: readonly Route[]
  readonly open: readonly Route[]
  /** Routes at the root of the origin. Their addresses hold a secret of their own. */
  readonly root: readonly Route[]
}

export const createHttpServer = (options: HttpServerOptions): Server =>
  serve((request, url) => answer(options, request, url))

async function answer(
  options: HttpServerOptions,
  request: IncomingMessage,
  url: URL,
): Promise<Reply> {
  const method = methodOf(request)
  const inApi = url.pathname.startsWith(`${API}/`)
  const path = inApi ? url.pathname.slice(API.length) : url.pathname
  const openRoute = findRoute(inApi ? options.open : options.root, method, path)
  if (inApi && !openRoute && !sameSecret(bearerOf(request), options.keys.authToken)) {
    return refuse(401, 'This request carries no valid key for the local server.', 'unauthorized')
  }
  // A page in a sandboxed frame has no origin. It may read what it is shown, and change nothing.
  if (method !== 'GET' && header(request, 'origin') === 'null') {
    return refuse(403, 'A previewed page cannot change anything here.', 'forbidden')
  }
  const found = openRoute ?? (inApi ? findRoute(options.routes, method, path) : null)
  if (!found) return refuse(404, 'This server has no such route.', 'not_found')
  const windowProof = header(request, WINDOW_PROOF_HEADER.toLowerCase())
  const trust = {
    fromWindow: sameSecret(windowProof, options.keys.windowProof),
    fromApp: sameSecret(header(request, 'x-brisel-app-secret'), options.keys.appSecret),
  }
  return found.handler(callOf(request, url, found.params, trust))
}

const header = (request: IncomingMessage, name: string) => {
  const value = request.headers[name]
  return typeof value === 'string' ? value : ''
}

const bearerOf = (request: IncomingMessage) =>
  /^Bearer (.+)$/.exec(header(request, 'authorization'))?.[1] ?? ''

const digest = (value: string) => createHash('sha256').update(value).digest()

/** Compares in constant time, whatever the lengths. */
const sameSecret = (given: string, secret: string) =>
  given !== '' && secret !== '' && timingSafeEqual(digest(given), digest(secret))
