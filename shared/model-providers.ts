/**
 * The providers of models, one row each. Whatever lists them is made from this table: what the page may
 * not see, and what a sign-out takes away, too. A new row needs no other list; the compiler names the
 * places that have to say something about it.
 */
interface ModelProvider {
  readonly label: string
  readonly protocol: 'messages' | 'chat-completions'
  /** Empty where a person or their account says it. */
  readonly address: string
  readonly addressSetting: string
  /** By this ending a secret is known in many places. */
  readonly keySetting: `${string}_api_key`
  /** What its keys begin with. */
  readonly keyPrefix: string
  /**
   * What of it has ever stood in an account's settings file, and the setting that this is read into.
   * Null is for what nobody reads any more.
   */
  readonly variables: Readonly<Record<string, string | null>>
  /** Its own models, by their names. */
  readonly makes: RegExp | null
  /** Serves models of other makers as well. */
  readonly isGateway: boolean
  /** Offered until it tells what it has. The first is the one to begin with. */
  readonly models: readonly string[]
}

const OPENAI_BASE_URL = 'https://api.openai.com/v1'
const GEMINI_OPENAI_BASE_URL = 'https://generativelanguage.googleapis.com/v1beta/openai/'

/** In the order in which they are offered, as settings spell them. */
const TABLE = {
  quorl_cloud: {
    label: 'Verdile',
    protocol: 'chat-completions',
    address: '',
    addressSetting: 'quorl_url',
    keySetting: 'quorl_api_key',
    keyPrefix: 'vrd-',
    variables: {
      VEKKO_QUORL_API_KEY: 'quorl_api_key',
      VEKKO_QUORL_URL: 'quorl_url',
      VEKKO_QUORL_ENABLED: null,
    },
    makes: /^verdile/,
    isGateway: true,
    models: ['verdile_ruv', 'verdile_kai'],
  },
  anthropic: {
    label: 'Anthropic',
    protocol: 'messages',
    address: 'https://api.anthropic.com',
    addressSetting: 'anthropic_base_url',
    keySetting: 'anthropic_api_key',
    keyPrefix: 'sk-ant-',
    variables: { VEKKO_ANTHROPIC_API_KEY: 'anthropic_api_key' },
    makes: /^claude/,
    isGateway: false,
    models: ['claude-sonnet-4-6', 'claude-opus-4-6', 'claude-haiku-4-5'],
  },
  openai: {
    label: 'OpenAI',
    protocol: 'chat-completions',
    address: OPENAI_BASE_URL,
    addressSetting: 'openai_public_base_url',
    keySetting: 'openai_api_key',
    keyPrefix: 'sk-',
    variables: {
      VEKKO_OPENAI_API_KEY: 'openai_api_key',
      VEKKO_OPENAI_BASE_URL: 'openai_base_url',
      VEKKO_OPENAI_API_KEY_CUSTOM: null,
    },
    makes: /^(gpt|o\d|chatgpt|codex)/,
    isGateway: false,
    models: ['gpt-5.5', 'gpt-5.5-mini'],
  },
  gemini: {
    label: 'Gemini',
    protocol: 'chat-completions',
    address: GEMINI_OPENAI_BASE_URL,
    addressSetting: 'gemini_base_url',
    keySetting: 'gemini_api_key',
    keyPrefix: 'AIza',
    variables: { VEKKO_GEMINI_API_KEY: null },
    makes: /^gemini/,
    isGateway: false,
    models: ['gemini-2.5-pro', 'gemini-2.5-flash'],
  },
  openai_compatible: {
    label: 'OpenAI-compatible',
    protocol: 'chat-completions',
    address: '',
    addressSetting: 'openai_base_url',
    keySetting: 'openai_compatible_api_key',
    keyPrefix: 'sk-',
    variables: {},
    makes: null,
    isGateway: true,
    models: [],
  },
} as const satisfies Readonly<Record<string, ModelProvider>>

export type ProviderId = keyof typeof TABLE
/** As the page spells it. */
export type ProviderType = Dashed<ProviderId>
type Dashed<Id extends string> = Id extends `${infer First}_${infer Rest}`
  ? `${First}-${Dashed<Rest>}`
  : Id
export type ProviderKeySetting = (typeof TABLE)[ProviderId]['keySetting']

type KnownProvider = ModelProvider & { readonly keySetting: ProviderKeySetting }

export const MODEL_PROVIDERS: Readonly<Record<ProviderId, KnownProvider>> = TABLE
export const PROVIDER_IDS = Object.keys(TABLE) as readonly ProviderId[]
const ROWS: readonly ModelProvider[] = Object.values(TABLE)

export const providerTypeOf = (id: ProviderId) => id.replaceAll('_', '-') as ProviderType
export const PROVIDER_TYPES = PROVIDER_IDS.map(providerTypeOf)

/** Something of each provider, by the page's names. */
export const ofEachProvider = <Value>(pick: (provider: KnownProvider) => Value) =>
  Object.fromEntries(
    PROVIDER_IDS.map((id) => [providerTypeOf(id), pick(MODEL_PROVIDERS[id])]),
  ) as Readonly<Record<ProviderType, Value>>

export const PROVIDER_KEY_SETTINGS: readonly string[] = ROWS.map(({ keySetting }) => keySetting)

/** The keys, and the addresses that somebody gave: what a sign-out takes away. */
export const PROVIDER_ACCESS_SETTINGS: readonly string[] = [
  ...PROVIDER_KEY_SETTINGS,
  ...ROWS.filter(({ address }) => address === '').map(({ addressSetting }) => addressSetting),
]

/** What may stand in an account's settings file: of these providers first, then of all others. */
export const providerVariables = (...first: readonly ProviderId[]) =>
  [...new Set([...first, ...PROVIDER_IDS])].flatMap((id) =>
    Object.entries(MODEL_PROVIDERS[id].variables),
  )
