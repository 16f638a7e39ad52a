import { isDesktop } from './bridge'
import { getApiOrigin } from './origins'
import { loadWebModule } from './web-modules'

const ORGANIZATION_CHANGED = 'The active organization changed; reload required'

/**
 * One request in the person's name. On the desktop the main process adds the credentials outside
 * the page; a hosted page adds its own, and takes no answer meant for another organisation.
 */
export async function fetchSignedIn(url: string, request: RequestInit): Promise<Response> {
  if (isDesktop) return fetch(url, request)
  const headers = new Headers(request.headers)
  const credentials = await unlessAborted(webCredentials(), request.signal)
  for (const [name, value] of Object.entries(credentials)) headers.set(name, value)
  const response = await fetch(url, { ...request, headers })
  const boundary = await loadWebModule('boundary')
  if (boundary?.handleOrganizationBoundaryResponse(response)) throw new Error(ORGANIZATION_CHANGED)
  return response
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

async function refusalOf(response: Response): Promise<string> {
  const body: unknown = await response.json().catch(() => null)
  const detail = typeof body === 'object' && body !== null && 'detail' in body && body.detail
  return typeof detail === 'string' && detail ? detail : `HTTP ${response.status}`
}
