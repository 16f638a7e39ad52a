import type { ConnectorClientValues } from './connector-spec'

interface RevokeRequest {
  readonly headers: Readonly<Record<string, string>>
  readonly body: string
}
type Client = Pick<ConnectorClientValues, 'clientId' | 'clientSecret'>

const form = (values: Readonly<Record<string, string>>): RevokeRequest => ({
  headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
  body: new URLSearchParams(values).toString(),
})

type Builder = (refreshToken: string, client: Client) => RevokeRequest
const REVOKE_REQUEST_BUILDERS: ReadonlyMap<string, Builder> = new Map(
  Object.entries<Builder>({
    supabase: (token, { clientId, clientSecret }) => ({
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({
        client_id: clientId,
        client_secret: clientSecret,
        refresh_token: token,
      }),
    }),
    // Without the id of its public client it refuses, and the grant lives on.
    notion: (token, { clientId }) => form({ token, client_id: clientId }),
  }),
)

/** What ends a grant at its service. */
export function buildRevokeRequest(
  engine: string,
  refreshToken: string,
  client: Client,
): RevokeRequest {
  const build = REVOKE_REQUEST_BUILDERS.get(engine)
  return build?.(refreshToken, client) ?? form({ token: refreshToken })
}
