import { createHash, randomBytes } from 'node:crypto'
import type { OAuthConnectOptions, OAuthConnectResult, Refusal } from '../../../shared/ipc-records'
import { asRecord, type JsonRecord } from '../../../shared/json'
import { isPackaged } from '../../../shell/application'
import { openExternal } from '../../../shell/os/open'
import { describeFetchError, messageOf } from '../../../node/fetch-error'
import { errorCode } from '../../../node/fs-retry'
import { isLoopbackUrl } from '../../../node/proxy'
import { fetchWithSecret, isSafeForSecrets } from '../../../node/system-fetch'
import { type Expected, listenForRedirect, type RedirectListener } from './oauth-redirect'

/**
 * Signs in somewhere with the person's own browser: it leads there, and back to an address on this
 * machine with a code that only this process can exchange. One sign-in at a time. Nothing is kept.
 */
const CALLBACK_TIMEOUT_MS = 180_000
/** What any request for tokens may take. */
export const TOKEN_EXCHANGE_TIMEOUT_MS = 30_000
/** The browser still draws the page that says it is done. */
const FAREWELL_MS = 300

interface BrowserOptions extends Omit<OAuthConnectOptions, 'tokenUrl'> {
  /** What the login server calls itself. A code that comes from another one is refused. */
  readonly issuer?: string
}

const refuse = (reason: string): Refusal => ({ ok: false, reason })
const CANCELLED = refuse('cancelled')

let active: AbortController | null = null

/** Ends the sign-in under way, if there is one. It answers "cancelled". */
export function cancelCurrentOAuth(): void {
  const attempt = active
  active = null
  attempt?.abort()
}

/** The whole way: the person's consent, and the code exchanged for tokens. */
export async function oauthConnect(
  options: OAuthConnectOptions,
  openBrowser = openExternal,
): Promise<OAuthConnectResult> {
  if (!options.authUrl || !options.tokenUrl || !options.clientId) {
    return refuse('OAuth opts missing authUrl, tokenUrl, or clientId.')
  }
  if (!isSafeForSecrets(options.tokenUrl)) return refuse('OAuth token URL must use https.')
  return attemptAt(options.authUrl, async (signal) => {
    const step = await authorize(options, signal, openBrowser)
    return step.ok ? exchangeCode(options, step, signal) : step
  })
}

/** Only the person’s consent, for a caller that exchanges the code by itself. */
export async function authorizeInBrowser(
  options: BrowserOptions,
  openBrowser = openExternal,
): Promise<BrowserStepResult> {
  if (!options.authUrl || !options.clientId) {
    return refuse('OAuth opts missing authUrl or clientId.')
  }
  return attemptAt(options.authUrl, (signal) => authorize(options, signal, openBrowser))
}

/** Ends the attempt before this one, unless this one cannot even begin. */
async function attemptAt<Result>(
  authUrl: string,
  run: (signal: AbortSignal) => Promise<Result | Refusal>,
): Promise<Result | Refusal> {
  const fault = faultOf(authUrl)
  if (fault) return refuse(fault)
  cancelCurrentOAuth()
  const attempt = new AbortController()
  active = attempt
  try {
    return await run(attempt.signal)
  } finally {
    if (active === attempt) active = null
  }
}

/** The system opens this address. A development run may have its identity server on this machine. */
function faultOf(authUrl: string): string | null {
  const isSafe =
    URL.canParse(authUrl) &&
    (new URL(authUrl).protocol === 'https:' || (!isPackaged && isLoopbackUrl(authUrl)))
  if (!isSafe) return 'OAuth authorize URL must use https.'
  return authUrl.includes('#') ? 'OAuth authorize URL must not have a fragment.' : null
}

// --- In the browser --------------------------------------------------------------------------

export interface Authorized {
  readonly ok: true
  readonly code: string
  readonly codeVerifier: string
  readonly redirectUri: string
}
export type BrowserStepResult = Authorized | Refusal

const secret = (bytes: number) => randomBytes(bytes).toString('base64url')

async function authorize(
  options: BrowserOptions,
  signal: AbortSignal,
  openBrowser: typeof openExternal,
): Promise<BrowserStepResult> {
  const codeVerifier = secret(32)
  const state = secret(16)
  const { redirectPort, issuer } = options
  const listener = await listen(redirectPort, { state, ...(issuer !== undefined && { issuer }) })
  if (signal.aborted) {
    if ('close' in listener) listener.close()
    return CANCELLED
  }
  if (!('close' in listener)) return listener
  const { redirectHost: host = '127.0.0.1', callbackTimeoutMs = CALLBACK_TIMEOUT_MS } = options
  const redirectUri = `http://${host.includes(':') ? `[${host}]` : host}:${listener.port}/callback`
  const address = authorizeUrl(options, { state, redirectUri, codeVerifier })
  try {
    const code = firstOf(listener.code, signal, callbackTimeoutMs)
    // The wait goes on: the person can take the address to a browser by hand.
    openBrowser(address).catch(() => {
      process.stdout.write(
        `No browser could be opened. To sign in, open this address:\n${address}\n`,
      )
    })
    return { ok: true, code: await code, codeVerifier, redirectUri }
  } catch (error) {
    listener.close()
    return refuse((error instanceof Error && error.message) || 'OAuth flow failed.')
  } finally {
    setTimeout(listener.close, FAREWELL_MS)
  }
}

