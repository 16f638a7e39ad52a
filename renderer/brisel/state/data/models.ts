/** The models that the composers offer. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { useMemo } from 'react'
import { textOf } from '../../../../shared/json'
import { useStore } from '../../../lib/store'
import { withCurrentModel } from '../../lib/models/model-choice'
import { HOUSE_MODEL_ID, MODEL_ROUTER_ID, modelLabel } from '../../lib/models/model-names'
import type { SettingsRecord } from '../../lib/settings/settings-model'
import { newTaskPicks } from '../store/composer'
import { planningModels, planningProviderType, settings } from './settings'

export interface OfferedModel {
  readonly id: string
  readonly name: string
}

/** Those of the provider that plans, and what new tasks start with, also when the list leaves it out. */
export function useOfferedModels(): readonly OfferedModel[] {
  const known = useStore(settings)
  const { model } = useStore(newTaskPicks)
  return useMemo(() => offeredModels(known, model), [known, model])
}

/**
 * The model that answers where the person's own provider does, which has nothing to choose from. Null
 * for the hosted service.
 */
export function connectedModel(known: SettingsRecord): string | null {
  if (planningProviderType(known) === HOSTED_PROVIDER) return null
  const chosen = textOf(known.planningModel)
  // The hosted model stands there until another one was picked.
  return chosen !== '' && chosen !== HOUSE_MODEL_ID ? chosen : (planningModels(known)[0] ?? null)
}

function offeredModels(known: SettingsRecord, picked: string): readonly OfferedModel[] {
  // Whoever runs a model knows it by its id.
  const isOwnServer = planningProviderType(known) === 'openai-compatible'
  const nameOf = (id: string) =>
    isOwnServer ? (known.modelLabels?.[id] ?? id) : modelLabel(id, known.modelLabels)
  const listed = planningModels(known).map((id) => ({ id, name: nameOf(id) }))
  const current = picked === MODEL_ROUTER_ID ? (connectedModel(known) ?? '') : picked
  return withCurrentModel(listed, current, nameOf(current))
}
