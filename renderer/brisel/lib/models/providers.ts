/** The providers of models that are set up, read from the local server's settings. */
import { type JsonRecord, parseJson, recordsOf, textOf } from '../../../../shared/json'
import {
  endpointHost,
  quorlApiRoot,
  quorlServesOpenAiCompatible,
} from '../../../../shared/hosted/quorl-endpoint'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { PROVIDER_TYPES, type ProviderType } from '../../../../shared/model-providers'
import { settingText, type SettingRow } from '../../../../shared/settings'
import { HOSTED_API_URL } from '../../../lib/hosted/hosted-links'
import { LIMIT_SPECS } from '../settings/limits'
import {
  JSON_VALUED_SETTINGS,
  PROVIDER_DEFAULTS,
  PROVIDER_VALUED_SETTINGS,
  SETTING_BY_SERVER_KEY,
  STORED_KEY,
  apiKeySettingFor,
  toUiProviderId,
  type ProviderEntry,
  type SettingsRecord,
} from '../settings/settings-model'

/**
 * Translates the rows one by one into the page's names, then derives the list of providers from
 * the result. Rows with an unknown key are skipped, and where a key occurs twice the later
 * readable value wins.
 */
export function providerStatusFromSettings(rows: unknown): SettingsRecord {
  const settings: Record<string, unknown> = {}
  const budgetDefaults: Record<string, string> = {}
  const idle: string[] = []
  for (const row of recordsOf(rows) as readonly Partial<SettingRow>[]) {
    const name = SETTING_BY_SERVER_KEY.get(textOf(row.key))
    if (name === undefined) continue
    // Noted before any value is read, so a setting counts as idle even if its value is left out
    // below.
    if (row.is_idle) idle.push(name)
    if (Object.hasOwn(LIMIT_SPECS, name)) {
      // A limit's standard is the row's default. Without one, the value itself serves, but only if
      // the row says outright that nobody set it. Value 80 with default 250 gives "250"; value 80
      // with is_set false and no default gives "80".
      const standard = row.default ?? (row.is_set === false ? row.value : null)
      if (standard !== null && standard !== undefined) budgetDefaults[name] = textOf(standard)
    }
    // The catalogue's own choice applies as long as nobody made another.
    if (name === 'imageModel' && !row.is_set) continue
    const value = readValue(row, name)
    // An undefined value leaves the name out, so that it cannot overwrite a default when the
    // settings are spread below.
    if (value !== undefined) settings[name] = value
  }
  // The order of the spreads matters: settings replace the defaults before them, while idle and
  // budgetDefaults come later and cannot be replaced by a row.
  const record = {
    // Not its empty lists of models: they would take the place of what is known.
    providerTypes: PROVIDER_DEFAULTS.providerTypes,
    providerTypeLabels: PROVIDER_DEFAULTS.providerTypeLabels,
    providerStatus: {},
    providerStatusDetails: {},
    providerStatusReasons: {},
    ...settings,
    idle,
    budgetDefaults,
    ...(settings.planningModel ? { defaultModel: textOf(settings.planningModel) } : {}),
  }
  // The finished list takes the place of the raw one that the rows may have put under the same
  // name.
  return { ...record, providers: providerCatalog(record) }
}

function readValue(row: Partial<SettingRow>, name: string): unknown {
  // This comes first so that the value of a sensitive row is never read: the page learns only
  // whether there is one.
  if (row.is_sensitive) return row.is_set ? STORED_KEY : ''
  if (row.value === null || row.value === undefined) return undefined
  const value = settingText(row.value)
  // Both spellings are needed, because "True" with a capital is not valid JSON and would otherwise
  // stay a text.
  if (/^[Tt]rue$/.test(value)) return true
  if (/^[Ff]alse$/.test(value)) return false
  if (JSON_VALUED_SETTINGS.has(name)) return parseJson(value) ?? value
  return PROVIDER_VALUED_SETTINGS.has(name) ? toUiProviderId(value) : value
}

