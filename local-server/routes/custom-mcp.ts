import { asText, textsOf } from '../../shared/json'
import { json } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { checkAddress, usableUrl } from '../mcp/internet'
import type { Internet } from '../mcp/internet'
import { routesWith } from '../http/app-secret'
import type { McpServers } from '../mcp/servers'
import type { Item } from '../../node/collection'

const BASE = '/connectors/connections/custom_mcp'
const ID = /^cm-[0-9a-f]{32}$/

/** As the app reads a refusal: a name to act on, and words. */
const refusal = (status: number, error: string, message: string): Reply =>
  json({ detail: { error, message } }, status)

const missing = refusal(404, 'custom_connection_missing', 'There is no such connection.')

/** MCP servers that a person adds. Only the app's main process may change what they can do. */
export function customMcpRoutes(servers: McpServers, via: Internet, appSecret: string) {
  const guarded = routesWith(appSecret)

  return [
    guarded(`POST ${BASE}/check-url`, async ({ json: body }) => {
      const url = usableUrl(asText((await body()).url))
      if (!url) return refusal(422, 'invalid_url', 'This address cannot be used.')
      return answering(async () => {
        await checkAddress(url, via)
        return { url }
      })
    }),
    guarded(`POST ${BASE}`, async ({ json: body }) => {
      const { id, ...fields } = await body()
      const { label, server_url } = fields
      if (
        typeof id !== 'string' ||
        !ID.test(id) ||
        !asText(label) ||
        !usableUrl(asText(server_url))
      ) {
        return refusal(422, 'invalid_request', 'A connection needs an id, a label and an address.')
      }
      const record = { ...fields, id, updated_at: new Date().toISOString() }
      await servers.create(record)
      return json(rowOf(servers, record))
    }),
    guarded(`PUT ${BASE}/{id}/held`, async ({ params: { id = '' }, json: body }) => {
      const server = servers.get(id)
      if (!server) return missing
      server.hold(await body())
      return json({ status: 'ok' })
    }),
    guarded(`PUT ${BASE}/{id}/allowed-tools`, async ({ params: { id = '' }, json: body }) => {
      const server = servers.get(id)
      if (!server) return missing
      const { tools } = await body()
      server.hold({ allowed_tools: textsOf(tools) })
      return json({ tools: textsOf(tools) })
    }),
    guarded(`GET ${BASE}/{id}/tools`, ({ params: { id = '' } }) => {
      const server = servers.get(id)
      if (!server) return missing
      if (!server.isHandedOver()) {
        return refusal(409, 'not_handed_over', 'The app has not handed over this connection.')
      }
      return answering(async () => ({
        tools: (await server.listTools()).map(({ name, description, readOnly }) => ({
          name,
          description,
          read_only: readOnly,
          allowed: server.allows(name),
        })),
      }))
    }),
    guarded(`GET ${BASE}/{id}/held-summary`, ({ params: { id = '' } }) => {
      const server = servers.get(id)
      return server ? json(server.summary()) : missing
    }),
    route(`GET ${BASE}/{id}`, ({ params: { id = '' } }) => {
      const record = servers.records().find((one) => one.id === id)
      return record ? json(rowOf(servers, record)) : missing
    }),
    route(`DELETE ${BASE}/{id}`, async ({ params: { id = '' } }) =>
      (await servers.remove(id)) ? json({ status: 'deleted' }) : missing,
    ),
  ]
}

/** What goes wrong on the way to a server, as a refusal that the app has words for. */
async function answering(run: () => Promise<object>): Promise<Reply> {
  try {
    return json(await run())
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? asText(error.code) : ''
    const status = code === 'refused_address' ? 422 : 502
    return refusal(status, code || 'unreachable', error instanceof Error ? error.message : '')
  }
}

/** The connections as lists show them. */
export const customMcpRows = (servers: McpServers): readonly object[] =>
  servers.records().map((record) => rowOf(servers, record))

const rowOf = (servers: McpServers, { id, label, updated_at }: Item) => ({
  engine: 'custom_mcp',
  name: id,
  user_label: label,
  status: servers.get(id)?.lacksLogin() ? 'needs_reconnect' : 'connected',
  method: 'custom_mcp',
  updated_at,
})
