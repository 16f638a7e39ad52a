import { CUSTOM_MCP_ENGINE } from '../../../shared/custom-mcp'
import { asRecord, isRecord, type JsonRecord, recordsOf, textOrNull } from '../../../shared/json'
import { askServer, type ServerRequest } from '../server-requests'

/**
 * The local server's routes for added MCP servers. They want the app secret, so no code of the agent
 * and no page can use them. The server keeps what it is handed in memory only.
 */
const CONNECTION_MISSING = 'custom_connection_missing'

/** Generous: the list of tools waits for the MCP server, too. */
const LOOPBACK_TIMEOUT_MS = 60_000

export class CustomMcpRouteError extends Error {
  override readonly name = 'CustomMcpRouteError'
  constructor(
    readonly status: number,
    /** What the route calls its refusal. */
    readonly error: string | null,
    message = `the server answered ${status}`,
  ) {
    super(message)
  }
}

/** Whether the server said for certain that a connection's record is gone. */
export const isConnectionMissing = (error: unknown): boolean =>
  error instanceof CustomMcpRouteError && error.status === 404 && error.error === CONNECTION_MISSING

/** What a connection with a login tells the server of it. */
export interface CustomMcpLoginFields {
  readonly resource: string
  readonly authorization_endpoint: string
  readonly token_endpoint: string
  readonly revocation_endpoint?: string
  readonly client_id: string
}
export type CustomMcpConnection = {
  readonly id: string
  readonly label: string
  readonly server_url: string
} & Partial<CustomMcpLoginFields>
export type CustomMcpHeld = Partial<CustomMcpLoginFields> & {
  readonly server_url?: string
  readonly label?: string
  readonly allowed_tools?: readonly string[]
  readonly access_token?: string
  readonly expires_at?: string
}

const BASE = '/connectors/connections'
const pathOf = (id: string) => `${BASE}/${CUSTOM_MCP_ENGINE}/${encodeURIComponent(id)}`

const ask = (path: string, request: ServerRequest = {}) =>
  askServer(path, { ...request, withAppSecret: true, timeoutMs: LOOPBACK_TIMEOUT_MS })

async function answerOf(path: string, request?: ServerRequest): Promise<JsonRecord> {
  const response = await ask(path, request)
  const value: unknown = await response.json().catch(() => null)
  const answer = asRecord(value)
  if (response.ok) return answer
  const { detail } = answer
  const { error, message } = isRecord(detail) ? detail : { error: detail, message: null }
  throw new CustomMcpRouteError(
    response.status,
    textOrNull(error),
    textOrNull(message) ?? undefined,
  )
}

/** The form in which the server will use an address. */
export async function checkServerUrl(url: string): Promise<string> {
  const answer = await answerOf(`${BASE}/${CUSTOM_MCP_ENGINE}/check-url`, {
    method: 'POST',
    body: { url },
  })
  if (typeof answer['url'] === 'string') return answer['url']
  throw new CustomMcpRouteError(502, null, 'the server gave no URL')
}

export async function createConnection(connection: CustomMcpConnection): Promise<void> {
  await answerOf(`${BASE}/${CUSTOM_MCP_ENGINE}`, { method: 'POST', body: connection })
}

export async function putHeld(id: string, held: CustomMcpHeld): Promise<void> {
  await answerOf(`${pathOf(id)}/held`, { method: 'PUT', body: held })
}

export async function putAllowedTools(id: string, tools: readonly string[]): Promise<void> {
  await answerOf(`${pathOf(id)}/allowed-tools`, { method: 'PUT', body: { tools } })
}

export interface ListedTool {
  readonly name: string
  readonly description: string
  readonly readOnly: boolean
  readonly allowed: boolean
}

export async function listTools(id: string): Promise<readonly ListedTool[]> {
  const { tools } = await answerOf(`${pathOf(id)}/tools`)
  return recordsOf(tools).map((tool) => ({
    name: textOrNull(tool['name']) ?? '',
    description: textOrNull(tool['description']) ?? '',
    readOnly: tool['read_only'] === true,
    allowed: tool['allowed'] === true,
  }))
}

/** Also tells whether the server still has the connection. */
export async function heldSummary(
  id: string,
): Promise<{ readonly label: string; readonly serverUrl: string }> {
  const { label, server_url: serverUrl } = await answerOf(`${pathOf(id)}/held-summary`)
  return { label: textOrNull(label) ?? '', serverUrl: textOrNull(serverUrl) ?? '' }
}

/** A record that is gone already counts as deleted. */
export async function deleteRecord(id: string): Promise<void> {
  const { ok, status } = await ask(pathOf(id), { method: 'DELETE' })
  if (!ok && status !== 404) throw new CustomMcpRouteError(status, null)
}

export async function listRecordIds(): Promise<readonly string[]> {
  const response = await askServer(BASE, { timeoutMs: LOOPBACK_TIMEOUT_MS })
  if (!response.ok) throw new CustomMcpRouteError(response.status, null)
  const rows: unknown = await response.json()
  if (!Array.isArray(rows)) throw new TypeError('the list of connections is no list')
  return rows
    .filter(isRecord)
    .flatMap(({ engine, name }) =>
      engine === CUSTOM_MCP_ENGINE && typeof name === 'string' ? [name] : [],
    )
}
