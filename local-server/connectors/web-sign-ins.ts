/**
 * Sign-ins to services from a page in somebody's browser. The server takes the way back by itself. It
 * carries no key of the server's: only who began a sign-in knows its state, which is good once.
 */
import { systemFetch } from '../../node/system-fetch'
import { createHash, randomBytes } from 'node:crypto'
import { asText, isRecord, type JsonRecord } from '../../shared/json'

const LASTS_MS = 10 * 60_000
const ANSWERS_WITHIN_MS = 30_000
const REVOKED_WITHIN_MS = 5000

export interface ServiceLogin {
  readonly authUrl: string
  readonly tokenUrl: string
  readonly scopes: readonly string[]
  readonly clientId: string
  readonly clientSecret: string
}

interface Begun extends ServiceLogin {
  /** Where the service sends the browser back to. */
  readonly back: string
  /** Saves what the service gave, and tells what it is called. */
  readonly keep: (tokens: JsonRecord) => Promise<string>
}

type Outcome =
  | { readonly status: 'pending' }
  | { readonly status: 'success'; readonly label: string }
  | { readonly status: 'error' }

interface SignIn {
  readonly outcome: Outcome
  /** None once the browser has come back. */
  readonly waits: (Begun & { readonly verifier: string }) | null
}

/** The servers of a deployment share one way back. */
const signIns = new Map<string, SignIn>()

const secret = () => randomBytes(32).toString('base64url')

/** @returns where the person agrees, and the state by which the outcome is asked for */
export function beginSignIn(begun: Begun) {
  const [state, verifier] = [secret(), secret()]
  signIns.set(state, { outcome: { status: 'pending' }, waits: { ...begun, verifier } })
  setTimeout(() => signIns.delete(state), LASTS_MS).unref()
  const address = new URL(begun.authUrl)
  const asked = {
    client_id: begun.clientId,
    redirect_uri: begun.back,
    response_type: 'code',
    scope: begun.scopes.join(' '),
    state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
  }
  for (const [name, value] of Object.entries(asked)) address.searchParams.set(name, value)
  return { authUrl: address.href, state }
}

export const outcomeOf = (state: string): Outcome | { readonly status: 'expired' } =>
  signIns.get(state)?.outcome ?? { status: 'expired' }

/** Null for a way back that nobody waits for. */
export async function endSignIn(query: URLSearchParams): Promise<Outcome | null> {
  const state = query.get('state') ?? ''
  const waits = signIns.get(state)?.waits
  if (!waits) return null
  signIns.set(state, { outcome: { status: 'pending' }, waits: null })
  const outcome = await redeem(waits, query.get('code')).catch((): Outcome => {
    console.warn('A sign-in to a service could not be saved')
    return { status: 'error' }
  })
  signIns.set(state, { outcome, waits: null })
  return outcome
}

async function redeem(
  { verifier, back, keep, ...login }: NonNullable<SignIn['waits']>,
  code: string | null,
): Promise<Outcome> {
  const proof = { code: code ?? '', redirect_uri: back, code_verifier: verifier }
  const tokens = code && (await askForTokens(login, { grant_type: 'authorization_code', ...proof }))
  return tokens ? { status: 'success', label: await keep(tokens) } : { status: 'error' }
}

/** A service that can't be reached keeps a login that nobody has any more. */
export const endLogin = (address: string, token: string): Promise<unknown> =>
  systemFetch(address, {
    method: 'POST',
    body: new URLSearchParams({ token }),
    redirect: 'error',
    signal: AbortSignal.timeout(REVOKED_WITHIN_MS),
  }).catch(() => console.warn('A service could not be told that a login has ended'))

export async function askForTokens(
  { tokenUrl, clientId, clientSecret }: Omit<ServiceLogin, 'authUrl' | 'scopes'>,
  grant: Readonly<Record<string, string>>,
): Promise<JsonRecord | null> {
  const client = { client_id: clientId, ...(clientSecret && { client_secret: clientSecret }) }
  const answer = await systemFetch(tokenUrl, {
    method: 'POST',
    body: new URLSearchParams({ ...grant, ...client }),
    redirect: 'error',
    signal: AbortSignal.timeout(ANSWERS_WITHIN_MS),
  }).catch(() => null)
  const tokens: unknown = answer?.ok ? await answer.json().catch(() => null) : null
  return isRecord(tokens) && asText(tokens.access_token) ? tokens : null
}
