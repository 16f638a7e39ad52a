/** The messaging services that the agent can answer in, as the server tells of them. */
import { asRecord, type JsonRecord, recordsOf, textOf } from '../../../../../shared/json'
import { saidOf, shaped } from '../../../lib/records'

/**
 * One input of a service's form. The name is the key under which typed and stored values are
 * found; the label and the description are for people.
 */
export interface Credential {
  readonly name: string
  readonly label: string
  readonly required: boolean
  readonly secret: boolean
  readonly description: string
}

export interface ChannelPlugin {
  readonly type: string
  readonly name: string
  /** The server registers itself there. */
  readonly setsUpWebhook: boolean
  readonly supportsTeardown: boolean
  readonly supportsVerify: boolean
  readonly supportsOAuth: boolean
  readonly credentials: readonly Credential[]
  /**
   * Null when the service names no path, and then no hint about a webhook is shown.
   */
  readonly webhookPath: string | null
  /** Some are not offered for organisations yet. */
  readonly isOffered: boolean
}

/**
 * Turns the server's record into the shape that the views use. A capability counts only when it is
 * exactly true, so a missing one reads as not supported.
 */
export function readPlugin(plugin: JsonRecord): ChannelPlugin {
  const can = asRecord(plugin['capabilities'])
  // Only the first path is used. An empty list, an empty first entry or something that isn't a
  // list gives null. The offer works the other way round from the capabilities: a service is
  // offered unless org_ready is exactly false, so a record without it is offered.
  const paths = plugin['webhook_paths']
  return {
    type: textOf(plugin['channel_type']),
    name: textOf(plugin['display_name']),
    setsUpWebhook: can['supports_webhook_setup'] === true,
    supportsTeardown: can['supports_teardown'] === true,
    supportsVerify: can['supports_verify'] === true,
    supportsOAuth: can['supports_oauth'] === true,
    credentials: recordsOf(plugin['credentials']).map((credential) => ({
      name: textOf(credential['name']),
      label: saidOf(credential['label']),
      required: credential['required'] === true,
      secret: credential['secret'] === true,
      description: saidOf(credential['description']),
    })),
    webhookPath: Array.isArray(paths) ? textOf(paths[0]) || null : null,
    isOffered: plugin['org_ready'] !== false,
  }
}

/**
 * The two flags are read from separate fields, so a channel can be configured without being
 * active.
 */
export interface ChannelState {
  readonly isActive: boolean
  readonly isConfigured: boolean
}
export const UNKNOWN_STATE: ChannelState = { isActive: false, isConfigured: false }

/**
 * Keyed by channel type, to be looked up for each service. If a type came twice, the later entry
 * would win.
 */
export const readStates = (status: JsonRecord): ReadonlyMap<string, ChannelState> =>
  new Map(
    recordsOf(status['channels']).map((channel) => [
      textOf(channel['channel_type']),
      { isActive: channel['status'] === 'active', isConfigured: channel['configured'] === true },
    ]),
  )

/** What is stored of a channel's credentials. Secrets are told to exist, and no more. */
export type ChannelFields = Readonly<
  Record<string, { readonly isSet: boolean; readonly value: string }>
>

/**
 * Reads the stored fields out of a channel's config, keyed by credential name. A field counts as
 * set only when the server says exactly true, whatever its value is.
 */
export function readFields(config: unknown): ChannelFields {
  const fields = asRecord(asRecord(config)['fields'])
  const entries = Object.entries(fields).map(([name, field]) => {
    const { is_set: isSet, value } = asRecord(field)
    return [name, { isSet: isSet === true, value: textOf(value) }] as const
  })
  return Object.fromEntries(entries)
}

/**
 * The names are the server's own. RouteRow sends its edits back under the same names, so renaming
 * one here would break saving as well as reading.
 */
const ROUTE = {
  external_group_id: 'text',
  external_thread_id: 'text',
  display_name: 'text',
  trigger_rule: 'text',
  trigger_pattern: 'text',
  vekko_project_id: 'text',
  instructions: 'text',
} as const

/** Which chat reaches the agent, and when. */
export const readRoute = (binding: JsonRecord) => shaped(binding, ROUTE)

/**
 * The values go to the server as they are and also end the keys of their texts. RouteRow asks for
 * a pattern only with "regex".
 */
export const TRIGGER_RULES = ['always', 'mention_only', 'regex'] as const
