/** The list of model providers, and what a change of it means for the other settings. */
import { asRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { endpointHost } from '../../../../shared/hosted/quorl-endpoint'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { PROVIDER_TYPES, type ProviderType } from '../../../../shared/model-providers'
import { HOSTED_API_URL } from '../../../lib/hosted/hosted-links'
import { roleProvider, type ModelRole } from './provider-roles'
import {
  STORED_KEY,
  apiKeySettingFor,
  type ProviderEntry,
  type SettingsPatch,
} from './settings-model'

export const CUSTOM = 'openai-compatible'

export const MODEL_ROLES = ['planning', 'coding', 'router'] as const satisfies readonly ModelRole[]

export const newProviderEntry = (type: string): ProviderEntry => ({
  type,
  apiKey: '',
  isDefault: false,
  ...(type === CUSTOM && { baseUrl: '' }),
  ...(type === HOSTED_PROVIDER && {
    quorlUrl: HOSTED_API_URL,
    quorlZoraName: '',
    quorlDatasource: '',
    quorlDatasourceEngine: '',
    quorlSslVerify: true,
  }),
})

/** The latest entry of each type, where the type first stood. */
export const dedupeProvidersByType = (
  entries: readonly ProviderEntry[],
): readonly ProviderEntry[] => [...new Map(entries.map((entry) => [entry.type, entry])).values()]

/** The stored list as people see it: the hosted service always stands there. */
export function listedProviders(settings: JsonRecord): readonly ProviderEntry[] {
  const stored = recordsOf(settings['providers']) as readonly ProviderEntry[]
  return stored.some(({ type }) => type === HOSTED_PROVIDER)
    ? stored
    : [newProviderEntry(HOSTED_PROVIDER), ...stored]
}

/** A model server of one's own may need no key. */
export const isProviderConfigured = (entry: ProviderEntry | undefined): boolean =>
  textOf(entry?.type === CUSTOM ? entry.baseUrl : entry?.apiKey).trim() !== ''

export const configuredProviders = (settings: JsonRecord): readonly ProviderEntry[] =>
  listedProviders(settings).filter(isProviderConfigured)

/** Who answers where nobody, or nobody usable, was chosen. */
export function defaultProviderType(entries: readonly ProviderEntry[]): string {
  const configured = entries.filter(isProviderConfigured)
  return (
    configured.find(({ type }) => type === HOSTED_PROVIDER)?.type ??
    configured[0]?.type ??
    HOSTED_PROVIDER
  )
}

export const missingProviders = (entries: readonly ProviderEntry[]): readonly ProviderType[] =>
  PROVIDER_TYPES.filter((type) => !entries.some((entry) => entry.type === type))

export const isNameMissing = (entries: readonly ProviderEntry[]): boolean =>
  entries.some((entry) => entry.type === CUSTOM && textOf(entry.name).trim() === '')

/** What a person can change in a provider's entry. */
export type ProviderField = 'apiKey' | 'baseUrl' | 'name'

/** A server that is called by its address goes on being called so. */
const renamed = (entry: ProviderEntry, field: ProviderField, value: string) =>
  field === 'baseUrl' && entry.name && entry.name === endpointHost(entry.baseUrl ?? '')
    ? { name: endpointHost(value) || entry.name }
    : {}

export function changedProvider(
  settings: JsonRecord,
  type: string,
  field: ProviderField,
  value: string,
): SettingsPatch {
  const entries = listedProviders(settings).map((entry) =>
    entry.type === type ? { ...entry, [field]: value, ...renamed(entry, field, value) } : entry,
  )
  const keySetting = apiKeySettingFor(type)
  const isKey = field === 'apiKey' && value !== STORED_KEY && keySetting !== null
  return {
    providers: dedupeProvidersByType(entries),
    ...(isKey && { [keySetting]: value }),
    ...(field === 'baseUrl' && type === CUSTOM && { openaiBaseUrl: value }),
  }
}

export function addedProvider(settings: JsonRecord, type: string): SettingsPatch {
  const entries = listedProviders(settings)
  if (entries.some((entry) => entry.type === type)) return {}
  return { providers: dedupeProvidersByType([...entries, newProviderEntry(type)]) }
}

/** Takes a provider away, and moves what it did to the hosted service. */
export function removedProvider(settings: JsonRecord, type: string): SettingsPatch {
  if (type === HOSTED_PROVIDER) return {}
  const isCustomMode = settings['modelMode'] === 'custom'
  const before = asRecord(settings['modelOverrides'])
  const patch: Record<string, unknown> = {}
  const overrides: Record<string, unknown> = {}
  for (const role of MODEL_ROLES) {
    if (roleProvider(settings, role) === type) {
      Object.assign(patch, roleSettings(role, HOSTED_PROVIDER, null))
      overrides[role] = { providerType: HOSTED_PROVIDER, model: null }
    } else if (isCustomMode && before[role]) overrides[role] = before[role]
  }
  const keySetting = apiKeySettingFor(type)
  return {
    ...patch,
    ...(keySetting && { [keySetting]: '' }),
    // Many such servers need no key, and would go on answering.
    ...(type === CUSTOM && { openaiBaseUrl: '' }),
    modelOverrides: overrides,
    providers: dedupeProvidersByType(
      listedProviders(settings).filter((entry) => entry.type !== type),
    ),
  }
}

/** The settings that say who has a role. */
export const roleSettings = (
  role: ModelRole,
  provider: string,
  model: string | null,
): SettingsPatch => ({
  [`${role}Provider`]: provider,
  [`${role}Model`]: model,
  ...(role === 'planning' && { defaultModel: model }),
})
