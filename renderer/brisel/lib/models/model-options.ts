/** The rows of a model picker. */
import type { ReactNode } from 'react'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import type { PlanTier } from '../../../lib/hosted/plan-tiers'
import type { ModelCatalog } from './model-catalog'
import { latestFamilyHeads, modelFamilyOrder, modelLabel } from './model-names'

/** The saved model is no longer offered. */
export const STALE_MODEL = '__stale__'
/** The person types the id of a model. */
export const CUSTOM_MODEL = '__custom__'

export interface ModelOption extends ModelRestriction {
  /** The model's id, or a value that stands for something else. */
  readonly value: string
  readonly label: string
  readonly coveredByTier?: PlanTier
  /** Shown in brackets after the label. */
  readonly note?: string
  readonly provider?: string
  /** Instead of the maker that the name tells of. */
  readonly maker?: string
  readonly pin?: 'top' | 'bottom'
  readonly action?: ReactNode
  readonly icon?: ReactNode
}

export interface ModelRestriction {
  readonly disabled?: boolean
  readonly locked?: boolean
  readonly tierLocked?: boolean
  /**
   * Left out when the covering plan is unknown or is not one of these two.
   */
  readonly requiredTier?: 'plus' | 'pro'
  readonly restricted?: boolean
  readonly budgetReached?: boolean
  /** A short text at the row's end. */
  readonly tag?: string
  /** Shown when the row is pointed at. */
  readonly title?: string
}

/**
 * A model counts as switched off just when the map holds false for it. A missing map or a missing
 * entry leaves it available.
 */
export const isModelDisabled = (
  enabled: ModelCatalog['modelEnabled'] | null | undefined,
  id: string,
): boolean => Boolean(enabled && Object.hasOwn(enabled, id) && enabled[id] === false)

/** Why a switched-off model cannot be picked. Nothing for all others. */
export function modelRowRestriction(
  enabled: ModelCatalog['modelEnabled'] | null | undefined,
  reasons: ModelCatalog['modelDisabledReasons'] | null | undefined,
  id: string,
  coveredByTier?: ModelCatalog['modelCoveredByTier'] | null,
): ModelRestriction {
  // The switch decides before the reason does, so a reason left over for a model that is on has no
  // effect.
  if (!isModelDisabled(enabled, id)) return {}
  const t = sharedTranslator('projects')
  switch (reasons?.[id]) {
    case 'model_not_in_tier': {
      const tier = coveredByTier?.[id]
      // A model may be switched off for its tier although the free plan is named as covering it.
      // No plan can then be named as required, and the tag is asked for with "other", which reads
      // "Needs upgrade" in English.
      const requiredTier = tier === 'plus' || tier === 'pro' ? tier : undefined
      return {
        disabled: true,
        locked: true,
        tierLocked: true,
        ...(requiredTier && { requiredTier }),
        tag: t('messages.modelCatalog.notInTier.tag', { tier: requiredTier ?? 'other' }),
        title: t('messages.modelCatalog.notInTier.title'),
      }
    }
    case 'model_restricted':
      return {
        disabled: true,
        restricted: true,
        tag: t('messages.modelCatalog.restricted.tag'),
        title: t('messages.modelCatalog.restricted.title'),
      }
    case 'budget_exceeded':
      return {
        disabled: true,
        budgetReached: true,
        tag: t('messages.modelCatalog.budgetReached.tag'),
        title: t('messages.modelCatalog.budgetReached.title'),
      }
    case 'wallet_empty':
    case 'included_allowance_exhausted':
    case 'window_allowance_exhausted':
    // A switched-off model without a known reason is shown as needing credits. Unknown reasons end
    // up here too, since mergeModelCatalog drops them while reading the answer.
    case undefined:
      return { disabled: true, locked: true, tag: t('messages.modelCatalog.needsCredits') }
  }
}

type ModelMeta = Pick<
  ModelCatalog,
  'modelProviders' | 'modelFamilies' | 'modelDisabledReasons' | 'modelCoveredByTier'
>

/**
 * Whether the saved model is stale is for the caller to say through showStale. It is not worked
 * out from savedId and ids here, and savedId serves just to name the stale row.
 */
