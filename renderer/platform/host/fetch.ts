import { APP_ORIGIN, SERVER_ALIAS } from '../../../shared/app-origin'
import { isDesktop } from './bridge'
import { getApiOrigin } from './origins'
import { loadWebModule } from './web-modules'

const ORGANIZATION_CHANGED = 'The active organization changed; reload required'

/**
 * One request in the person's name. On the desktop the main process adds the credentials outside
 * the page; a hosted page adds its own, and takes no answer meant for another organisation.
 */
export async function fetchSignedIn(url: string, request: RequestInit): Promise<Response> {
  if (isDesktop) return fetchOnDesktop(url, request)
  const headers = new Headers(request.headers)
  const credentials = await unlessAborted(webCredentials(), request.signal)
  for (const [name, value] of Object.entries(credentials)) headers.set(name, value)
  const response = await fetch(url, { ...request, headers })
  const boundary = await loadWebModule('boundary')
  if (boundary?.handleOrganizationBoundaryResponse(response)) throw new Error(ORGANIZATION_CHANGED)
  return response
}

/** More ports than tasks work at once. */
const STREAM_PORTS = { first: 200, count: 20 }
let streams = 0

/**
 * The shell knows the app's page by a cookie at a name of the server that only this page uses. A browser
 * opens six connections to one port, and a stream keeps its own for as long as the agent works, so each
 * asks at another port.
 */
function fetchOnDesktop(url: string, request: RequestInit): Promise<Response> {
  const api = getApiOrigin()
  if (window.location.origin !== APP_ORIGIN || !url.startsWith(`${api}/`))
    return fetch(url, request)
  const isStream = new Headers(request.headers).get('Accept') === 'text/event-stream'
  if (isStream) streams += 1
  const port = isStream ? `:${STREAM_PORTS.first + (streams % STREAM_PORTS.count)}` : ''
  const address = `http://${SERVER_ALIAS}${port}${url.slice(api.length)}`
  return fetch(address, { ...request, credentials: 'include' })
}

async function webCredentials(): Promise<Readonly<Record<string, string>>> {
  const token = await (await loadWebModule('signIn'))?.getAccessToken()
  if (!token) return {}
  const boundary = await loadWebModule('boundary')
  return { Authorization: `Bearer ${token}`, ...boundary?.expectedOrganizationHeaders(token) }
}

/** Some answers take long to come: who gives up meanwhile is not kept waiting for them. */
export function unlessAborted<Value>(
  pending: Promise<Value>,
  signal: AbortSignal | null | undefined,
): Promise<Value> {
  if (!signal) return pending
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true })
    pending.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort))
  })
}

/** A refused request of the facade itself. */
export class HostRequestError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** One JSON request to the server that stands in for a missing member of the bridge. */
export async function hostFetchJson(path: string, request: RequestInit = {}): Promise<unknown> {
  const headers = new Headers(request.headers)
  if (!headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
  const response = await fetchSignedIn(getApiOrigin() + path, { ...request, headers })
  if (!response.ok) throw new HostRequestError(await refusalOf(response), response.status)
  return response.json()
}

const ASK_AGAIN_AFTER_MS = 2000
const GATEWAY_FAULTS: readonly number[] = [502, 503, 504]

/**
 * Asks what a page must know to begin. While a hosted page's server restarts, only what stands before it
 * answers, and nothing follows from that.
 */
export async function askAtStart(path: string, triesLeft = 15): Promise<unknown> {
  try {
    return await hostFetchJson(path)
  } catch (error) {
    const isAway =
      error instanceof HostRequestError
        ? GATEWAY_FAULTS.includes(error.status)
        : error instanceof TypeError
    if (import.meta.env.MODE !== 'web' || !isAway || triesLeft === 0) throw error
  }
  await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_AFTER_MS))
  return askAtStart(path, triesLeft - 1)
}

async function refusalOf(response: Response): Promise<string> {
  const body: unknown = await response.json().catch(() => null)
  const detail = typeof body === 'object' && body !== null && 'detail' in body && body.detail
  return typeof detail === 'string' && detail ? detail : `HTTP ${response.status}`
}
