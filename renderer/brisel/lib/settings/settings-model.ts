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
  type ProviderId,
  type ProviderType,
} from '../../../../shared/model-providers'
import { STORED_KEY, settingKeys, settingText, type SettingKey } from '../../../../shared/settings'
import type { ModelCatalog } from '../models/model-catalog'
import { LIMIT_NAMES } from './limits'

export { STORED_KEY }

type Camel<Key extends string> = Key extends `${infer First}_${infer Rest}`
  ? `${First}${Capitalize<Camel<Rest>>}`
  : Key
type NameOf<Key extends SettingKey> = Key extends 'providers_json' ? 'providers' : Camel<Key>
export type SettingName = NameOf<SettingKey>

const nameOf = (key: SettingKey) =>
  key === 'providers_json'
    ? 'providers'
    : key.replaceAll(/_(.)/g, (_, letter: string) => letter.toUpperCase())

/** From the server's name of a setting to the page's. */
export const SETTINGS_KEY_MAP = Object.fromEntries(
  settingKeys().map((key) => [key, nameOf(key)]),
) as { readonly [Key in SettingKey]: NameOf<Key> }

export const SETTING_BY_SERVER_KEY: ReadonlyMap<string, SettingName> = new Map(
  Object.entries(SETTINGS_KEY_MAP),
)
export const SERVER_KEY_BY_SETTING: ReadonlyMap<string, string> = new Map(
  Object.entries(SETTINGS_KEY_MAP).map(([key, name]) => [name, key]),
)

type SettingNames = ReadonlySet<string>
const namesOf = (keys: readonly SettingKey[]): SettingNames =>
  new Set(keys.map((key) => SETTINGS_KEY_MAP[key]))

export const JSON_VALUED_SETTINGS = namesOf(settingKeys(({ kind }) => kind === 'json'))
export const PROVIDER_VALUED_SETTINGS = namesOf(settingKeys(({ kind }) => kind === 'provider'))
/** What the server alone finds out. */
export const UNSENT_SETTINGS: SettingNames = new Set([
  ...namesOf(settingKeys(({ isFoundOut }) => isFoundOut === true)),
  'providerStatusReasons',
])
/** Older servers lack these, and refuse what they don't know. */
export const SERVER_KNOWN_ONLY_SETTINGS = namesOf(settingKeys(({ isLater }) => isLater === true))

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
  const text = settingText(value)
  return PROVIDER_VALUED_SETTINGS.has(name) ? toServerProviderId(text) : text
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
    const name = SETTING_BY_SERVER_KEY.get(key)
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
