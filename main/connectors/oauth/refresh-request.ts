import { isText, parseRecord, textOrNull } from '../../../shared/json'
import { diagnostic } from '../../../shared/diagnostics'
import { fetchWithSecret } from '../../../node/system-fetch'
import type { ConnectorClientValues } from './connector-spec'
import { TOKEN_EXCHANGE_TIMEOUT_MS } from './oauth-service'

export type SendSecret = typeof fetchWithSecret

/** What some services say with status 200 when a grant is gone. */
const PERMANENT_REFRESH_ERRORS: readonly unknown[] = [
  'invalid_refresh_token',
  'invalid_grant',
  'token_revoked',
]
/** For a service that doesn't say. */
const DEFAULT_LIFETIME_S = 3600

export interface Renewal {
  readonly tokenUrl: string
  readonly tokenAuthStyle?: string
  readonly refreshToken: string
  readonly client: Pick<ConnectorClientValues, 'clientId' | 'clientSecret'>
}

export type Renewed =
  | { readonly kind: 'refused' }
  | {
      readonly kind: 'tokens'
      readonly accessToken: string
      readonly expiresAt: number
      /** Where the service gives a new one with each renewal. */
      readonly refreshToken: string | null
    }

/** Redeems a refresh token. Rejects on everything that may be better the next time. */
export async function renewTokens(
  renewal: Renewal,
  send: SendSecret = fetchWithSecret,
): Promise<Renewed> {
  const request = async () => {
    const response = await send(renewal.tokenUrl, {
      method: 'POST',
      ...refreshRequest(renewal),
      signal: AbortSignal.timeout(TOKEN_EXCHANGE_TIMEOUT_MS),
    })
    return { status: response.status, body: await response.text() }
  }
  // A spent token is only taken again at once. Later it would cost the whole grant.
  const { status, body } = await request().catch((error: unknown) => {
    const event = 'token_refresh_refresh_request_failed_retrying_once'
    diagnostic('main.token-refresh', 'WARNING', event, error)
    return request()
  })
  return judge(status, body)
}

export function refreshRequest({ tokenAuthStyle, refreshToken, client }: Renewal) {
  const { clientId, clientSecret } = client
  const isInHeader = tokenAuthStyle === 'basic'
  const credentials = Buffer.from(`${clientId}:${clientSecret}`).toString('base64')
  return {
    headers: {
      Accept: 'application/json',
      ...(isInHeader && { Authorization: `Basic ${credentials}` }),
    },
    body: new URLSearchParams({
      grant_type: 'refresh_token',
      refresh_token: refreshToken,
      ...(!isInHeader && { client_id: clientId }),
      ...(!isInHeader && clientSecret && { client_secret: clientSecret }),
    }),
  }
}

function judge(status: number, body: string): Renewed {
  const answer = parseRecord(body) ?? {}
  const { error, access_token: accessToken, refresh_token: refreshToken } = answer
  if (status === 401 || (status === 400 && error === 'invalid_grant')) return { kind: 'refused' }
  if (status < 200 || status > 299) throw Object.assign(new Error('Renewal refused'), { status })
  if (answer['ok'] === false) {
    if (PERMANENT_REFRESH_ERRORS.includes(error)) return { kind: 'refused' }
    throw new Error('Renewal refused')
  }
  if (!isText(accessToken)) throw new Error('The renewal brought no access token')
  return {
    kind: 'tokens',
    accessToken,
    expiresAt: Date.now() + lifetimeOf(answer['expires_in']) * 1000,
    refreshToken: textOrNull(refreshToken),
  }
}

/** In seconds, as a token answer says it. */
export function lifetimeOf(expiresIn: unknown): number {
  const seconds = Number(expiresIn)
  return Number.isFinite(seconds) && seconds > 0 ? seconds : DEFAULT_LIFETIME_S
}
