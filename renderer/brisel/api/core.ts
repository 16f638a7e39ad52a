import { isRecord, parseRecord, type JsonRecord } from '../../../shared/json'
import { serverUiLocale, sharedTranslator } from '../../lib/i18n'
import { BASE, fetchFromServer } from '../../lib/local-server'
import { host } from '../../platform/host'
import { isOrgMode } from '../lib/feature-flags'
import { installId } from '../lib/install-id'
import { httpRefusalText, parseErrorBody, parseRetryAfter } from '../lib/server-errors'

export { BASE } from '../../lib/local-server'

/** For requests that somebody waits for. */
export const SHORT_REQUEST_TIMEOUT_MS = 10_000

/** A request that was refused, or not answered (status 0). Its message is fit to show. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly status: number
  /** What the server calls the reason, for decisions. */
  readonly code: string | null
  readonly retry_after: number | null
  readonly retry_at: string | null
  readonly body: JsonRecord | null
  /** Its message is the server's own. */
  readonly isQuoted: boolean

  constructor(message: string, fields: ApiErrorFields) {
    super(message)
    this.status = fields.status
    this.code = fields.code ?? null
    this.retry_after = fields.retry_after ?? null
    this.retry_at = fields.retry_at ?? null
    this.body = fields.body ?? null
    this.isQuoted = fields.isQuoted ?? false
  }
}

interface ApiErrorFields {
  readonly status: number
  readonly code?: string | null
  readonly retry_after?: number | null
  readonly retry_at?: string | null
  readonly body?: JsonRecord | null
  readonly isQuoted?: boolean
}

/** A refused answer, whether it came over HTTP or through the bridge. */
export interface RefusedAnswer {
  readonly status: number
  readonly text: () => Promise<string>
  readonly headers: { readonly get: (name: string) => string | null }
}

export async function toApiError(
  answer: RefusedAnswer,
  fallback: string,
  { fileUpload = false } = {},
): Promise<ApiError> {
  const { status } = answer
  const text = await answer.text().catch(() => '')
  const { message, code } = parseErrorBody(text)
  return new ApiError(httpRefusalText({ status, message, fallback, fileUpload }), {
    status,
    code,
    ...parseRetryAfter(answer.headers.get('Retry-After')),
    body: parseRecord(text),
    isQuoted: message !== '',
  })
}

