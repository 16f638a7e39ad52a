/*
 * Signs people in by a code and a proof key, then renews and ends their sessions and tells them
 * their organisations. A request to sign in is checked, an account is chosen or recognised, and
 * the browser is sent back with a code, which the client then trades for tokens. The request waits
 * in memory between these two steps, so a restart makes open codes worthless. For a page, a cookie
 * ties its sessions to the browser, which lets another tab in without asking and lets one sign-out
 * end them all.
 */
import { createHash, randomBytes } from 'node:crypto'
import { asText } from '../../shared/json'
import { formOf } from '../../node/http/calls'
import type { Call } from '../../node/http/calls'
import { empty, json, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Account, Accounts } from './accounts'
import { openBrowsers } from './browsers'
import { iconAddress } from './organization-icons/icons'
import { signInPage } from './sign-in-page'
import { inBrowsersLanguage } from '../../local-server/speak'
import { forSignedIn } from './signed-in'
import type { Tokens } from './tokens'
import type { Trial } from './trial'

const REALM = '/auth/realms/tasmery'
const CONNECT = `${REALM}/protocol/openid-connect` as const
/**
 * Time enough for a client to trade its code, as it does so right after the redirect. A later try
 * is refused.
 */
const CODE_LIFETIME_MS = 60_000
/** Public clients prove themselves by the verifier and by an address on this machine. */
const PAGE = 'public-client'
const CLIENTS: readonly string[] = ['vekko-desktop', PAGE]

/**
 * What must be remembered of a request until its code is traded. The client, the address and the
 * challenge are compared again then, and the nonce goes into the identity token.
 */
interface Grant {
  readonly client: string
  readonly account: string
  /** Only of a page, which shares its session with the other tabs of its browser. */
  readonly browser?: string
  readonly nonce: string
  readonly redirectUri: string
  readonly challenge: string
  readonly expiresAt: number
}

