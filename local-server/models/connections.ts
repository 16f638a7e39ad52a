import { MODEL_PROVIDERS, PROVIDER_IDS } from '../../shared/model-providers'
import type { ProviderId } from '../../shared/model-providers'
import { errorCode } from '../../node/fs-retry'
import { systemFetch } from '../../node/system-fetch'
import type { HostedCredential } from '../store/hosted-credential'
import type { Settings } from '../store/settings'
import { providerAt } from '../store/shared-key'

/** Where a model is asked, and with what key. */
export interface Connection {
  readonly type: ProviderId
  readonly label: string
  readonly protocol: 'messages' | 'chat-completions'
  readonly baseUrl: string
  readonly key: string
}

/** Who answers, in a sentence for people. */
export const whoIs = ({ label }: Connection) =>
  label === MODEL_PROVIDERS.openai_compatible.label ? 'Your model server' : label

const isNearby = (address: string) =>
  /^(?:[^./:]+|[\d.]+|[^/:]+\.local)(?:[/:]|$)/.test(address.replace(/^https?:\/\//, ''))

/** People leave the protocol out, as in a browser. Servers nearby seldom have a certificate. */
export const withScheme = (address: string) =>
  address === '' || address.includes('://')
    ? address
    : `${isNearby(address) ? 'http' : 'https'}://${address}`

/** Where a provider answers in its protocol, and how it knows who asks. */
function endpointOf(
  { protocol, baseUrl, key }: Connection,
  path: string,
): readonly [url: string, headers: Readonly<Record<string, string>>] {
  const base = baseUrl.replace(/\/+$/, '')
  if (protocol === 'messages') {
    const headers = { 'x-api-key': key, 'anthropic-version': '2023-06-01' }
    return [`${base.replace(/\/v1$/, '')}/v1${path}`, headers]
  }
  // An address that names a version is taken as it stands; others get the first one.
  const url = /\/v\d/.test(base) ? `${base}${path}` : `${base}/v1${path}`
  return [url, key === '' ? {} : { Authorization: `Bearer ${key}` }]
}

/** Companies lead to providers by way of a proxy, which seldom knows a server in the next room. */
const fetchOnce = (url: string, request: RequestInit): Promise<Response> =>
  isNearby(url) ? fetch(url, request) : systemFetch(url, request)

/** How a connection ends that nobody broke. */
const CLOSED = ['UND_ERR_SOCKET', 'ECONNRESET', 'EPIPE']

/**
 * The connection of the last request is used again, and on a slow line the news that the server has closed it
 * comes too late. As browsers do, it then asks once more.
 */
export function fetchFromModel(
  connection: Connection,
  path: string,
  question: RequestInit,
): Promise<Response> {
  const [url, headers] = endpointOf(connection, path)
  const request = { ...question, headers: { 'Content-Type': 'application/json', ...headers } }
  return fetchOnce(url, request).catch((error: unknown) => {
    const code = error instanceof Error ? errorCode(error.cause) : null
    if (code === null || !CLOSED.includes(code)) throw error
    return fetchOnce(url, request)
  })
}

/** The connection that the settings describe, whether or not it holds all that it needs. */
export function connectionOf(
  type: ProviderId,
  settings: Settings,
  hosted: HostedCredential,
): Connection {
  const { protocol, addressSetting, keySetting } = MODEL_PROVIDERS[type]
  const baseUrl = withScheme(settings.value(addressSetting))
  const { label } = MODEL_PROVIDERS[providerAt(baseUrl) ?? type]
  const held = type === 'quorl_cloud' ? hosted.value() : ''
  return { type, label, protocol, baseUrl, key: held || settings.value(keySetting) }
}

/** A model server on the person's own machine needs an address and no key; all others need both. */
export const isUsable = ({ type, baseUrl, key }: Connection) =>
  baseUrl !== '' && (key !== '' || type === 'openai_compatible')

/** The hosted service's stand-in signs people in, and has no models of its own. */
export const isPractice = ({ type, baseUrl }: Connection) =>
  type === 'quorl_cloud' && URL.parse(baseUrl)?.hostname === '127.0.0.1'

/** All that are set up, but for the practice. */
export const ownConnections = (settings: Settings, hosted: HostedCredential) =>
  PROVIDER_IDS.map((type) => connectionOf(type, settings, hosted)).filter(
    (connection) => isUsable(connection) && !isPractice(connection),
  )

/**
 * The connection for a task: of the provider that the person chose, unless the picked model is
 * another one's; else of the first provider that is set up.
 */
export function findConnection(
  settings: Settings,
  hosted: HostedCredential,
  model: string | null = null,
): Connection | null {
  const chosen = settings.value('planning_provider')
  const maker = PROVIDER_IDS.find((id) => MODEL_PROVIDERS[id].makes?.test(model ?? ''))
  const isGateway = PROVIDER_IDS.some((id) => id === chosen && MODEL_PROVIDERS[id].isGateway)
  const first = isGateway ? chosen : (maker ?? chosen)
  const rank = (type: string) => (type === first ? 0 : type === chosen ? 1 : 2)
  const order = [...PROVIDER_IDS].sort((a, b) => rank(a) - rank(b))
  const usable = order.map((type) => connectionOf(type, settings, hosted)).filter(isUsable)
  // Practice ends where there is a model, and the account stays.
  return usable.find((connection) => !isPractice(connection)) ?? usable[0] ?? null
}

/** Who answers for the hosted service's models without an account, or in practice. Null when they do. */
export function hostedStandIn(settings: Settings, hosted: HostedCredential): ProviderId | null {
  const own = connectionOf('quorl_cloud', settings, hosted)
  if (isUsable(own) && !isPractice(own)) return null
  const answering = findConnection(settings, hosted)
  return answering && !isPractice(answering) ? answering.type : null
}

/**
 * Whether messages can be answered. Scenarios need no provider, so where they are there only two things
 * stand in the way: a hosted account whose key did not arrive, and a sign-out.
 */
export const isConfigured = (
  { settings, hosted }: { readonly settings: Settings; readonly hosted: HostedCredential },
  withoutPractice = false,
) =>
  findConnection(settings, hosted) !== null ||
  (!withoutPractice &&
    settings.value('planning_provider') !== 'quorl_cloud' &&
    !settings.isSignedOut())