let latest: Promise<RedirectListener | Refusal> | null = null

/** The sign-in before this one has ended, but may still hold the very port that this one needs. */
function listen(port: number | undefined, expected: Expected) {
  const before = latest
  latest = (async () => {
    const last = await before
    if (last && 'close' in last) last.close()
    return bind(port, expected)
  })()
  return latest
}

async function bind(
  port: number | undefined,
  expected: Expected,
): Promise<RedirectListener | Refusal> {
  try {
    return await listenForRedirect(port ?? 0, expected)
  } catch (error) {
    if (port !== undefined && errorCode(error) === 'EADDRINUSE') {
      return refuse(
        `Port ${port} (required for this connector's redirect URI) is already in use — close whatever's using it and try again.`,
      )
    }
    const why = messageOf(error)
    return refuse(`Could not bind a loopback port: ${why}`)
  }
}

function firstOf(code: Promise<string>, signal: AbortSignal, timeoutMs: number): Promise<string> {
  return new Promise((resolve, reject) => {
    const minutes = Math.round(timeoutMs / 60_000)
    const timer = setTimeout(() => {
      reject(new Error(`OAuth timed out — no callback received within ${minutes} minutes.`))
    }, timeoutMs)
    signal.addEventListener('abort', () => reject(new Error(CANCELLED.reason)), { once: true })
    code.then(resolve, reject).finally(() => clearTimeout(timer))
    signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
  })
}

interface Attempt {
  readonly state: string
  readonly redirectUri: string
  readonly codeVerifier: string
}

export function authorizeUrl(
  { authUrl, clientId, scopes, scopeSeparator = ' ', extraAuthParams = {} }: BrowserOptions,
  { state, redirectUri, codeVerifier }: Attempt,
): string {
  const address = new URL(authUrl)
  const parameters = {
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    ...(scopes.length > 0 ? { scope: scopes.join(scopeSeparator) } : {}),
    state,
    code_challenge: createHash('sha256').update(codeVerifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...extraAuthParams,
  }
  for (const [name, value] of Object.entries(parameters)) address.searchParams.set(name, value)
  return address.href
}

// --- The code for tokens ---------------------------------------------------------------------

async function exchangeCode(
  options: OAuthConnectOptions,
  step: Authorized,
  signal: AbortSignal,
): Promise<OAuthConnectResult> {
  try {
    const response = await fetchWithSecret(options.tokenUrl, {
      method: 'POST',
      ...exchangeRequest(options, step),
      signal: AbortSignal.any([signal, AbortSignal.timeout(TOKEN_EXCHANGE_TIMEOUT_MS)]),
    })
    if (!response.ok) {
      const text = await response.text().catch(() => '')
      if (signal.aborted) return CANCELLED
      return refuse(`Token exchange failed (${response.status}): ${text || 'no body'}`)
    }
    const answer: unknown = await response.json()
    return signal.aborted ? CANCELLED : readTokens(asRecord(answer))
  } catch (error) {
    if (signal.aborted) return CANCELLED
    const isLate = error instanceof Error && /^(Timeout|Abort)Error$/.test(error.name)
    return refuse(
      isLate
        ? 'Token exchange timed out — check your network connection and try signing in again.'
        : `Token exchange request failed: ${describeFetchError(error)}`,
    )
  }
}

function exchangeRequest(
  { clientId, clientSecret, tokenAuthStyle }: OAuthConnectOptions,
  { code, codeVerifier, redirectUri }: Authorized,
) {
  const isInHeader = tokenAuthStyle === 'basic' && Boolean(clientSecret)
  const credentials = Buffer.from(`${clientId}:${clientSecret}`).toString('base64')
  return {
    headers: {
      Accept: 'application/json',
      ...(isInHeader ? { Authorization: `Basic ${credentials}` } : {}),
    },
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code,
      redirect_uri: redirectUri,
      code_verifier: codeVerifier,
      ...(isInHeader ? {} : { client_id: clientId }),
      ...(!isInHeader && clientSecret ? { client_secret: clientSecret } : {}),
    }),
  }
}

/** An identity token is of no use here and goes no further. */
function readTokens(answer: JsonRecord): OAuthConnectResult {
  const {
    access_token,
    refresh_token,
    expires_in,
    scope,
    token_type,
    id_token: _,
    ...extra
  } = answer
  if (answer['ok'] === false) {
    const error = typeof answer['error'] === 'string' ? answer['error'] : 'unknown error'
    return refuse(`Token exchange failed: ${error}`)
  }
  if (typeof access_token !== 'string' || access_token === '') {
    return refuse('Token exchange response did not include an access token.')
  }
  return {
    ok: true,
    access_token,
    ...(typeof refresh_token === 'string' ? { refresh_token } : {}),
    ...(typeof expires_in === 'number' ? { expires_in } : {}),
    ...(typeof scope === 'string' ? { scope } : {}),
    ...(typeof token_type === 'string' ? { token_type } : {}),
    extra,
  }
}
