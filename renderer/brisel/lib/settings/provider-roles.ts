/** The agent plans with one model, writes code with another, and a third decides between them. */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import type { ModelCatalog } from '../models/model-catalog'
import { modelLabel } from '../models/model-names'
import { CUSTOM_MODEL, STALE_MODEL } from '../models/model-options'
import { toUiProviderId } from './settings-model'

export type ModelRole = 'planning' | 'coding' | 'router'

export interface ModelOption {
  readonly id: string
  readonly label: string
}

/** @planned */
export const recommendedModelOptions = (
  recommended: ModelCatalog['recommendedModels'] | undefined,
  provider: string,
  labels?: ModelCatalog['modelLabels'],
): readonly ModelOption[] =>
  (recommended?.[provider] ?? []).map((id) => ({ id, label: modelLabel(id, labels) }))

export const roleModel = (settings: JsonRecord, role: ModelRole): string => {
  if (role === 'planning') return textOf(settings.planningModel) || textOf(settings.defaultModel)
  return textOf(role === 'router' ? settings.routerModel : settings.codingModel)
}

export const roleProvider = (settings: JsonRecord, role: ModelRole): string =>
  toUiProviderId(textOf(settings[`${role}Provider`])) || HOSTED_PROVIDER

type Decisions = JsonRecord | null | undefined

export const showsRouterRole = (routing: Decisions, gate: Decisions): boolean =>
  !isRecord(routing) ||
  gate?.followsRouterPick === true ||
  routing.routerProvider === 'openai-compatible'

/** Whether the hosted decision model may decide here, so that there is something to switch. */
export const showsTavikDecisions = (routing: Decisions, codingProvider: string): boolean =>
  isRecord(routing) &&
  (routing.mode === 'tavik' || routing.mode === 'off' || codingProvider === HOSTED_PROVIDER)

export interface ClassifyToggle {
  readonly shown: boolean
  readonly available: boolean
  readonly checked: boolean
}
export function classifyToggleState(settings: JsonRecord, codingProvider: string): ClassifyToggle {
  const available = codingProvider === HOSTED_PROVIDER
  return {
    shown: typeof settings.tavikClassifyEnabled === 'boolean',
    available,
    checked: available && settings.tavikClassifyEnabled !== false,
  }
}

export interface SavedModel {
  readonly saved: string
  /** What the provider offers. */
  readonly offered: readonly string[] | null | undefined
  /** Whether people may type an id of their own. */
  readonly allowsCustom: boolean
}

const isOffList = ({ saved, offered }: SavedModel): boolean =>
  saved !== '' && !offered?.includes(saved)

/** @param isSubstituted another provider had to stand in, whose models the saved one is not of */
export const roleModelOrDefault = (
  model: SavedModel,
  standard: string,
  isSubstituted = false,
): string => (isSubstituted || (isOffList(model) && !model.allowsCustom) ? standard : model.saved)

const STANDARD_IMAGE_MODEL = 'gpt-image-2.6-flare'

export const imageModelOrDefault = (
  model: string | null | undefined,
  { catalogDefault }: { readonly catalogDefault?: string | null } = {},
): string => model || catalogDefault || STANDARD_IMAGE_MODEL

export interface ModelSelectState {
  readonly savedIsCustom: boolean
  /** The saved model stays in sight, though it is no longer offered. */
  readonly showStalePin: boolean
  readonly inputMode: boolean
  readonly selectValue: string
}

export function modelSelectState(model: SavedModel, forceInput = false): ModelSelectState {
  const savedIsCustom = isOffList(model) && model.allowsCustom
  const showStalePin = isOffList(model) && !model.allowsCustom
  const inputMode = (forceInput || savedIsCustom) && model.allowsCustom
  const selectValue = inputMode ? CUSTOM_MODEL : showStalePin ? STALE_MODEL : model.saved
  return { savedIsCustom, showStalePin, inputMode, selectValue }
}
