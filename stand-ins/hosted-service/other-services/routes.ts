/*
 * Plays the outside services that a person can connect, with the OAuth code flow under one path.
 * The consent form posts the chosen account back, which leaves a short-lived code in memory and
 * sends the browser to the app. The token route trades that code, checked against its proof key,
 * for an access and a refresh token. Access tokens live in the holders map, where the questions
 * for who somebody is look them up; the grants keep the refresh side, in the folder if there is
 * one. After a restart an app therefore has to renew before its questions are answered again.
 */
import { createHash, randomBytes } from 'node:crypto'
import { formOf } from '../../../node/http/calls'
import type { Call } from '../../../node/http/calls'
import { json, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import { consentPage, PEOPLE } from './consent-page'
import { inBrowsersLanguage } from '../../../local-server/speak'
import { openGrants } from './grants'
import { pickerRoutes } from './picker'

/** Below this path the services that a person can connect answer, all as one. */
export const OTHER_SERVICES = '/services'
const CODE_LIFETIME_MS = 60_000
const TOKEN_LIFETIME_S = 3600

/**
 * What a code stands for between consent and exchange. The redirect address and the challenge are
 * kept because the exchange must match both; expiresAt is in milliseconds since the epoch.
 */
interface Pending {
  readonly email: string
  readonly service: string
  readonly redirectUri: string
  readonly challenge: string
  readonly expiresAt: number
}

/** Sign-in by code and proof key, renewal with rotating tokens, and who somebody is. */
export function otherServiceRoutes(folder: string | null): readonly Route[] {
  const grants = openGrants(folder)
  const codes = new Map<string, Pending>()
  const holders = new Map<string, string>()

  const tokens = (email: string, refreshToken: string) => {
    const accessToken = randomBytes(24).toString('base64url')
    holders.set(accessToken, email)
    return json({
      ok: true,
      access_token: accessToken,
      refresh_token: refreshToken,
      expires_in: TOKEN_LIFETIME_S,
      token_type: 'Bearer',
      workspace_id: 'nordlicht',
      workspace_name: 'Nordlicht Bakery',
    })
  }

  const exchange = async (form: URLSearchParams) => {
    const code = form.get('code') ?? ''
    const pending = codes.get(code)
    // Deleted before the checks, so a code is good for one attempt, even one that fails.
    codes.delete(code)
    const proof = createHash('sha256').update(form.get('code_verifier') ?? '')
    // The challenge sent at the start must equal the base64url SHA-256 of the verifier sent now,
    // so whoever merely saw the code pass by cannot use it. The address must be the very string
    // given at consent.
    const isGood =
      pending !== undefined &&
      pending.expiresAt > Date.now() &&
      pending.redirectUri === form.get('redirect_uri') &&
      pending.challenge === proof.digest('base64url')
    if (!isGood) return INVALID_GRANT
    return tokens(pending.email, await grants.open(pending.email, pending.service))
  }

  // Turns a function of a person into a handler. An unknown token and a token whose email is not
  // among PEOPLE get the same 401.
  const signedIn = (answer: (person: (typeof PEOPLE)[number]) => unknown) => (call: Call) => {
    const email = holders.get((call.headers.authorization ?? '').replace(/^Bearer /, ''))
    const person = PEOPLE.find((known) => known.email === email)
    return person ? json(answer(person)) : refuse(401, 'The token is not valid.')
  }
  const ORGANIZATION = { id: 'nordlicht', slug: 'nordlicht', name: 'Nordlicht Bakery' }

  return [
    route(`GET ${OTHER_SERVICES}/authorize`, (call) => {
      const body = consentPage(call.query)
      return isLocal(call.query.get('redirect_uri'))
        ? inBrowsersLanguage(call, { kind: 'bytes', body, type: 'text/html; charset=utf-8' })
        : refuse(400, 'The way back must lead to this machine.')
    }),
    route(`POST ${OTHER_SERVICES}/authorize`, async (call) => {
      const form = await formOf(call)
      const redirectUri = form.get('redirect_uri') ?? ''
      // Checked again although the page was only shown for a local address: the form's fields come
      // from the browser and need not be those that were sent to it.
      if (!isLocal(redirectUri)) return refuse(400, 'The way back must lead to this machine.')
      const state = form.get('state') ?? ''
      // A refusal is an answer to the app as well, so it goes back by the same redirect, with the
      // state by which the app knows its request.
      if (form.has('refuse')) return redirect(redirectUri, { error: 'access_denied', state })
      const code = randomBytes(24).toString('base64url')
      codes.set(code, {
        email: form.get('email') ?? '',
        service: form.get('service') ?? '',
        redirectUri,
        challenge: form.get('code_challenge') ?? '',
        expiresAt: Date.now() + CODE_LIFETIME_MS,
      })
      return redirect(redirectUri, { code, state })
    }),
    route(`POST ${OTHER_SERVICES}/token`, async (call) => {
      const form = await formOf(call)
      // Whatever other grant type is named is treated as a renewal. Renewing spends the token it
      // was given, so the app must keep the new one from the reply.
      if (form.get('grant_type') === 'authorization_code') return exchange(form)
      const renewed = await grants.renew(form.get('refresh_token') ?? '')
      return renewed ? tokens(renewed.email, renewed.next) : INVALID_GRANT
    }),
    route(`POST ${OTHER_SERVICES}/revoke`, async (call) => {
      await grants.end((await formOf(call)).get('token') ?? '')
      return json({})
    }),
    // Each service has its own question for who somebody is.
    route(
      `GET ${OTHER_SERVICES}/oauth2/v1/userinfo`,
      signedIn(({ email }) => ({ email })),
    ),
    route(
      `GET ${OTHER_SERVICES}/user`,
      signedIn(({ email }) => ({ email, login: email })),
    ),
    route(
      `GET ${OTHER_SERVICES}/api/users/@me`,
      signedIn(({ email, name }) => ({ email, first_name: name })),
    ),
    route(
      `GET ${OTHER_SERVICES}/api/organizations`,
      signedIn(() => [ORGANIZATION]),
    ),
    route(
      `GET ${OTHER_SERVICES}/v1/organizations`,
      signedIn(() => [ORGANIZATION]),
    ),
    route(
      `POST ${OTHER_SERVICES}/graphql`,
      signedIn((viewer) => ({ data: { viewer, organization: ORGANIZATION } })),
    ),
    route(
      `GET ${OTHER_SERVICES}/api/auth.test`,
      signedIn(({ name }) => ({ ok: true, user_id: name, team_id: 'T1', team: 'Nordlicht' })),
    ),
    route(
      `GET ${OTHER_SERVICES}/api/users.info`,
      signedIn(({ email }) => ({ ok: true, user: { profile: { email } } })),
    ),
    route(
      `GET ${OTHER_SERVICES}/drive/v3/files/{id}`,
      signedIn(() => ({})),
    ),
    ...pickerRoutes(OTHER_SERVICES),
  ]
}

const INVALID_GRANT = json({ error: 'invalid_grant' }, 400)

const isLocal = (address: string | null): boolean =>
  /^(?:127\.0\.0\.1|[\w.-]+\.localhost)$/.test(URL.parse(address ?? '')?.hostname ?? '')

function redirect(target: string, values: Readonly<Record<string, string>>): Reply {
  const url = new URL(target)
  // Keeps what the address already has in its query: /back?x=1 becomes /back?x=1&code=…&state=…. A
  // value of the same name is replaced.
  for (const [name, value] of Object.entries(values)) url.searchParams.set(name, value)
  return { kind: 'json', status: 302, body: {}, headers: { Location: url.href } }
}
