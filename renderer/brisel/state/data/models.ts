/** The models that the composers offer. */
import { useMemo } from 'react'
import { useStore } from '../../../lib/store'
import type { ModelChoice, ModelMeta } from '../../lib/composer-types'
import { withCurrentModel } from '../../lib/models/model-choice'
import { MODEL_ROUTER_ID, modelLabel } from '../../lib/models/model-names'
import { textOf } from '../../lib/records'
import type { SettingsRecord } from '../../lib/settings/settings-model'
import { newTaskPicks } from '../store/composer'
import { planningModels, refreshModels, settings } from './settings'

export interface OfferedModels {
  readonly models: readonly ModelChoice[]
  readonly modelMeta: ModelMeta
}

export function useOfferedModels(): OfferedModels {
  const known = useStore(settings)
  const { model } = useStore(newTaskPicks)
  return useMemo(() => {
    const nameOf = (id: string) => modelLabel(id, known.modelLabels)
    const listed = planningModels(known).map((id) => ({ id, name: nameOf(id) }))
    // What new tasks start with can be picked, also when the list leaves it out.
    const current = model === MODEL_ROUTER_ID ? '' : model
    return {
      models: withCurrentModel(listed, current, nameOf(current)),
      modelMeta: metaOf(known),
    }
  }, [known, model])
}

const metaOf = (known: SettingsRecord): ModelMeta => ({
  modelProviders: known.modelProviders,
  modelFamilies: known.modelFamilies,
  modelEnabled: known.modelEnabled,
  modelDisabledReasons: known.modelDisabledReasons,
  modelCoveredByTier: known.modelCoveredByTier,
  modelEfforts: known.modelEfforts,
  planningReasoningEffort: textOf(known.planningReasoningEffort) || null,
  onRefresh: () => void refreshModels(),
})