/** Sign-in by code and proof key, renewal, sign-out, and the organisations of an account. */
export function identityRoutes(accounts: Accounts, tokens: Tokens, trial: Trial) {
  const grants = new Map<string, Grant>()
  const browsers = openBrowsers()

  const tokenAnswer = (account: Account, refreshToken: string, nonce = '') => {
    const organizations = accounts.organizationsOf(account)
    // Undefined when the active organisation is not among those of the account. The token is then
    // issued without one.
    const active = organizations.find(({ id }) => id === account.activeOrganization)
    // Read for each answer, so a changed wish holds from the next token on. The token and
    // expires_in get the same number.
    const lifetime = trial.wishes().tokenLifetimeS
    return json({
      access_token: tokens.issue(account, active, lifetime),
      refresh_token: refreshToken,
      id_token: tokens.identify(account, nonce),
      expires_in: lifetime,
      token_type: 'Bearer',
      scope: 'openid profile email organization offline_access',
    })
  }

  /** Sends the person back to where they came from, with a code. */
  const grant = (request: URLSearchParams, account: string, browser?: string, cookie?: string) => {
    // 24 bytes make 32 characters of base64url, which need no escaping in an address.
    const code = randomBytes(24).toString('base64url')
    const redirectUri = request.get('redirect_uri') ?? ''
    grants.set(code, {
      client: request.get('client_id') ?? '',
      account,
      browser,
      nonce: request.get('nonce') ?? '',
      redirectUri,
      challenge: request.get('code_challenge') ?? '',
      expiresAt: Date.now() + CODE_LIFETIME_MS,
    })
    // Throws on an address that cannot be parsed, so faultOf must have passed the request first.
    // Both callers see to that.
    const target = new URL(redirectUri)
    const outcome = new URLSearchParams({ code, state: request.get('state') ?? '' })
    // The fragment replaces whatever stood there. In the query, other parameters of the address
    // are kept and only code and state are set.
    if (request.get('response_mode') === 'fragment') target.hash = outcome.toString()
    else for (const [name, value] of outcome) target.searchParams.set(name, value)
    return redirect(target.href, cookie)
  }

  const page = (registering: boolean) => (call: Call) => {
    const fault = faultOf(call.query)
    if (fault) return refuse(400, fault)
    // Only a page is recognised by its cookie. The desktop client is shown the choice of accounts
    // each time.
    const known = call.query.get('client_id') === PAGE ? browsers.find(call.headers.cookie) : null
    // Who asks to register gets the form even if the browser is known, since they want another
    // account.
    return known && !registering
      ? grant(call.query, known.account, known.browser)
      : inBrowsersLanguage(call, html(signInPage(call.query, accounts.list(), registering)))
  }
  const submit = (registering: boolean) => async (call: Call) => {
    const form = await formOf(call)
    // The form brings the request back by way of the browser, where it may have changed, so it is
    // checked again before its address is used.
    const fault = faultOf(form)
    if (fault) return refuse(400, fault)
    const name = form.get('name')?.trim()
    const email = form.get('email')?.trim()
    // A name or address of nothing but blanks is empty after trimming and stops the chain before
    // anything is registered. It ends up refused below, like an unknown account.
    const account = registering
      ? name && email && (await accounts.register(name, email))
      : accounts.get(form.get('account') ?? '')
    if (!account) return refuse(400, 'Nobody was chosen.')
    if (form.get('client_id') !== PAGE) return grant(form, account.id)
    // Remembered before the code is granted, because the code must carry the browser and the
    // redirect must set its cookie.
    const { browser, cookie } = browsers.remember(account.id)
    return grant(form, account.id, browser, cookie)
  }

  const exchange = async (form: URLSearchParams) => {
    const code = form.get('code') ?? ''
    const given = grants.get(code)
    // A code is good for one try, whether or not the try succeeds.
    grants.delete(code)
    // With S256 the challenge is the SHA-256 of the verifier in base64url. The client sent the
    // challenge at the start and shows the verifier only now, so a code alone is of no use.
    const proof = createHash('sha256').update(form.get('code_verifier') ?? '')
    // All must hold, and an unknown code already stops at the first. The client and the address
    // must be those that the code was granted for.
    const fits =
      given !== undefined &&
      given.expiresAt > Date.now() &&
      given.client === form.get('client_id') &&
      given.redirectUri === form.get('redirect_uri') &&
      given.challenge === proof.digest('base64url')
    const account = fits ? accounts.get(given.account) : undefined
    // One answer for each of these failures, so the client does not learn which part was wrong.
    if (!account) return oauthError('invalid_grant', 'Code not valid')
    // The browser goes into the session, so that closeBrowser can find it at sign-out. It is
    // undefined for the desktop client.
    const refreshToken = await accounts.openSession(account.id, given?.browser)
    return tokenAnswer(account, refreshToken, given?.nonce)
  }
  const renew = async (form: URLSearchParams) => {
    const session = await accounts.renewSession(form.get('refresh_token') ?? '')
    // The answer carries the refresh token that the renewal returned, and the client must use that
    // one next time. There is no nonce here, as no sign-in request stands behind a renewal.
    return session
      ? tokenAnswer(session.account, session.refreshToken)
      : oauthError('invalid_grant', 'Session not active')
  }

  const signedIn = forSignedIn(accounts, tokens)
  const organizationsOf = (account: Account, call: Call) =>
    accounts.organizationsOf(account).map((organization) => {
      const icon = iconAddress(call, organization)
      // Attributes hold lists of values, so even a single icon address is wrapped in one. Without
      // an icon the object is empty.
      return { ...organization, attributes: icon ? { brand_icon_url: [icon] } : {} }
    })

  return [
    route(`GET ${CONNECT}/auth`, page(false)),
    route(`POST ${CONNECT}/auth`, submit(false)),
    route(`GET ${CONNECT}/registrations`, page(true)),
    route(`POST ${CONNECT}/registrations`, submit(true)),
    route(`POST ${CONNECT}/token`, async (call) => {
      const form = await formOf(call)
      // Checked before the kind of grant, so an unknown client gets 'invalid_client' whatever it
      // asks for.
      if (!CLIENTS.includes(form.get('client_id') ?? ''))
        return oauthError('invalid_client', 'No such client')
      if (form.get('grant_type') === 'authorization_code') return exchange(form)
      if (form.get('grant_type') === 'refresh_token') return renew(form)
      return oauthError('unsupported_grant_type', 'This grant is not offered')
    }),
    /** A page signs out by coming here, and all tabs of its browser with it. */
    route(`GET ${CONNECT}/logout`, async (call) => {
      const known = browsers.find(call.headers.cookie)
      if (known) {
        // Both steps are needed: forgetting the browser stops new tabs from being let in by the
        // cookie, and closing it ends the sessions that are open.
        browsers.forget(known.browser)
        await accounts.closeBrowser(known.browser)
      }
      const back = call.query.get('post_logout_redirect_uri') ?? ''
      // The sign-out is done by now, so it holds even when the way back is refused. A missing
      // address counts as refused.
      return isLocal(back) ? redirect(back) : refuse(400, AWAY)
    }),
    route(`POST ${CONNECT}/logout`, async (call) => {
      // For clients that hold their refresh token themselves. This ends that one session and
      // leaves the browser's record alone.
      await accounts.closeSession((await formOf(call)).get('refresh_token') ?? '')
      return empty
    }),
    route(
      `GET ${REALM}/users/active-organization`,
      signedIn((account, call) => {
        const organizations = organizationsOf(account, call)
        // Looked for among the account's own organisations, so one that the account is not in
        // counts as not active.
        const active = organizations.find(({ id }) => id === account.activeOrganization)
        return active ? json(active) : refuse(404, 'There is no active organization.')
      }),
    ),
    route(
      `PUT ${REALM}/users/switch-organization`,
      signedIn(async (account, call) =>
        (await accounts.switchTo(account, asText((await call.json()).id)))
          ? empty
          : refuse(403, 'You are no member of that organization.'),
      ),
    ),
    route(
      `GET ${REALM}/users/{id}/orgs`,
      signedIn((account, call) =>
        call.params.id === account.id
          ? json(organizationsOf(account, call))
          : refuse(403, 'These are not your organizations.'),
      ),
    ),
  ]
}

