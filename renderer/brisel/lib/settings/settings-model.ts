/**
 * The server keeps settings as rows of text; the page works with one record of them. This is what
 * lies between the two.
 */
import { type JsonRecord, recordsOf } from '../../../../shared/json'
import {
  MODEL_PROVIDERS,
  PROVIDER_IDS,
  PROVIDER_TYPES,
  ofEachProvider,
  providerTypeOf,
  type ProviderKeySetting,
  type ProviderId,
  type ProviderType,
} from '../../../../shared/model-providers'
import type { ModelCatalog } from '../models/model-catalog'
import { LIMIT_NAMES } from './limits'

/** From the server's name of a setting to the page's. */
export const SETTINGS_KEY_MAP = {
  anthropic_api_key: 'anthropicApiKey',
  openai_api_key: 'openaiApiKey',
  gemini_api_key: 'geminiApiKey',
  openai_compatible_api_key: 'openaiCompatibleApiKey',
  quorl_api_key: 'quorlApiKey',
  quorl_url: 'quorlUrl',
  planning_provider: 'planningProvider',
  planning_model: 'planningModel',
  planning_reasoning_effort: 'planningReasoningEffort',
  coding_provider: 'codingProvider',
  coding_model: 'codingModel',
  coding_reasoning_effort: 'codingReasoningEffort',
  coding_agent_engine: 'codingAgentEngine',
  coding_agent_model: 'codingAgentModel',
  router_provider: 'routerProvider',
  router_model: 'routerModel',
  image_model: 'imageModel',
  openai_base_url: 'openaiBaseUrl',
  model_mode: 'modelMode',
  model_overrides: 'modelOverrides',
  providers_json: 'providers',
  provider_status: 'providerStatus',
  provider_status_details: 'providerStatusDetails',
  auto_pin: 'autoPin',
  show_dots: 'showDots',
  show_counters: 'showCounters',
  schedule_keep_awake: 'scheduleKeepAwake',
  schedule_notify_failed: 'scheduleNotifyFailed',
  schedule_notify_succeeded: 'scheduleNotifySucceeded',
  show_figure_sources: 'showFigureSources',
  nav_title: 'navTitle',
  nav_title_color: 'navTitleColor',
  nav_logo: 'navLogo',
  favicon: 'favicon',
  show_theme_toggle: 'showThemeToggle',
  show_8bit_toggle: 'show8bitToggle',
  show_coding_mode_toggle: 'showCodingModeToggle',
  accent_variant: 'accentVariant',
  memory_enabled: 'memoryEnabled',
  memory_mode: 'memoryMode',
  episodic_memory: 'episodicMemory',
  browser_enabled: 'browserEnabled',
  browser_approve_steps: 'browserApproveSteps',
  browser_only_when_needed: 'browserOnlyWhenNeeded',
  browser_approve_steps_off_at: 'browserApproveStepsOffAt',
  proactive_dashboards: 'proactiveDashboards',
  act_first: 'actFirst',
  tavik_decisions_enabled: 'tavikDecisionsEnabled',
  tavik_classify_enabled: 'tavikClassifyEnabled',
  decision_model_url: 'decisionModelUrl',
  decision_model_api_key: 'decisionModelApiKey',
  decision_model: 'decisionModel',
  limits_enabled: 'limitsEnabled',
  max_tool_rounds: 'maxToolRounds',
  max_continuations: 'maxContinuations',
  max_turn_tokens: 'maxTurnTokens',
  publish_url: 'publishUrl',
  greeting: 'greeting',
  tone: 'tone',
  harness: 'harness',
  coding_mode_enabled: 'codingModeEnabled',
  harness_claude_code_enabled: 'harnessClaudeCodeEnabled',
} as const satisfies Readonly<Record<ProviderKeySetting, `${string}ApiKey`>> & JsonRecord

export type ServerSettingKey = keyof typeof SETTINGS_KEY_MAP
export type SettingName = (typeof SETTINGS_KEY_MAP)[ServerSettingKey]

const SETTING_BY_SERVER_KEY: ReadonlyMap<string, SettingName> = new Map(
  Object.entries(SETTINGS_KEY_MAP),
)
export const SERVER_KEY_BY_SETTING: ReadonlyMap<string, string> = new Map(
  Object.entries(SETTINGS_KEY_MAP).map(([key, name]) => [name, key]),
)

export const settingOfServerKey = (key: string): SettingName | undefined =>
  SETTING_BY_SERVER_KEY.get(key)

type SettingNames = ReadonlySet<string>
const settingNames = (...names: readonly (SettingName | 'providerStatusReasons')[]): SettingNames =>
  new Set(names)

/** Stored as JSON. */
export const JSON_VALUED_SETTINGS = settingNames(
  'modelOverrides',
  'providers',
  'providerStatus',
  'providerStatusDetails',
)
export const PROVIDER_VALUED_SETTINGS = settingNames(
  'planningProvider',
  'codingProvider',
  'routerProvider',
)
/** What the server alone finds out. */
export const UNSENT_SETTINGS = settingNames(
  'providerStatus',
  'providerStatusDetails',
  'providerStatusReasons',
  'browserApproveStepsOffAt',
)
/** Older servers lack these, and refuse what they don't know. */
export const SERVER_KNOWN_ONLY_SETTINGS = settingNames(
  'limitsEnabled',
  'scheduleNotifyFailed',
  'scheduleNotifySucceeded',
  ...LIMIT_NAMES,
)