export interface ModelRole extends Partial<ModelMeta> {
  /** The saved model. */
  readonly savedId: string
  readonly ids: readonly string[]
  readonly allowCustom: boolean
  readonly showStale: boolean
  readonly modelEnabled?: ModelCatalog['modelEnabled']
  readonly modelLabels?: ModelCatalog['modelLabels']
}

/** The rows for one role that a model has in the settings. */
export function buildModelOptions(role: ModelRole): readonly ModelOption[] {
  const { savedId, ids, allowCustom, showStale, modelFamilies, modelLabels } = role
  const t = sharedTranslator('projects')
  const latest = latestFamilyHeads(ids, modelFamilies)
  const note = { note: t('messages.settingsTransform.latestNote') }
  // The note goes to a model that stands before an older one in this list. A model that is alone
  // of its family gets none, even if it is the newest.
  const rows = modelFamilyOrder(ids, modelFamilies).map((id) => ({
    ...modelRow(id, role),
    ...(latest.has(id) && note),
  }))
  // The saved value may carry the prefix "latest:", which is no part of the id and must go before
  // a name is looked up: "latest:gpt-4" is shown as GPT-4. The row is disabled because it tells
  // what was saved and is no choice.
  const stale: ModelOption = {
    value: STALE_MODEL,
    label: t('messages.settingsTransform.staleModel', {
      model: modelLabel(savedId.replace(/^latest:/, ''), modelLabels),
    }),
    disabled: true,
    pin: 'top',
  }
  const custom: ModelOption = {
    value: CUSTOM_MODEL,
    label: t('messages.settingsTransform.otherModel'),
    pin: 'bottom',
  }
  // The stale row goes first and the custom one last, in agreement with their pins.
  return [...(showStale ? [stale] : []), ...rows, ...(allowCustom ? [custom] : [])]
}

function modelRow(id: string, role: ModelRole): ModelOption {
  const { modelEnabled, modelLabels, modelDisabledReasons, modelCoveredByTier } = role
  const coveredByTier = modelCoveredByTier?.[id]
  const provider = role.modelProviders?.[id]
  // For a model that is on, the restriction is empty and disabled stays false; for one that is
  // off, both say true. The covering plan is added to available models as well, and absent values
  // leave no key behind.
  return {
    value: id,
    label: modelLabel(id, modelLabels),
    disabled: isModelDisabled(modelEnabled, id),
    ...modelRowRestriction(modelEnabled, modelDisabledReasons, id, modelCoveredByTier),
    ...(coveredByTier && { coveredByTier }),
    ...(provider && { provider }),
  }
}

/** Says what the model that is picked for routing is used for. */
export function routerSubtitle(
  gate: JsonRecord | null | undefined,
  providerType = '',
  providerLabels: Readonly<Record<string, string>> = {},
): string {
  const t = sharedTranslator('projects')
  // Without a gate there is nothing to tell about its model, so the older wording is used.
  if (!gate) return t('messages.settingsTransform.routerSubtitle.legacy')
  const id = textOf(gate.model)
  const gateProvider = textOf(gate.provider)
  // The missing model must be handled before followsRouterPick is looked at by itself. A gate that
  // follows the pick but has no model yet is off, and would otherwise be described as running.
  if (id === '') {
    return gate.followsRouterPick
      ? t('messages.settingsTransform.routerSubtitle.gateOffUntilPicked')
      : t('messages.settingsTransform.routerSubtitle.gateOffNoModel')
  }
  if (gate.followsRouterPick) return t('messages.settingsTransform.routerSubtitle.followsPick')
  const model = modelLabel(id)
  // The provider is named just where it differs from the one being set up. With openai as
  // providerType, a gate on o3 from gemini reads "o3 (Gemini)", and one from openai reads plain
  // "o3".
  if (gateProvider === '' || gateProvider === providerType) {
    return t('messages.settingsTransform.routerSubtitle.gateRunsOn', { model })
  }
  // A provider without a label is shown by its id.
  const provider = providerLabels[gateProvider] ?? gateProvider
  return t('messages.settingsTransform.routerSubtitle.gateRunsOnWithProvider', { model, provider })
}