/** What is wrong with a request to sign in. Nothing may be sent to a stranger's address. */
function faultOf(request: URLSearchParams): string | null {
  if (!CLIENTS.includes(request.get('client_id') ?? '')) return 'This client is not known.'
  if (request.get('response_type') !== 'code') return 'Only the code flow is offered.'
  // The method is required by name: a request that leaves it out is refused even if it brings a
  // challenge.
  if (request.get('code_challenge_method') !== 'S256' || !request.get('code_challenge')) {
    return 'A proof key is required.'
  }
  return isLocal(request.get('redirect_uri') ?? '') ? null : AWAY
}

const AWAY = 'The way back must lead to this machine.'

function isLocal(address: string): boolean {
  // An address that cannot be parsed gives null, and the empty object then leaves both parts
  // undefined, so the result is false.
  const { protocol, hostname } = URL.parse(address) ?? {}
  const isHere = ['127.0.0.1', '[::1]'].includes(hostname ?? '') || hostname?.endsWith('.localhost')
  return protocol === 'http:' && isHere === true
}

/**
 * OAuth clients read the reason from the 'error' field. An unknown client gets 401, the rest 400.
 */
const oauthError = (error: string, description: string) =>
  json({ error, error_description: description }, error === 'invalid_client' ? 401 : 400)

const html = (body: string): Reply => ({ kind: 'bytes', body, type: 'text/html; charset=utf-8' })

/**
 * The browser follows the Location header, and the empty body is there only because this kind of
 * reply has one. After a posted form, browsers follow a 302 with a GET.
 */
const redirect = (location: string, cookie?: string): Reply => ({
  kind: 'json',
  status: 302,
  body: {},
  headers: { Location: location, ...(cookie && { 'Set-Cookie': cookie }) },
})
