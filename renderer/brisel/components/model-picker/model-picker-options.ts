/** The rows of the model pickers, from what the app knows of the models. */
import { buildModelOptions, type ModelOption } from '../../lib/models/model-options'
import type { ModelCatalog } from '../../lib/models/model-catalog'

interface Model {
  readonly id: string
  readonly name?: string
}

type ModelMeta = Partial<
  Pick<
    ModelCatalog,
    | 'modelProviders'
    | 'modelFamilies'
    | 'modelEnabled'
    | 'modelDisabledReasons'
    | 'modelCoveredByTier'
  >
>

export function buildModelPickerOptions(
  models: readonly (Model | null | undefined)[] = [],
  meta: ModelMeta = {},
): readonly ModelOption[] {
  const known = models.filter((model): model is Model => Boolean(model?.id))
  const named = known.flatMap(({ id, name }) => (name ? [[id, name] as const] : []))
  const { modelProviders, modelFamilies, modelEnabled, modelDisabledReasons, modelCoveredByTier } =
    meta
  return buildModelOptions({
    modelProviders,
    modelFamilies,
    modelEnabled,
    modelDisabledReasons,
    modelCoveredByTier,
    ids: known.map(({ id }) => id),
    modelLabels: Object.fromEntries(named),
    savedId: '',
    allowCustom: false,
    showStale: false,
  })
}
