import { asRecord, asText, parseJson } from '../../../shared/json'
import { QUORL_KEYCLOAK_BASE } from '../../home/quorl-urls'
import { systemFetch } from '../../../node/system-fetch'

/** The identity server's addresses, and the one way to ask it and the services behind it. */
export const REALM_URL = `${QUORL_KEYCLOAK_BASE}/realms/tasmery`
const CONNECT_URL = `${REALM_URL}/protocol/openid-connect`

export const KEYCLOAK_AUTH_URL = `${CONNECT_URL}/auth`
export const KEYCLOAK_TOKEN_URL = `${CONNECT_URL}/token`
/** The same road, beginning with the form for a new account. */
export const KEYCLOAK_REGISTRATION_URL = `${CONNECT_URL}/registrations`
const KEYCLOAK_LOGOUT_URL = `${CONNECT_URL}/logout`

/** The realm's one client that may be answered on this machine. It has no secret. */
export const CLIENT_ID = 'vekko-desktop'

const REQUEST_TIMEOUT_MS = 30_000
export const DEFAULT_TOKEN_LIFETIME_S = 3600

export const timedFetch = (url: string, request: RequestInit = {}): Promise<Response> =>
  systemFetch(url, { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS), ...request })

export const bearer = (accessToken: string) => ({ Authorization: `Bearer ${accessToken}` })

/** The answer's value; undefined for one that is no JSON. */
export const readJson = async (response: Response): Promise<unknown> =>
  parseJson(await response.text())

const post = (url: string, form: Readonly<Record<string, string>>, signal?: AbortSignal) =>
  timedFetch(url, {
    method: 'POST',
    body: new URLSearchParams({ client_id: CLIENT_ID, ...form }),
    ...(signal ? { signal } : {}),
  })

export interface Tokens {
  readonly accessToken: string
  readonly lifetimeS: number
  /** Empty where the server keeps the old one in force. */
  readonly refreshToken: string
}

export type RefreshAnswer =
  | { readonly kind: 'tokens'; readonly tokens: Tokens }
  /** The session has ended, and the server says so. Nothing else means that. */
  | { readonly kind: 'ended' }
  | { readonly kind: 'refused'; readonly status: number }
  | { readonly kind: 'no-token' }
  | { readonly kind: 'unreachable'; readonly error: unknown }

export async function exchangeRefreshToken(refreshToken: string): Promise<RefreshAnswer> {
  try {
    const form = { grant_type: 'refresh_token', refresh_token: refreshToken }
    const response = await post(KEYCLOAK_TOKEN_URL, form)
    const body = await readJson(response)
    const answer = asRecord(body)
    if (!response.ok) {
      const isDefinite = response.status === 400 || response.status === 401
      return isDefinite && answer['error'] === 'invalid_grant'
        ? { kind: 'ended' }
        : { kind: 'refused', status: response.status }
    }
    const { access_token: accessToken, expires_in: lifetime, refresh_token: rotated } = answer
    if (typeof accessToken !== 'string' || accessToken === '') return { kind: 'no-token' }
    const tokens = {
      accessToken,
      lifetimeS: typeof lifetime === 'number' ? lifetime : DEFAULT_TOKEN_LIFETIME_S,
      refreshToken: asText(rotated),
    }
    return { kind: 'tokens', tokens }
  } catch (error) {
    return { kind: 'unreachable', error }
  }
}

/** Ends the server's own session, or the next sign-in would silently take the same account. */
export const endSession = (refreshToken: string, signal: AbortSignal): Promise<Response> =>
  post(KEYCLOAK_LOGOUT_URL, { refresh_token: refreshToken }, signal)
