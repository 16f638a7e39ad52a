import type { HostedCredential } from '../store/hosted-credential'
import type { Settings } from '../store/settings'

/** The provider types, spelt as the settings spell them, in the order in which they are offered. */
export const PROVIDERS = [
  'quorl_cloud',
  'anthropic',
  'openai',
  'gemini',
  'openai_compatible',
] as const
export type ProviderType = (typeof PROVIDERS)[number]

/** Where a model is asked, and with what key. */
export interface Connection {
  readonly type: ProviderType
  readonly label: string
  readonly protocol: 'messages' | 'chat-completions'
  readonly baseUrl: string
  readonly key: string
}

const LABELS: Readonly<Record<ProviderType, string>> = {
  quorl_cloud: 'Verdile',
  anthropic: 'Anthropic',
  openai: 'OpenAI',
  gemini: 'Gemini',
  openai_compatible: 'OpenAI-compatible',
}

/** The first run keeps these as addresses, like any model server. */
const LABEL_OF_HOST = new Map([
  ['api.openai.com', LABELS.openai],
  ['generativelanguage.googleapis.com', LABELS.gemini],
])

/** Who answers, in a sentence for people. */
export const whoIs = ({ label }: Connection) =>
  label === LABELS.openai_compatible ? 'Your model server' : label

/** People leave the protocol out, as in a browser. Servers nearby seldom have a certificate. */
export const withScheme = (address: string) =>
  address === '' || address.includes('://')
    ? address
    : `${/^(?:[^./:]+|[\d.]+|[^/:]+\.local)(?:[/:]|$)/.test(address) ? 'http' : 'https'}://${address}`

/** The connection that the settings describe, whether or not it holds all that it needs. */
export function connectionOf(
  type: ProviderType,
  settings: Settings,
  hosted: HostedCredential,
): Connection {
  const at = (baseUrl: string, key: string): Connection => ({
    type,
    label: LABEL_OF_HOST.get(URL.parse(baseUrl)?.hostname ?? '') ?? LABELS[type],
    protocol: type === 'anthropic' ? 'messages' : 'chat-completions',
    baseUrl,
    key,
  })
  const { value } = settings
  switch (type) {
    case 'quorl_cloud':
      return at(value('quorl_url'), hosted.value() || value('quorl_api_key'))
    case 'anthropic':
      return at(value('anthropic_base_url'), value('anthropic_api_key'))
    case 'openai':
      return at(value('openai_public_base_url'), value('openai_api_key'))
    case 'gemini':
      return at(value('gemini_base_url'), value('gemini_api_key'))
    case 'openai_compatible':
      return at(withScheme(value('openai_base_url')), value('openai_compatible_api_key'))
  }
}

/** A model server on the person's own machine needs an address and no key; all others need both. */
export const isUsable = ({ type, baseUrl, key }: Connection) =>
  baseUrl !== '' && (key !== '' || type === 'openai_compatible')

/** The hosted service's stand-in signs people in, and has no models of its own. */
export const isPractice = ({ type, baseUrl }: Connection) =>
  type === 'quorl_cloud' && URL.parse(baseUrl)?.hostname === '127.0.0.1'

/** Who makes a model, for those that say it in their names. */
const MAKERS = [
  [/^claude/, 'anthropic'],
  [/^(gpt|o\d|chatgpt|codex)/, 'openai'],
  [/^gemini/, 'gemini'],
  [/^verdile/, 'quorl_cloud'],
] as const satisfies readonly (readonly [RegExp, ProviderType])[]

/** These serve models of several makers. */
const GATEWAYS: readonly string[] = ['quorl_cloud', 'openai_compatible']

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
  const maker = MAKERS.find(([names]) => names.test(model ?? ''))?.[1]
  const first = GATEWAYS.includes(chosen) ? chosen : (maker ?? chosen)
  const rank = (type: string) => (type === first ? 0 : type === chosen ? 1 : 2)
  const order = [...PROVIDERS].sort((a, b) => rank(a) - rank(b))
  const usable = order.map((type) => connectionOf(type, settings, hosted)).filter(isUsable)
  // Practice ends where there is a model, and the account stays.
  return usable.find((connection) => !isPractice(connection)) ?? usable[0] ?? null
}
