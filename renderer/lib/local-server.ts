import { REQUEST_NAME_HEADER } from '../../shared/request-name'
import { fetchSignedIn, host } from '../platform/host'
import { serverUiLocale } from './i18n'

/** Every path of an endpoint is relative to it. */
export const BASE = `${host.getApiOrigin()}/api/v1`
export const UI_LOCALE_HEADER = 'X-Brisel-UI-Locale'

/** Tells the server the page's language, so that its own texts match. */
export function withUiLocale(request: RequestInit): RequestInit {
  const headers = new Headers(request.headers)
  if (headers.has(UI_LOCALE_HEADER)) return request
  headers.set(UI_LOCALE_HEADER, serverUiLocale())
  return { ...request, headers }
}

/** A browser may send it twice by itself. */
function withName(request: RequestInit): RequestInit {
  if (request.method !== 'POST') return request
  const headers = new Headers(request.headers)
  headers.set(REQUEST_NAME_HEADER, crypto.getRandomValues(new Uint32Array(4)).join('-'))
  return { ...request, headers }
}

/** One request in the person's name. Answers with the response, whatever its status. */
export const fetchFromServer = (url: string, request: RequestInit = {}): Promise<Response> =>
  fetchSignedIn(url, withUiLocale(withName(request)))
