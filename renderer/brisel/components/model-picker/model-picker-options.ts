/** The rows of the model pickers, from what the app knows of the models. */
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { buildModelOptions, type ModelOption } from '../../lib/models/model-options'
import type { ModelChoice, ModelMeta } from '../composer/composer-props'

type Models = readonly (ModelChoice | null | undefined)[]

const present = (models: Models): readonly ModelChoice[] =>
  models.filter((model): model is ModelChoice => Boolean(model?.id))

export function buildModelPickerOptions(
  models: Models = [],
  meta: ModelMeta = {},
): readonly ModelOption[] {
  const known = present(models)
  const named = known.flatMap(({ id, name }) => (name ? [[id, name] as const] : []))
  return buildModelOptions({
    ...meta,
    ids: known.map(({ id }) => id),
    modelLabels: Object.fromEntries(named),
    savedId: '',
    allowCustom: false,
    showStale: false,
  })
}

/** The list, led by a model that is in use though it is no longer listed. */
export function ensureModelInList(
  models: Models,
  id: string | null | undefined,
  name: string | undefined = id ?? undefined,
): readonly ModelChoice[] {
  const known = present(models)
  return id && !known.some((model) => model.id === id) ? [{ id, name }, ...known] : known
}

/** What a stored choice means today: a model that is gone leaves it to the router. */
export function resolveChosenModel(id: string | null | undefined, models: Models): string | null {
  if (!id) return null
  return present(models).some((model) => model.id === id) ? id : MODEL_ROUTER_ID
}