/** What the settings hold of providers before the server has told of any model. */
export const PROVIDER_DEFAULTS = {
  providerTypes: PROVIDER_TYPES,
  providerTypeLabels: ofEachProvider(({ label }) => label),
  recommendedModels: ofEachProvider((): readonly string[] => []),
  recommendedPair: ofEachProvider((): readonly string[] => ['', '', '']),
  imageModels: [] as readonly string[],
  imageModelDefault: '',
} as const

const TYPE_BY_ID = new Map<string, ProviderType>(PROVIDER_IDS.map((id) => [id, providerTypeOf(id)]))
const ID_BY_TYPE = new Map<string, ProviderId>(PROVIDER_IDS.map((id) => [providerTypeOf(id), id]))

/** The server writes some types with an underscore. */
export const toUiProviderId = (type: string | null | undefined): string =>
  TYPE_BY_ID.get(type ?? '') ?? type ?? ''
export const toServerProviderId = (type: string | null | undefined): string =>
  ID_BY_TYPE.get(type ?? '') ?? type ?? ''

/** @public for the settings */
export function apiKeySettingFor(type: string): SettingName | null {
  const id = ID_BY_TYPE.get(type)
  return id ? SETTINGS_KEY_MAP[MODEL_PROVIDERS[id].keySetting] : null
}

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

/** The page's settings: each row that the server reported, and what follows from them. */
export interface SettingsRecord
  extends JsonRecord, Partial<ModelCatalog>, Readonly<Partial<Record<SettingName, unknown>>> {
  readonly providerTypes: readonly string[]
  readonly providerTypeLabels: Readonly<Record<string, string>>
  readonly providerStatus: unknown
  readonly providerStatusDetails: unknown
  readonly providerStatusReasons: unknown
  /** The settings that the server keeps, but does nothing with. */
  readonly idle?: readonly string[]
  /** The server's own limits, for those that a person can set. */
  readonly budgetDefaults: Readonly<Record<string, string>>
  readonly defaultModel?: string
  readonly providers: readonly ProviderEntry[]
  /** Whether there is a model to work with, why not, and whose it is. */
  readonly configReady?: boolean
  readonly configError?: string
  readonly providerLabel?: string
}

/** Whether a change of this setting does anything. */
export const isFollowed = ({ idle = [] }: SettingsRecord, name: string): boolean =>
  !idle.includes(name)

/** Settings as somebody changed them. Null asks for the server's default. */
export type SettingsPatch = JsonRecord

function serverText(name: string, value: unknown): string {
  if (typeof value !== 'string') return JSON.stringify(value)
  return PROVIDER_VALUED_SETTINGS.has(name) ? toServerProviderId(value) : value
}

const isMissing = (value: unknown): boolean => value === null || value === undefined

/** What a save has to write: the least, by the server's names and as its texts. */
export function diffSettingsPatch(
  patch: SettingsPatch,
  loaded: JsonRecord,
): Readonly<Record<string, string>> {
  const values: Record<string, string> = {}
  for (const [name, value] of Object.entries(patch)) {
    const key = SERVER_KEY_BY_SETTING.get(name)
    if (key === undefined || UNSENT_SETTINGS.has(name)) continue
    if (isMissing(value) || value === STORED_KEY) continue
    if (SERVER_KNOWN_ONLY_SETTINGS.has(name) && !Object.hasOwn(loaded, name)) continue
    const text = serverText(name, value)
    const isUnchanged = !isMissing(loaded[name]) && text === serverText(name, loaded[name])
    // Another window may have changed whether the agent asks: the last word must count.
    const isAlwaysWritten = name === 'browserApproveSteps' && typeof value === 'boolean'
    if (!isUnchanged || isAlwaysWritten) values[key] = text
  }
  const changesLimit = LIMIT_NAMES.some((name) => (SERVER_KEY_BY_SETTING.get(name) ?? '') in values)
  if (changesLimit && !('limits_enabled' in values) && Object.hasOwn(loaded, 'limitsEnabled')) {
    values['limits_enabled'] = String(patch['limitsEnabled'] ?? loaded['limitsEnabled'])
  }
  return values
}

const masked = (key: unknown): string => (key ? STORED_KEY : '')

/** What the page keeps of a saved change: all but the secrets. */
export function redactCommittedPatch(
  patch: SettingsPatch,
  committedKeys: Iterable<string>,
): SettingsPatch {
  const committed: Record<string, unknown> = {}
  for (const key of committedKeys) {
    const name = settingOfServerKey(key)
    if (name === undefined || !Object.hasOwn(patch, name) || UNSENT_SETTINGS.has(name)) continue
    const value = patch[name]
    if (name.endsWith('ApiKey')) committed[name] = masked(value)
    else if (name === 'providers' && Array.isArray(value)) {
      committed[name] = recordsOf(value).map((entry) => ({
        ...entry,
        apiKey: masked(entry['apiKey']),
      }))
    } else committed[name] = value
  }
  return 'planningModel' in committed
    ? { ...committed, defaultModel: committed['planningModel'] }
    : committed
}
