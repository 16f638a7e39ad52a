import {
  asRecord,
  asText,
  isRecord,
  isText,
  type JsonRecord,
  recordsOf,
} from '../../../shared/json'
import { type AskServer, recordIn } from '../server-requests'

/** How this app signs in to a service, as the local server's catalogue says. */
export interface ConnectorOAuthBlock {
  readonly auth_url?: string
  readonly token_url?: string
  readonly scopes?: readonly string[]
  readonly extra_auth_params?: Readonly<Record<string, string>>
  readonly redirect_port?: number
  readonly redirect_host?: string
  readonly token_auth_style?: string
  /** Absent means true. */
  readonly supports_refresh?: boolean
  readonly refresh_token_optional?: boolean
  /** Absent means true. */
  readonly supports_revoke?: boolean
  readonly revoke_url?: string
}

/** The way to connect that needs nothing but consent. */
export interface BuiltInMethod {
  /** With "mcp" the tokens are for the service's own tool server. */
  readonly id: 'browser_oauth_builtin' | 'mcp'
  readonly oauth: ConnectorOAuthBlock
  /** What the person may be asked beside it. */
  readonly fieldNames: readonly string[]
}

export const isBuiltInMethod = (id: unknown): id is BuiltInMethod['id'] =>
  id === 'browser_oauth_builtin' || id === 'mcp'

/** Null where the catalogue cannot be read; rejects where the server cannot be reached. */
export async function readBuiltInMethod(
  engine: string,
  ask: AskServer,
): Promise<BuiltInMethod | null> {
  const response = await ask(`/connectors/specs/${encodeURIComponent(engine)}`)
  return response.ok ? builtInMethodOf(await recordIn(response)) : null
}

export function builtInMethodOf({ form }: JsonRecord): BuiltInMethod {
  const method = recordsOf(isRecord(form) ? form['methods'] : null).find(({ id }) =>
    isBuiltInMethod(id),
  )
  const { id, oauth, fields } = method ?? {}
  return {
    id: isBuiltInMethod(id) ? id : 'browser_oauth_builtin',
    oauth: readOAuthBlock(asRecord(oauth)),
    fieldNames: recordsOf(fields).flatMap(({ name }) => (isText(name) ? [name] : [])),
  }
}

function readOAuthBlock(block: JsonRecord): ConnectorOAuthBlock {
  const { scopes, extra_auth_params: extra, redirect_port: port } = block
  const text = (name: string) => (isText(block[name]) ? { [name]: block[name] } : {})
  const flag = (name: string) => (typeof block[name] === 'boolean' ? { [name]: block[name] } : {})
  return {
    ...text('auth_url'),
    ...text('token_url'),
    ...text('revoke_url'),
    ...text('redirect_host'),
    ...text('token_auth_style'),
    ...flag('supports_refresh'),
    ...flag('refresh_token_optional'),
    ...flag('supports_revoke'),
    ...(Array.isArray(scopes) && { scopes: scopes.filter(isText) }),
    ...(isRecord(extra) && { extra_auth_params: textsIn(extra) }),
    ...(typeof port === 'number' && { redirect_port: port }),
  }
}

/** Only the entries that are texts, and only those that say something. */
export const textsIn = (record: JsonRecord): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(record).filter((entry): entry is [string, string] => isText(entry[1])),
  )

// --- The app's own client --------------------------------------------------------------------

export interface ConnectorClientValues {
  readonly clientId: string
  readonly clientSecret: string
  /** For the picker of files alone. */
  readonly pickerApiKey: string
}

export const readClient = async (response: Response): Promise<ConnectorClientValues> => {
  const answer = await recordIn(response)
  const text = (name: string) => asText(answer[name])
  return {
    clientId: text('client_id'),
    clientSecret: text('client_secret'),
    pickerApiKey: text('picker_api_key'),
  }
}

export const clientPath = (engine: string): string =>
  `/connectors/oauth/${encodeURIComponent(engine)}/credentials`
