import { asList, asRecord, asText, type JsonRecord, recordsOf } from '../../shared/json'
import { roomPage } from '../../shared/web-page/room-page'
import { openQueues } from '../../shared/queues'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse, type Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Connector } from '../connectors/catalogue'
import { accountOf, clientOf, type Environment } from '../connectors/clients'
import type { Connection, Connections } from '../connectors/connections'
import {
  askForTokens,
  beginSignIn,
  endSignIn,
  outcomeOf,
  type ServiceLogin,
} from '../connectors/web-sign-ins'
import { inBrowsersLanguage } from '../speak'

const WAY_BACK = '/connectors/oauth/callback'
/** A token must last for what it is asked for. */
const RENEWED_BEFORE_MS = 60_000

interface Services {
  readonly ready: readonly Connector[]
  readonly connections: Connections
  /** Where all services of a trial answer. Empty: nowhere. */
  readonly origin: string
  readonly env: Environment
}

/** Signing in to services from a page in a browser, where no app holds what they give. */
export function connectorSignInRoutes({ ready, connections, origin, env }: Services) {
  const turns = openQueues()

  /** How a service is signed in to: with its own client, or with one that the person registered. */
  function loginOf(engine: string, method: string, own: JsonRecord): ServiceLogin | null {
    const methods = recordsOf(ready.find(({ id }) => id === engine)?.form.methods)
    const way = methods.find(({ id }) => id === method) ?? methods[0]
    const { auth_url: authUrl, token_url: tokenUrl, scopes } = asRecord(way?.oauth)
    const client = asText(own.client_id) ? own : clientOf(engine, origin, env)
    if (!asText(authUrl) || !asText(tokenUrl) || !client) return null
    return {
      authUrl: asText(authUrl),
      tokenUrl: asText(tokenUrl),
      scopes: asList(scopes).map(asText),
      clientId: asText(client.client_id),
      clientSecret: asText(client.client_secret),
    }
  }

  /** Renewals wait for each other: a token that comes twice ends the grant. */
  const freshToken = (connection: Connection): Promise<string | null> =>
    turns.take(connection.id, async () => {
      const { engine, name, method } = connection
      const known = connections.find(engine, name) ?? connection
      const { access_token: token, refresh_token: renewal, expires_at: end } = known.fields
      if (Date.parse(asText(end)) > Date.now() + RENEWED_BEFORE_MS) return asText(token)
      const login = loginOf(engine, method, known.fields)
      const grant = { grant_type: 'refresh_token', refresh_token: asText(renewal) }
      const tokens = login && (await askForTokens(login, grant))
      if (!tokens) return null
      await connections.change(known, heldTokens(tokens))
      return asText(tokens.access_token)
    })

  return [
    route('POST /connectors/oauth/{engine}/start', async (call) => {
      const { engine = '' } = call.params
      const { method, name, client_id, client_secret, extra_fields: extra } = await call.json()
      const own = asText(client_id) ? { client_id, client_secret } : {}
      const login = loginOf(engine, asText(method), own)
      if (!login) return refuse(422, `This build has no client for ${engine}.`, 'not_configured')
      const keep = async (tokens: JsonRecord) => {
        const email = (await accountOf(origin, tokens.access_token)) ?? ''
        const values = { ...asRecord(extra), ...own, ...heldTokens(tokens), account_email: email }
        const way = asText(method) || ready.find(({ id }) => id === engine)?.form.methods[0]?.id
        await connections.save({ engine, method: way ?? '', name: asText(name), values })
        return ready.find(({ id }) => id === engine)?.label ?? engine
      }
      return json(beginSignIn({ ...login, back: wayBackOf(call), keep }))
    }),
    route('GET /connectors/oauth/status', ({ query }) => json(outcomeOf(query.get('state') ?? ''))),
    route('POST /connectors/oauth/{engine}/picker/token', async (call) => {
      const { engine = '' } = call.params
      const found = connections.find(engine, asText((await call.json()).name))
      // What the app signed in to, it also picks files for.
      if (!found?.fields['refresh_token']) return notFound('This connection')
      const token = await freshToken(found)
      return token
        ? json({
            access_token: token,
            api_key: clientOf(engine, origin, env)?.picker_api_key,
            app_id: env.GOOGLE_PICKER_APP_ID ?? '',
            account_email: found.fields['account_email'],
          })
        : refuse(502, `Connect ${found.user_label || found.name} again.`)
    }),
  ]
}

const heldTokens = ({ access_token, refresh_token, expires_in }: JsonRecord): JsonRecord => ({
  access_token,
  // Not every renewal brings a new one.
  ...(asText(refresh_token) && { refresh_token }),
  expires_at: new Date(Date.now() + (Number(expires_in) || 3600) * 1000).toISOString(),
})

/** By the name under which the page itself reached this server. */
const wayBackOf = ({ headers }: Call): string => {
  const page = URL.parse(asText(headers.origin))
  const origin = page?.host === headers.host ? page?.origin : `http://${headers.host}`
  return `${origin}/api/v1${WAY_BACK}`
}

const page = (title: string, text: string): Reply => ({
  kind: 'bytes',
  body: roomPage({ title, body: `<p>${text}</p>` }),
  type: 'text/html; charset=utf-8',
})

/** Where services send people back to. The browser comes without the server's key. */
export const signInWayBack = route(`GET ${WAY_BACK}`, async (call) => {
  const outcome = await endSignIn(call.query)
  const reply =
    outcome?.status === 'success'
      ? page('You are signed in', 'You can close this tab and go back to Brisel.')
      : page('You are not signed in', 'Close this tab, and try again in Brisel.')
  return inBrowsersLanguage(call, reply)
})
