/** Keeps a chosen model valid against the list that is offered. */
import { MODEL_ROUTER_ID } from './model-names'

interface Model {
  readonly id: string
  readonly name?: string
}
type Models<Entry> = readonly (Entry | null | undefined)[]

const present = <Entry extends Model>(models: Models<Entry>): readonly Entry[] =>
  models.filter((model): model is Entry => Boolean(model))

/** A chosen model stays in the list after the catalogue has left it out. */
export function withCurrentModel<Entry extends Model>(
  models: Models<Entry> = [],
  currentId = '',
  name = currentId,
): readonly (Entry | Required<Model>)[] {
  const known = present(models)
  const isMissing = currentId !== '' && !known.some(({ id }) => id === currentId)
  return isMissing ? [{ id: currentId, name }, ...known] : known
}

/** @public for comparing models */
export const enabledModels = <Entry extends Model>(
  models: Models<Entry> = [],
  enabled: Readonly<Record<string, boolean>> = {},
): readonly Entry[] => present(models).filter(({ id }) => enabled[id] !== false)

/**
 * What is not offered any more is left to the router.
 * @public for comparing models
 */
export function normalizeModelChoice(id: string, models: Models<Model>): string | null {
  if (id === '') return null
  return present(models).some((model) => model.id === id) ? id : MODEL_ROUTER_ID
}
