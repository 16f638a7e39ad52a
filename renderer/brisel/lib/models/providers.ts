/** The providers of models that are set up, read from the local server's settings. */
import { BUILD_HOSTED_DOMAIN, BUILD_QUORL_API_URL } from '../../../../shared/build-channel.gen'
import { parseJson, type JsonRecord } from '../../../../shared/json'
import {
  endpointHost,
  quorlApiRoot,
  quorlServesOpenAiCompatible,
} from '../../../../shared/quorl-endpoint'
import { recordsOf, textOf } from '../records'
import type { ModelCatalog } from './model-catalog'

export const PROVIDER_TYPES = [
  'quorl-cloud',
  'anthropic',
  'openai',
  'gemini',
  'openai-compatible',
] as const
export type ProviderType = (typeof PROVIDER_TYPES)[number]

const ofEach = <Value>(value: Value): Readonly<Record<ProviderType, Value>> => ({
  'quorl-cloud': value,
  anthropic: value,
  openai: value,
  gemini: value,
  'openai-compatible': value,
})

/** What the settings hold of providers before the server has told of any model. */
export const PROVIDER_DEFAULTS = {
  providerTypes: PROVIDER_TYPES,
  providerTypeLabels: {
    'quorl-cloud': 'Verdile',
    anthropic: 'Anthropic',
    openai: 'OpenAI',
    gemini: 'Gemini',
    'openai-compatible': 'OpenAI-compatible',
  },
  recommendedModels: ofEach<readonly string[]>([]),
  recommendedPair: ofEach<readonly string[]>(['', '', '']),
  imageModels: [] as readonly string[],
  imageModelDefault: '',
} as const

/** The server writes some types with an underscore. */
export const normalizeProviderType = (type: string | null | undefined): string =>
  type === 'openai_compatible' || type === 'quorl_cloud' ? type.replace('_', '-') : (type ?? '')

/** Stands for a key that is stored. The key itself never reaches the page. */
export const STORED_KEY = '***'

export interface ProviderEntry extends JsonRecord {
  readonly type: string
  /** `STORED_KEY`, or empty. */
  readonly apiKey: string
  readonly isDefault: boolean
  readonly baseUrl?: string
  readonly name?: string
  readonly quorlUrl?: string
}

/** The page's settings: each known row under its own name, and what follows from them. */
export interface SettingsRecord extends JsonRecord, Partial<ModelCatalog> {
  readonly providerTypes: readonly string[]
  readonly providerTypeLabels: Readonly<Record<string, string>>
  readonly providerStatus: unknown
  readonly providerStatusDetails: unknown
  readonly providerStatusReasons: unknown
  /** The server's own limits, for those that a person can set. */
  readonly budgetDefaults: Readonly<Record<string, string>>
  readonly defaultModel?: string
  readonly providers: readonly ProviderEntry[]
}

/** How the rows of the server are named and read. */
export interface SettingsTables {
  /** From the server's name of a setting to the page's. */
  readonly names: Readonly<Record<string, string>>
  readonly jsonValued: readonly string[]
  readonly providerValued: readonly string[]
  readonly limits: readonly string[]
}

export function providerStatusFromSettings(rows: unknown, tables: SettingsTables): SettingsRecord {
  const settings: Record<string, unknown> = {}
  const budgetDefaults: Record<string, string> = {}
  for (const row of recordsOf(rows)) {
    const key = textOf(row.key)
    const name = Object.hasOwn(tables.names, key) ? tables.names[key] : undefined
    if (name === undefined) continue
    if (tables.limits.includes(name)) {
      const standard = row.default ?? (row.is_set === false ? row.value : null)
      if (standard !== null && standard !== undefined) budgetDefaults[name] = textOf(standard)
    }
    // The catalogue's own choice applies as long as nobody made another.
    if (name === 'imageModel' && !row.is_set) continue
    const value = readValue(row, name, tables)
    if (value !== undefined) settings[name] = value
  }
  const record = {
    ...PROVIDER_DEFAULTS,
    providerStatus: {},
    providerStatusDetails: {},
    providerStatusReasons: {},
    ...settings,
    budgetDefaults,
    ...(settings.planningModel ? { defaultModel: textOf(settings.planningModel) } : {}),
  }
  return { ...record, providers: providerCatalog(record) }
}

function readValue(row: JsonRecord, name: string, tables: SettingsTables): unknown {
  if (row.is_sensitive) return row.is_set ? STORED_KEY : ''
  if (row.value === null || row.value === undefined) return undefined
  const text = typeof row.value === 'string' ? row.value : JSON.stringify(row.value)
  if (/^[Tt]rue$/.test(text)) return true
  if (/^[Ff]alse$/.test(text)) return false
  if (tables.jsonValued.includes(name)) return parseJson(text) ?? text
  return tables.providerValued.includes(name) ? normalizeProviderType(text) : text
}

/** The list of providers: those that were added, and those that other settings tell of. */
export function providerCatalog(settings: JsonRecord): readonly ProviderEntry[] {
  const has = (key: string): boolean => settings[key] === STORED_KEY
  const baseUrl = textOf(settings.openaiBaseUrl)
  const quorlUrl = textOf(settings.quorlUrl)
  const isHosted = has('quorlApiKey') && quorlServesOpenAiCompatible({ baseUrl, quorlUrl })
  const chosen = ['planningProvider', 'codingProvider'].map((key) => {
    const type = normalizeProviderType(textOf(settings[key]))
    return type === 'openai-compatible' && isHosted ? 'quorl-cloud' : type
  })
  const [defaultType] = chosen

  const entries = recordsOf(settings.providers).map(readEntry)
  const add = (type: string, more: Partial<ProviderEntry> = {}): void => {
    if (entries.some((entry) => entry.type === type)) return
    entries.push({ type, apiKey: '', isDefault: type === defaultType, ...more })
  }
  for (const type of chosen) {
    if (!PROVIDER_TYPES.some((known) => known === type)) continue
    const isOwn = type === 'openai-compatible' && baseUrl !== ''
    add(type, isOwn ? { baseUrl, name: endpointHost(baseUrl) || 'OpenAI-compatible' } : {})
  }
  if (has('anthropicApiKey')) add('anthropic')
  if (has('quorlApiKey')) add('quorl-cloud', { quorlUrl: quorlApiRoot(quorlUrl) || HOSTED_API })
  if (has('openaiApiKey') && !isHosted) add('openai')

  // One is the default, whatever was stored: the one that plans, if it can be told.
  const standard =
    entries.find((entry) => entry.isDefault && entry.type === defaultType) ??
    entries.find(({ isDefault }) => isDefault) ??
    entries[0]
  return entries.map((entry) => ({
    ...entry,
    apiKey: (KEYS_OF[entry.type] ?? []).some(has) ? STORED_KEY : entry.apiKey,
    isDefault: entry === standard,
  }))
}

const HOSTED_API = BUILD_QUORL_API_URL || `https://api.${BUILD_HOSTED_DOMAIN}`

const readEntry = (entry: JsonRecord): ProviderEntry => ({
  ...entry,
  type: normalizeProviderType(textOf(entry.type)),
  apiKey: entry.apiKey ? STORED_KEY : '',
  isDefault: entry.isDefault === true,
})

/** The settings whose keys serve a provider. */
const KEYS_OF: Readonly<Record<string, readonly string[]>> = {
  anthropic: ['anthropicApiKey'],
  openai: ['openaiApiKey'],
  gemini: ['geminiApiKey', 'openaiApiKey'],
  'openai-compatible': ['openaiCompatibleApiKey', 'openaiApiKey'],
  'quorl-cloud': ['quorlApiKey'],
}
