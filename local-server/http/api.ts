import type { IncomingMessage } from 'node:http'
import { asText } from '../../shared/json'
import { WINDOW_PROOF_HEADER } from '../../shared/server-launch'
import { answerOnce } from '../../node/http/once'
import { notFound, refuse } from '../../node/http/replies'
import { findRoute } from '../../node/http/router'
import type { Route } from '../../node/http/router'
import { callOf, methodOf } from '../../node/http/serve'
import type { Answer } from '../../node/http/serve'
import { isSameSecret } from '../../node/same-secret'

const API = '/api/v1'

interface Access {
  readonly authToken: string
  readonly windowProof: string
  /** Routes that ask for no key. */
  readonly open: readonly Route[]
  readonly routes: readonly Route[]
  /** Hears of each request that has shown the key. */
  readonly onAdmitted: (request: IncomingMessage) => void
}

export function guardedApi(access: Access): Answer {
  const { authToken, windowProof, open, routes, onAdmitted } = access
  const once = answerOnce()
  return async (request, url) => {
    if (!url.pathname.startsWith(`${API}/`)) return notFound('This address')
    const [method, path] = [methodOf(request), url.pathname.slice(API.length)]
    const openRoute = findRoute(open, method, path)
    if (!openRoute && !isSameSecret(bearerOf(request), authToken)) {
      return refuse(401, 'This request carries no valid key for the local server.', 'unauthorized')
    }
    if (!openRoute) onAdmitted(request)
    // A page in a sandboxed frame has no origin. It may read what it is shown, and change nothing.
    if (method !== 'GET' && header(request, 'origin') === 'null') {
      return refuse(403, 'A previewed page cannot change anything here.', 'forbidden')
    }
    const found = openRoute ?? findRoute(routes, method, path)
    // The page knows by these words that a route is missing, and not what was asked for.
    if (!found) return refuse(404, 'Not Found')
    const fromWindow = isSameSecret(header(request, WINDOW_PROOF_HEADER.toLowerCase()), windowProof)
    return once(request, () => found.handler(callOf(request, url, found.params, fromWindow)))
  }
}

const header = (request: IncomingMessage, name: string) => {
  const value = request.headers[name]
  return asText(value)
}

const bearerOf = (request: IncomingMessage) =>
  /^Bearer (.+)$/.exec(header(request, 'authorization'))?.[1] ?? ''
