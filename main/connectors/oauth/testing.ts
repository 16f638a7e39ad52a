import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import Provider from 'oidc-provider'
import { onTestFinished } from 'vitest'

export const CLIENT = { clientId: 'brisel', clientSecret: 'client-secret' } as const

const DAY = 86_400

export interface IdentityServer {
  readonly origin: string
  /** What it refused since it began: a token that came twice is named here. */
  readonly refusals: readonly string[]
}

/** An independent identity server on this machine, whose refresh tokens are good for one use. */
export async function startIdentityServer(): Promise<IdentityServer> {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const provider = new Provider(origin, {
    clients: [
      {
        client_id: CLIENT.clientId,
        client_secret: CLIENT.clientSecret,
        application_type: 'native',
        token_endpoint_auth_method: 'client_secret_post',
        grant_types: ['authorization_code', 'refresh_token'],
        redirect_uris: ['http://127.0.0.1/callback'],
      },
    ],
    claims: { email: ['email'] },
    findAccount: (_: unknown, accountId: string) => ({
      accountId,
      claims: async () => ({ sub: accountId, email: `${accountId}@example.com` }),
    }),
    interactions: { url: () => '/choose' },
    features: {
      devInteractions: { enabled: false },
      revocation: { enabled: true, allowedPolicy: () => true },
    },
    rotateRefreshToken: true,
    issueRefreshToken: async () => true,
    expiresWithSession: async () => false,
    ttl: {
      AccessToken: 3600,
      RefreshToken: 14 * DAY,
      Grant: 365 * DAY,
      Session: DAY,
      Interaction: 3600,
      IdToken: 3600,
      AuthorizationCode: 60,
    },
    cookies: { keys: ['test'] },
  })
  const refusals: string[] = []
  provider.on('grant.error', (_, error) => {
    const { error_detail: detail } = error as { readonly error_detail?: string }
    refusals.push(detail ?? error.message)
  })
  const callback = provider.callback()
  server.on('request', (request: IncomingMessage, response: ServerResponse) => {
    void (request.url?.startsWith('/choose')
      ? consent(provider, request, response)
      : callback(request, response))
  })
  return { origin, refusals }
}

/** The person signs in as Ann and agrees to everything. */
async function consent(
  provider: Provider,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { prompt, params, session } = await provider.interactionDetails(request, response)
  if (prompt.name === 'login') {
    return provider.interactionFinished(request, response, { login: { accountId: 'ann' } })
  }
  const grant = new provider.Grant({
    accountId: session?.accountId,
    clientId: params.client_id,
  })
  grant.addOIDCScope('openid email offline_access')
  const grantId = await grant.save()
  return provider.interactionFinished(request, response, { consent: { grantId } })
}

/** A browser that goes wherever it is sent, with its cookies. */
export async function browse(address: string): Promise<void> {
  const cookies = new Map<string, string>()
  for (let target: string | null = address; target;) {
    const response: Response = await fetch(target, {
      redirect: 'manual',
      headers: { Cookie: [...cookies].map(([name, value]) => `${name}=${value}`).join('; ') },
    })
    for (const cookie of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? []
      cookies.set(name, value)
    }
    await response.text()
    const next: string | null = response.headers.get('Location')
    target = next && new URL(next, target).href
  }
}