/** The list of providers: those that were added, and those that other settings tell of. */
export function providerCatalog(settings: JsonRecord): readonly ProviderEntry[] {
  const has = (key: string): boolean => settings[key] === STORED_KEY
  const baseUrl = textOf(settings.openaiBaseUrl)
  const quorlUrl = textOf(settings.quorlUrl)
  // Tells whether "openai-compatible" in the settings really means the hosted provider. That takes
  // its stored key as well as addresses that point there.
  const isHosted = has('quorlApiKey') && quorlServesOpenAiCompatible({ baseUrl, quorlUrl })
  // Planning stands first, because the first of the two becomes the default type.
  const chosen = ['planningProvider', 'codingProvider'].map((key) => {
    const type = toUiProviderId(textOf(settings[key]))
    return type === 'openai-compatible' && isHosted ? HOSTED_PROVIDER : type
  })
  const [defaultType] = chosen

  const entries = recordsOf(settings.providers).map(readEntry)
  const add = (type: string, more: Partial<ProviderEntry> = {}): void => {
    // The first entry of a type stays and later ones are ignored. Stored entries therefore win
    // over those derived from roles, and these over those derived from keys.
    if (entries.some((entry) => entry.type === type)) return
    entries.push({ type, apiKey: '', isDefault: type === defaultType, ...more })
  }
  for (const type of chosen) {
    // Drops a role that is unset or names an unknown provider, such as "odd".
    if (!PROVIDER_TYPES.some((known) => known === type)) continue
    const isOwn = type === 'openai-compatible' && baseUrl !== ''
    // For "localhost:1234/v1" the entry is named "localhost:1234"; the general name stands in
    // where no host can be read.
    add(type, isOwn ? { baseUrl, name: endpointHost(baseUrl) || 'OpenAI-compatible' } : {})
  }
  if (has('anthropicApiKey')) add('anthropic')
  if (has('quorlApiKey')) {
    add(HOSTED_PROVIDER, { quorlUrl: quorlApiRoot(quorlUrl) || HOSTED_API_URL })
  }
  // While the hosted endpoint is in use, a stored OpenAI key alone does not list OpenAI.
  if (has('openaiApiKey') && !isHosted) add('openai')

  // One is the default, whatever was stored: the one that plans, if it can be told.
  const standard =
    entries.find((entry) => entry.isDefault && entry.type === defaultType) ??
    entries.find(({ isDefault }) => isDefault) ??
    entries[0]
  // Comparing with the one chosen entry leaves a single default even if several were stored. With
  // a stored default of gemini and openai planning, gemini loses the mark and openai gets it. An
  // empty list stays empty.
  return entries.map((entry) => ({
    ...entry,
    apiKey: isKeyStored(entry.type, settings) ? STORED_KEY : entry.apiKey,
    isDefault: entry === standard,
  }))
}

/**
 * The spread comes first so that the fields after it win: a key written in the stored list is
 * replaced by the mark and goes no further.
 */
const readEntry = (entry: JsonRecord): ProviderEntry => ({
  ...entry,
  type: toUiProviderId(textOf(entry.type)),
  apiKey: entry.apiKey ? STORED_KEY : '',
  isDefault: entry.isDefault === true,
})

/** Servers without a place for these keys keep them under OpenAI's name. */
const SHARE_KEY: readonly string[] = ['gemini', 'openai-compatible'] satisfies ProviderType[]

function isKeyStored(type: string, settings: JsonRecord): boolean {
  const own = settings[apiKeySettingFor(type) ?? '']
  // Only a missing setting falls back to OpenAI's key. An empty one means that the server has a
  // place for this key and holds none, so with geminiApiKey '' and a stored OpenAI key, gemini
  // still counts as having no key.
  const kept = own === undefined && SHARE_KEY.includes(type) ? settings.openaiApiKey : own
  return kept === STORED_KEY
}
