/** Which provider and model have a role: as stored, as shown, and as a choice changes it. */
import { asRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { effortOptionsFor, resolveEffort } from '../models/efforts'
import { isModelDisabled } from '../models/model-options'
import { saidOf } from '../records'
import {
  CUSTOM,
  MODEL_ROLES,
  configuredProviders,
  defaultProviderType,
  listedProviders,
  roleSettings,
} from './provider-entries'
import { roleModel, roleModelOrDefault, roleProvider, type ModelRole } from './provider-roles'
import { toUiProviderId, type SettingsPatch, type SettingsRecord } from './settings-model'

/** Where the server's proposals name the model for a role. */
const PAIR_PLACES = { planning: 0, coding: 1, router: 2 } as const

const proposedModel = (
  { recommendedPair }: SettingsRecord,
  provider: string,
  role: ModelRole,
): string => {
  const pair = recommendedPair?.[provider]
  return pair?.[PAIR_PLACES[role]] || pair?.[PAIR_PLACES.coding] || ''
}

export interface RoleRow {
  /** Who answers. The stored provider may have lost its key, and another one stands in. */
  readonly provider: string
  readonly offered: readonly string[]
  /** Whether people may type an id of their own. */
  readonly allowsCustom: boolean
  readonly model: string
  /** Empty where the model has no levels. */
  readonly effort: string
}

/** What a picker tells of each model that it offers. */
export const modelFacts = (settings: SettingsRecord) => ({
  modelEnabled: settings.modelEnabled,
  modelLabels: settings.modelLabels,
  modelProviders: settings.modelProviders,
  modelFamilies: settings.modelFamilies,
  modelDisabledReasons: settings.modelDisabledReasons,
  modelCoveredByTier: settings.modelCoveredByTier,
  modelEfforts: settings.modelEfforts,
})

const NO_MODELS: readonly string[] = []

export function roleRow(settings: SettingsRecord, role: ModelRole): RoleRow {
  const stored = roleProvider(settings, role)
  const configured = configuredProviders(settings).map(({ type }) => type)
  // Models that are there for practice answer nothing once there are others.
  const standIn =
    stored === HOSTED_PROVIDER && configured.find((type) => type === settings.hostedStandIn)
  const isUsable = !standIn && configured.includes(stored)
  const provider = standIn || (isUsable ? stored : defaultProviderType(listedProviders(settings)))
  const standard = proposedModel(settings, provider, role)
  const offered = settings.recommendedModels?.[provider] ?? NO_MODELS
  const allowsCustom = provider !== HOSTED_PROVIDER
  const saved = roleModel(settings, role) || standard
  const model = roleModelOrDefault({ saved, offered, allowsCustom }, standard, !isUsable)
  const levels = effortOptionsFor(model, settings.modelEfforts)
  const chosen = role === 'router' ? '' : textOf(settings[`${role}ReasoningEffort`])
  const effort = resolveEffort(chosen, null, levels) ?? levels?.levels[0] ?? ''
  return { provider, offered, allowsCustom, model, effort }
}

/** What somebody's choice changes. The new model thinks as hard as it does by itself. */
export const chosenForRole = (
  settings: JsonRecord,
  role: ModelRole,
  provider: string,
  model: string,
): SettingsPatch => {
  const providerType = toUiProviderId(provider) || HOSTED_PROVIDER
  const before = asRecord(settings['modelOverrides'])
  return {
    ...roleSettings(role, providerType, model || null),
    modelOverrides: { ...before, [role]: { providerType, model: model || null } },
    modelMode: 'custom',
    ...(role !== 'router' && { [`${role}ReasoningEffort`]: '' }),
  }
}

/** The model to begin with at another provider: the best one that is not switched off. */
export function firstModelOf(settings: SettingsRecord, role: ModelRole, provider: string): string {
  const offered = settings.recommendedModels?.[provider] ?? NO_MODELS
  const candidates = [proposedModel(settings, provider, role), ...offered].filter(Boolean)
  const open = candidates.find((id) => !isModelDisabled(settings.modelEnabled, id))
  return open ?? candidates[0] ?? ''
}

/** Until somebody chooses for themselves, no role stays with a provider that has no key. */
export function alignRoleProviders(settings: SettingsRecord): SettingsRecord {
  if (settings.modelMode === 'custom') return settings
  const usable = configuredProviders(settings)
  const standard = defaultProviderType(listedProviders(settings))
  return MODEL_ROLES.reduce((aligned, role) => {
    const provider = roleProvider(settings, role)
    const stays = provider === standard || usable.some(({ type }) => type === provider)
    return stays ? aligned : { ...aligned, ...roleSettings(role, standard, null) }
  }, settings)
}

/** What people call a provider. A model server of their own has the name that they gave it. */
export function providerLabel(settings: SettingsRecord, type: string): string {
  const own = type === CUSTOM && listedProviders(settings).find((entry) => entry.type === type)
  return (own && textOf(own.name).trim()) || saidOf(settings.providerTypeLabels[type] ?? type)
}

/** What people call the provider that the server means by this name. */
export const providerCalled = (settings: SettingsRecord, label: unknown): string =>
  label === settings.providerTypeLabels[CUSTOM] ? providerLabel(settings, CUSTOM) : saidOf(label)

/** Whose key a failed answer speaks of: by the name that the server gives, else by the model. */
export function refusedProvider(
  settings: SettingsRecord,
  label: string | null | undefined,
  model: string | null | undefined,
): string {
  const usable = configuredProviders(settings).map(({ type }) => type)
  const isNamed = (type: string) =>
    [providerLabel(settings, type), settings.providerTypeLabels[type]].includes(label ?? '')
  const ofModel = toUiProviderId(textOf(settings.modelProviders?.[model ?? '']))
  return (
    usable.find(isNamed) ??
    usable.find((type) => type === ofModel) ??
    roleRow(settings, 'planning').provider
  )
}
