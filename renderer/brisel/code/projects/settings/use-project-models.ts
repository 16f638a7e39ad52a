/*
 * Works out which agent, model and effort the project form shows and which effort it saves. The
 * form's engine decides the model ids, these settle the model, and the model decides the efforts,
 * so the steps depend on each other in that order.
 */
import { textOf } from '../../../../../shared/json'
import { useStore } from '../../../../lib/store'
import {
  effortOptionsFor,
  effortOptionsWithModelDefault,
  MODEL_DEFAULT_EFFORT,
  pickEffort,
} from '../../../lib/models/efforts'
import { settings } from '../../../state/data/settings'
import { useCodeAgentCatalog, useEngineModels } from '../../../state/data/agent-catalog'
import { pickFallbackModel } from '../../../lib/models/pick-fallback-model'
import { useModelOptions } from '../../../components/model-picker/use-model-options'
import type { ProjectForm } from './project-form'

/** Who does tasks where nobody says otherwise. */
export function useUsualAgent() {
  const { codingAgentEngine, codingAgentModel } = useStore(settings)
  // An empty setting counts as missing, too, because of the || operator.
  return {
    engineId: textOf(codingAgentEngine) || 'codex',
    model: textOf(codingAgentModel) || 'gpt',
  }
}

/** The agents and models that a project can name, and what its choice comes to today. */
export function useProjectModels(
  form: ProjectForm,
  projectModel: string | undefined,
  isOn: boolean,
) {
  const { modelEfforts } = useStore(settings)
  const { engines } = useCodeAgentCatalog(isOn)
  const { ids } = useEngineModels(isOn ? form.engineId : '')
  // While no ids are known the form's model is kept as it is, so a list that is still loading
  // cannot replace the choice.
  const model = ids.length > 0 ? pickFallbackModel(form.model, ids, projectModel) : form.model
  const modelOptions = useModelOptions(ids, model)
  const efforts = effortOptionsFor(model, modelEfforts)
  const effort = pickEffort(form.effort, null, efforts)
  // An engine that is not available is still offered if the form names it, so the picker can show
  // its value. effort is for display and falls back to the model default; savedEffort leaves out
  // that fallback, so a missing choice is not saved as if somebody had made it.
  return {
    engineOptions: engines
      .filter(({ id, available }) => available || id === form.engineId)
      .map(({ id, label }) => ({ value: id, label: label || id })),
    model,
    modelOptions,
    effortOptions: efforts && effortOptionsWithModelDefault(efforts),
    effort: effort ?? MODEL_DEFAULT_EFFORT,
    /** Until the levels are known, the saved one holds. */
    savedEffort: modelEfforts ? effort : form.effort,
  }
}
