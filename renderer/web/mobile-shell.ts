import type Keycloak from 'keycloak-js'
import type { KeycloakAdapter, KeycloakLoginOptions } from 'keycloak-js'
import { asRecord, isRecord, isText, parseJson } from '../../shared/json'
import { oneAtATime } from '../../shared/queues'
import type { VerdileAuthPlugin } from '../platform/host'
import { inTime } from '../lib/in-time'

/**
 * Signing in inside the phone app: the shell opens the system's browser and gives back the address
 * at which that came out, and it keeps the session from one start to the next.
 */
const CALLBACK_PARAMS = [
  'code',
  'state',
  'session_state',
  'iss',
  'kc_action_status',
  'kc_action',
  'error',
  'error_description',
  'error_uri',
] as const

const RESTORE_TIMEOUT_MS = 10_000
const SIGN_OUT_TIMEOUT_MS = 5000
const STEP_TIMEOUT_MS = 3000

/** What a sign-in came to, from the address that it ended at. Null when that tells nothing. */
export function parseCallbackUrl(address: string): URLSearchParams | null {
  if (!URL.canParse(address)) return null
  const { search, hash } = new URL(address)
  const given = new Map([...new URLSearchParams(search), ...new URLSearchParams(hash.slice(1))])
  const kept = CALLBACK_PARAMS.flatMap((name) => {
    const value = given.get(name)
    return value === undefined ? [] : [[name, value]]
  })
  const found = new URLSearchParams(kept)
  return found.has('state') && (found.has('code') || found.has('error')) ? found : null
}

const postForm = (url: string, form: Record<string, string>, timeoutMs: number) =>
  fetch(url, {
    method: 'POST',
    body: new URLSearchParams(form),
    signal: AbortSignal.timeout(timeoutMs),
  })

// --- The session that outlives the app --------------------------------------------------------

export interface MobileSessionRecord {
  readonly token: string
  readonly refreshToken: string
  readonly idToken?: string
}

type Restored =
  /** Nobody is signed in. */
  | { readonly kind: 'none' }
  /** The identity server could not tell: what is stored stays. */
  | { readonly kind: 'unavailable' }
  | { readonly kind: 'restored'; readonly session: MobileSessionRecord }

function readSession(text: string): MobileSessionRecord | null {
  const value = parseJson(text)
  if (!isRecord(value)) return null
  const { token, refreshToken, idToken } = value
  if (!isText(token) || !isText(refreshToken)) return null
  return { token, refreshToken, ...(isText(idToken) && { idToken }) }
}

/** One call after another, so that a save cannot bring back what a sign-out has cleared. */
function serializedSessionStore(plugin: VerdileAuthPlugin) {
  const inTurn = oneAtATime()
  let isSignedOut = false
  const clear = () => inTurn(() => plugin.clearSession())
  return {
    load: () => inTurn(async () => (await plugin.loadSession()).session),
    save: (session: string) =>
      inTurn(async () => {
        if (!isSignedOut) await plugin.saveSession({ session })
      }),
    clear,
    signOut: () => {
      isSignedOut = true
      return clear()
    },
  }
}

export function createMobileSession(
  plugin: VerdileAuthPlugin | undefined,
  tokenUrl: string,
  clientId: string,
) {
  const store = plugin && serializedSessionStore(plugin)

  async function save(session: MobileSessionRecord): Promise<void> {
    if (readSession(JSON.stringify(session))) {
      await store?.save(JSON.stringify(session)).catch(() => undefined)
    }
  }

  async function restore(): Promise<Restored> {
    const text = await store?.load().catch(() => '')
    const stored = text ? readSession(text) : null
    if (!stored) return { kind: 'none' }
    const form = {
      grant_type: 'refresh_token',
      client_id: clientId,
      refresh_token: stored.refreshToken,
    }
    const response = await postForm(tokenUrl, form, RESTORE_TIMEOUT_MS).catch(() => null)
    if (response?.status === 400 || response?.status === 401) {
      await store?.clear().catch(() => undefined)
      return { kind: 'none' }
    }
    const answer: unknown = response?.ok ? await response.json().catch(() => null) : null
    const tokens = asRecord(answer)
    const renewed = readSession(
      JSON.stringify({
        token: tokens['access_token'],
        refreshToken: tokens['refresh_token'],
        idToken: tokens['id_token'] ?? stored.idToken,
      }),
    )
    if (!renewed) return { kind: 'unavailable' }
    await save(renewed)
    return { kind: 'restored', session: renewed }
  }

  return {
    restore,
    save,
    async forget() {
      await store?.clear().catch(() => undefined)
    },
    async signOut() {
      await store?.signOut()
    },
  }
}

// --- The adapter ------------------------------------------------------------------------------

interface MobileShell {
  readonly plugin: VerdileAuthPlugin | undefined
  /** A reverse-domain scheme that the system hands to this app. */
  readonly callbackScheme: string
  readonly session: ReturnType<typeof createMobileSession>
  readonly logoutUrl: string
  /** Ends what the phone still gets for this person, such as notifications. */
  readonly beforeLogout: () => Promise<unknown>
}

/** Puts the outcome of a sign-in where the client looks for it when the page loads. */
function replay(outcome: URLSearchParams, isInQuery: boolean): void {
  const address = new URL(window.location.href)
  address.hash = isInQuery ? '' : outcome.toString()
  if (isInQuery) for (const [name, value] of outcome) address.searchParams.set(name, value)
  window.history.replaceState(window.history.state, '', address)
  window.location.reload()
}

/** Stands in for the redirects of an ordinary page. */
export function createMobileShellAdapter(client: Keycloak, shell: MobileShell): KeycloakAdapter {
  const callback = `${shell.callbackScheme}://auth/callback`

  async function authenticate(addressOf: () => Promise<string>): Promise<void> {
    if (!shell.plugin) throw new Error('Sign-in is not available in this version of the app.')
    let ended: string
    try {
      const request = { url: await addressOf(), callbackScheme: shell.callbackScheme }
      ended = (await shell.plugin.authenticate(request)).url
    } catch (error) {
      if (isRecord(error) && error['code'] === 'CANCELLED') return
      throw error
    }
    const outcome = parseCallbackUrl(ended)
    if (!outcome) throw new Error('Sign-in did not finish. Please try again.')
    replay(outcome, client.responseMode === 'query')
  }

  const toCallback = (options?: KeycloakLoginOptions) => ({ ...options, redirectUri: callback })
  return {
    login: (options) => authenticate(() => client.createLoginUrl(toCallback(options))),
    register: (options) => authenticate(() => client.createRegisterUrl(toCallback(options))),
    async logout(options) {
      await inTime(shell.beforeLogout(), STEP_TIMEOUT_MS, '').catch(() => undefined)
      const { clientId, refreshToken } = client
      if (clientId && refreshToken) {
        const form = { client_id: clientId, refresh_token: refreshToken }
        await postForm(shell.logoutUrl, form, SIGN_OUT_TIMEOUT_MS).catch(() => undefined)
      }
      // A session that is still stored would sign in again at the next start: then this one stays.
      await inTime(shell.session.signOut(), STEP_TIMEOUT_MS, 'Session storage timed out')
      await client.clearToken()
      window.location.assign(options?.redirectUri ?? `${window.location.origin}/`)
    },
    accountManagement: () =>
      Promise.reject(new Error('Account management is not available in the app.')),
    redirectUri: (options) => options?.redirectUri ?? callback,
  }
}
