/** The rows of the model pickers, from what the app knows of the models. */
import { buildModelOptions, type ModelOption } from '../../lib/models/model-options'
import type { ModelChoice, ModelMeta } from '../../lib/composer-types'

export function buildModelPickerOptions(
  models: readonly (ModelChoice | null | undefined)[] = [],
  meta: ModelMeta = {},
): readonly ModelOption[] {
  const known = models.filter((model): model is ModelChoice => Boolean(model?.id))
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