/** A name of one or two dots, which an address takes for a step out of what was asked for. */
const DOT_SEGMENT = /^[^?#]*\/\.{1,2}(?:[/?#]|$)/

/** One request in the person's name. Answers with the response, whatever its status. */
export async function authFetch(url: string, request: RequestInit = {}): Promise<Response> {
  if (DOT_SEGMENT.test(url)) throw new ApiError('Not found', { status: 404 })
  try {
    return await fetchFromServer(url, request)
  } catch (error) {
    throw error instanceof TypeError ? unanswered() : error
  }
}

/** In place of the browser's own words, which no person understands. */
const unanswered = (): ApiError =>
  new ApiError(sharedTranslator('chat')('chatView.errors.briselUnavailableTitle'), { status: 0 })

/** Writes a path. Each part that is filled in stays one segment of it, whatever it holds. */
export const route = (fixed: TemplateStringsArray, ...parts: readonly string[]): string =>
  String.raw({ raw: fixed }, ...parts.map(encodeURIComponent))

/** The path of a file as a part of an address: its folders stay folders. */
export const filePath = (path: string): string => path.split('/').map(encodeURIComponent).join('/')

type QueryValue = string | number | boolean | null | undefined

/** Adds a query to a path. What has no value is left out; a list gives one entry for each. */
export function withQuery(
  path: string,
  query: Readonly<Record<string, QueryValue | readonly QueryValue[]>>,
): string {
  const entries = Object.entries(query).flatMap(([name, value]) =>
    [value]
      .flat()
      .filter((one) => one !== undefined && one !== null)
      .map((one) => `${name}=${encodeURIComponent(String(one))}`),
  )
  return entries.length > 0 ? `${path}?${entries.join('&')}` : path
}

/** A caller with a signal of its own decides by itself when to give up. */
export function timeoutSignal(
  signal: AbortSignal | null | undefined,
  timeoutMs: number | undefined,
): { readonly signal: AbortSignal | undefined; readonly cancel: () => void } {
  if (signal || timeoutMs === undefined) {
    return { signal: signal ?? undefined, cancel: () => undefined }
  }
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  return { signal: controller.signal, cancel: () => clearTimeout(timer) }
}

export interface ApiRequest extends RequestInit {
  readonly timeoutMs?: number
  /** Says what failed where the server gives no reason, as "Delete failed". */
  readonly failure?: string
}

/**
 * One JSON exchange. What comes back is what the server sent: the caller reads what it needs of it.
 * The time-out covers the answer's body too.
 */
export async function apiJson(path: string, request: ApiRequest = {}): Promise<unknown> {
  const { timeoutMs, failure, ...rest } = request
  const { signal, cancel } = timeoutSignal(rest.signal, timeoutMs)
  const headers = new Headers(rest.headers)
  const fileUpload = rest.body instanceof FormData
  // The browser names the kind of a form itself, with the mark that parts its fields.
  if (!fileUpload && !headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
  try {
    const response = await authFetch(BASE + path, { ...rest, signal, headers })
    if (!response.ok) {
      const { status } = response
      const fallback = failure ? `${failure} (${status})` : `API ${path} returned ${status}`
      throw await toApiError(response, fallback, { fileUpload })
    }
    return response.status === 204 ? { ok: true } : await response.json()
  } finally {
    cancel()
  }
}

/** The same where only an object will do. Anything else fails like a refused request. */
export async function apiRecord(path: string, request?: ApiRequest): Promise<JsonRecord> {
  const answer = await apiJson(path, request)
  if (isRecord(answer)) return answer
  throw unexpectedAnswer(path)
}

export const unexpectedAnswer = (path: string): ApiError =>
  new ApiError(`API ${path} answered in an unknown form`, {
    status: 200,
    code: 'unexpected_answer',
  })

/** The status of a refused request. 0 where there was no answer at all. */
export const refusalStatus = (error: unknown): number =>
  error instanceof ApiError ? error.status : 0

/** Whether a request was given up, by its caller or by its time-out. */
export const isAbort = (error: unknown): boolean =>
  error instanceof Error && error.name === 'AbortError'

/** Some refusals are answers too: a thing is gone already, or an older server lacks the route. */
export async function whenRefused<Result, Instead>(
  statuses: readonly number[],
  instead: Instead,
  request: Promise<Result>,
): Promise<Result | Instead> {
  try {
    return await request
  } catch (error) {
    if (statuses.includes(refusalStatus(error))) return instead
    throw error
  }
}

/** The method and body of a request that sends JSON. Fields without a value are left out. */
export const sending = (method: 'POST' | 'PUT' | 'PATCH' | 'DELETE', body: object) => ({
  method,
  body: JSON.stringify(body),
})

interface Flight {
  readonly result: Promise<unknown>
}
const inFlight = new Map<string, Flight>()

/** Callers who ask for the same thing at the same time share one request. Nothing is kept after it. */
export function dedupeRequest<Result>(
  key: string,
  start: () => Promise<Result>,
  { forceFresh = false } = {},
): Promise<Result> {
  const pending = inFlight.get(key)
  if (pending && !forceFresh) return pending.result as Promise<Result>
  const result = Promise.resolve().then(start)
  const flight: Flight = { result }
  inFlight.set(key, flight)
  const land = () => {
    // A fresh request may have taken this one's place.
    if (inFlight.get(key) === flight) inFlight.delete(key)
  }
  result.then(land, land)
  return result
}

/** For routes that the local server passes on to the hosted service. */
export async function verdileAuthHeaders(): Promise<Readonly<Record<string, string>>> {
  const token = await host.getAccessToken().catch(() => null)
  return token ? { 'X-Verdile-Authorization': `Bearer ${token}` } : {}
}

/** A request that the local server passes on in the person's name. */
export const hostedRecord = async (path: string, request: ApiRequest): Promise<JsonRecord> =>
  apiRecord(path, {
    ...request,
    headers: { ...(await verdileAuthHeaders()), 'Accept-Language': serverUiLocale() },
  })

/** @param feature begins the sentence, as "Company branding" */
export function requireOrgMode(feature: string): void {
  if (!isOrgMode()) throw new Error(`${feature} is a cloud-only feature`)
}

export interface Health extends JsonRecord {
  readonly status?: unknown
  readonly vekko_available?: unknown
}

const OFFLINE: Health = { status: 'offline', vekko_available: false }

/** Whether the local server is there. Never fails. */
export async function fetchHealth({ timeoutMs = SHORT_REQUEST_TIMEOUT_MS } = {}): Promise<Health> {
  try {
    const health = await apiRecord('/health', { timeoutMs })
    if (typeof health['aid'] === 'string') installId.set(health['aid'])
    return health
  } catch {
    return OFFLINE
  }
}
