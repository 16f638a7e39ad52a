import { randomUUID } from 'node:crypto'
import { asRecord, asText, type JsonRecord } from '../../shared/json'
import { empty, json, notFound, refuse, type Reply } from '../../node/http/replies'
import { route, type Handler } from '../../node/http/router'
import type { Collection } from '../../node/collection'

interface Credential {
  readonly name: string
  readonly label: string
  readonly required?: boolean
  readonly secret?: boolean
  readonly description?: string
}

interface Plugin {
  readonly channel_type: string
  readonly display_name: string
  readonly capabilities?: JsonRecord
  readonly credentials: readonly Credential[]
  readonly webhook_paths?: readonly string[]
  readonly org_ready?: boolean
}

const TOKEN = {
  name: 'token',
  label: 'Bot token',
  required: true,
  secret: true,
  description: 'For practice, without messages',
}

/** Messaging services that nobody runs: what they are told stays here. */
const PLUGINS: readonly Plugin[] = [
  {
    channel_type: 'postbird',
    display_name: 'Postbird',
    capabilities: { supports_verify: true, supports_teardown: true },
    credentials: [
      TOKEN,
      { name: 'bot_name', label: 'Bot name', description: 'As people see it in their chats' },
    ],
    webhook_paths: ['/webhook'],
  },
  {
    channel_type: 'teamroom',
    display_name: 'Teamroom',
    capabilities: { supports_webhook_setup: true, supports_verify: true, supports_oauth: true },
    credentials: [TOKEN, { name: 'workspace', label: 'Workspace', required: true }],
  },
  {
    channel_type: 'quayside',
    display_name: 'Quayside',
    credentials: [TOKEN],
    org_ready: false,
  },
]

const AGENTS = ['vekko', 'code']

/** Each channel's credentials and each route are one record; so is the choice of the agent. */
export function channelRoutes(channels: Collection) {
  const pluginOf = (type = '') => PLUGINS.find((plugin) => plugin.channel_type === type)
  const valuesOf = (type: string): JsonRecord => {
    const values = channels.get(`config:${type}`)?.values
    return asRecord(values)
  }
  const isActive = ({ channel_type: type, credentials }: Plugin) =>
    credentials.every(({ name, required }) => !required || Boolean(valuesOf(type)[name])) &&
    !asText(valuesOf(type).token).includes('wrong')
  const isConfigured = ({ channel_type: type }: Plugin) => Object.keys(valuesOf(type)).length > 0
  const config = ({ channel_type: type, credentials }: Plugin) => {
    const values = valuesOf(type)
    const fields = credentials.map(({ name, secret }) => [
      name,
      { is_set: Boolean(values[name]), value: secret ? null : (values[name] ?? null) },
    ])
    return json({ fields: Object.fromEntries(fields) })
  }
  const harness = () => asText(channels.get('agent')?.harness) || 'vekko'
  const bindings = () => channels.all().filter(({ id }) => id.startsWith('binding:'))

  const ofPlugin =
    (answer: (plugin: Plugin, body: JsonRecord) => Reply | Promise<Reply>): Handler =>
    async (call) => {
      const plugin = pluginOf(call.params.type)
      return plugin ? answer(plugin, await call.json()) : notFound('This channel')
    }

  return [
    route('GET /channels/plugins', () => json(PLUGINS)),
    route('GET /channels/status', () => {
      const configured = PLUGINS.filter(isConfigured)
      return json({
        plugin_count: PLUGINS.length,
        installation_count: configured.length,
        channels: PLUGINS.map((plugin) => ({
          channel_type: plugin.channel_type,
          configured: isConfigured(plugin),
          status: isConfigured(plugin) && isActive(plugin) ? 'active' : 'inactive',
        })),
      })
    }),
    route('GET /channels/agent', () => json({ harness: harness(), options: AGENTS })),
    route('PUT /channels/agent', async (call) => {
      const chosen = asText((await call.json()).harness)
      if (!AGENTS.includes(chosen)) return refuse(422, `There is no agent named ${chosen}.`)
      await channels.put({ id: 'agent', harness: chosen })
      return json({ harness: chosen, options: AGENTS, reset_conversations: 0 })
    }),
    route('GET /channels/bindings', () => json(bindings())),
    route('POST /channels/bindings', async (call) =>
      json(
        await channels.put({
          trigger_rule: 'always',
          ...(await call.json()),
          id: `binding:${randomUUID()}`,
        }),
        201,
      ),
    ),
    route('PATCH /channels/bindings/{id}', async (call) => {
      const known = channels.get(call.params.id ?? '')
      return known
        ? json(await channels.put({ ...known, ...(await call.json()), id: known.id }))
        : notFound('This route')
    }),
    route('DELETE /channels/bindings/{id}', async ({ params: { id = '' } }) => {
      await channels.remove((item) => item.id === id)
      return empty
    }),
    route('GET /channels/{type}/config', ofPlugin(config)),
    route(
      'PUT /channels/{type}/config',
      ofPlugin(async (plugin, { values }) => {
        const { channel_type: type } = plugin
        const typed = asRecord(values)
        await channels.put({ id: `config:${type}`, values: { ...valuesOf(type), ...typed } })
        return config(plugin)
      }),
    ),
    route(
      'DELETE /channels/{type}/config',
      ofPlugin(async ({ channel_type: type }) => {
        await channels.remove(({ id }) => id === `config:${type}`)
        return empty
      }),
    ),
    route(
      'POST /channels/{type}/reload',
      ofPlugin((plugin) => json({ active: isActive(plugin) })),
    ),
    route(
      'POST /channels/{type}/setup',
      ofPlugin((plugin) => json({ active: isActive(plugin) })),
    ),
    route(
      'POST /channels/{type}/teardown',
      ofPlugin(() => json({ status: 'ok' })),
    ),
    route(
      'POST /channels/{type}/test-connection',
      ofPlugin((plugin) =>
        json(isActive(plugin) ? { ok: true } : { ok: false, detail: 'The token was rejected.' }),
      ),
    ),
  ]
}
