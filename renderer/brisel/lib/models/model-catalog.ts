/** The models that a person may pick, as the local server knows them. */
import { asList, asText, isRecord, isText, type JsonRecord } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { planTierOrNull, type PlanTier } from '../../../lib/hosted/plan-tiers'

/** Why a model is switched off for an account. */
export const RESTRICTION_REASONS = [
  'model_restricted',
  'budget_exceeded',
  'wallet_empty',
  'included_allowance_exhausted',
  'model_not_in_tier',
  'window_allowance_exhausted',
] as const
export type ModelRestrictionReason = (typeof RESTRICTION_REASONS)[number]

type ByModel<Value> = Readonly<Record<string, Value>>
type ByProvider<Value> = Readonly<Record<string, Value>>

export interface ModelCatalog {
  /** In the order in which they are shown. */
  readonly recommendedModels: ByProvider<readonly string[]>
  /** For planning, coding and routing. */
  readonly recommendedPair: ByProvider<readonly string[]>
  /** The provider that answers for the hosted models, where those are there for practice. Mostly empty. */
  readonly hostedStandIn: string
  /** A stored copy of the hosted list stands in until the live one comes. */
  readonly quorlCatalog: 'live' | 'stored'
  readonly imageModels: readonly string[]
  readonly imageModelDefault: string
  readonly modelEfforts: ByModel<unknown>
  readonly modelEnabled: ByModel<boolean>
  readonly modelDisabledReasons: ByModel<ModelRestrictionReason>
  /** The lowest plan whose allowance covers the model. */
  readonly modelCoveredByTier: ByModel<PlanTier>
  readonly modelLabels: ByModel<string>
  readonly modelProviders: ByModel<string>
  /** The newest model of each one's family. That one names itself. */
  readonly modelFamilies: ByModel<string>
  /** Where it is decided whether a message needs the agent. */
  readonly gate: JsonRecord | null
  readonly routing: JsonRecord | null
}

/** What people have seen keeps its order, and what is new comes last. */
export const mergeKeepingOrder = (
  seen: readonly string[],
  offered: readonly string[],
): readonly string[] => [
  ...seen.filter((id) => offered.includes(id)),
  ...offered.filter((id) => !seen.includes(id)),
]

const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean'
const isReason = (value: unknown): value is ModelRestrictionReason =>
  RESTRICTION_REASONS.some((reason) => reason === value)
const isTier = (value: unknown): value is PlanTier => planTierOrNull(value) !== null
const isList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.length > 0 && value.every((entry) => typeof entry === 'string')

/** The entries of an answered map that hold what they should. */
function readMap<Value>(
  answered: unknown,
  fits: (value: unknown) => value is Value,
): Readonly<Record<string, Value>> {
  const entries = isRecord(answered) ? Object.entries(answered) : []
  return Object.fromEntries(entries.filter((entry): entry is [string, Value] => fits(entry[1])))
}

/** An answer that leaves a map out, or sends it empty, has nothing to say of it. */
function mapOr<Value>(
  answered: unknown,
  current: Readonly<Record<string, Value>> | undefined,
  fits: (value: unknown) => value is Value,
): Readonly<Record<string, Value>> {
  const read = readMap(answered, fits)
  return Object.keys(read).length > 0 ? read : (current ?? {})
}

/**
 * The catalogue after the server's answer. Null when that is no answer at all.
 * @param options `keepOrder`: the lists are on screen, so they must not reshuffle
 */
export function mergeModelCatalog(
  current: Partial<ModelCatalog> | null | undefined,
  answer: unknown,
  { keepOrder = false }: { readonly keepOrder?: boolean } = {},
): ModelCatalog | null {
  if (!isRecord(answer)) return null
  const known = current ?? {}
  const merged = (seen: readonly string[] | undefined, offered: readonly string[]) =>
    keepOrder && seen ? mergeKeepingOrder(seen, offered) : offered

  const offered = readMap(answer.recommendedModels, isList)
  const images = readImages(known, answer, offered[HOSTED_PROVIDER] !== undefined, merged)
  const lists = Object.entries(offered).map(([provider, ids]) => [
    provider,
    merged(known.recommendedModels?.[provider], ids),
  ])
  const recommended: ModelCatalog['recommendedModels'] = {
    ...known.recommendedModels,
    ...Object.fromEntries(lists),
  }
  const hostedState = offered[HOSTED_PROVIDER] ? answer.quorlCatalog : known.quorlCatalog
  const answersEnabled = Object.keys(readMap(answer.modelEnabled, isBoolean)).length > 0
  return {
    ...images,
    recommendedModels: withoutImages(recommended, images.imageModels),
    recommendedPair: { ...known.recommendedPair, ...readMap(answer.recommendedPair, isList) },
    hostedStandIn: asText(answer.hostedStandIn),
    quorlCatalog: hostedState === 'stored' ? 'stored' : 'live',
    modelEfforts: { ...known.modelEfforts, ...readMap(answer.modelEfforts, isRecord) },
    modelEnabled: mapOr(answer.modelEnabled, known.modelEnabled, isBoolean),
    // Reasons belong to the list of what is switched off, and change only with it.
    modelDisabledReasons: answersEnabled
      ? readMap(answer.modelDisabledReasons, isReason)
      : (known.modelDisabledReasons ?? {}),
    modelCoveredByTier: mapOr(answer.modelCoveredByTier, known.modelCoveredByTier, isTier),
    modelLabels: mapOr(answer.modelLabels, known.modelLabels, isText),
    modelProviders: mapOr(answer.modelProviders, known.modelProviders, isText),
    modelFamilies: mapOr(answer.modelFamilies, known.modelFamilies, isText),
    gate: isRecord(answer.gate) ? answer.gate : (known.gate ?? null),
    routing: isRecord(answer.routing) ? answer.routing : (known.routing ?? null),
  }
}

/** An empty list of image models counts only from a server that has the hosted models at hand. */
function readImages(
  known: Partial<ModelCatalog>,
  answer: JsonRecord,
  hasHosted: boolean,
  merged: (seen: readonly string[] | undefined, offered: readonly string[]) => readonly string[],
): Pick<ModelCatalog, 'imageModels' | 'imageModelDefault'> {
  const { imageModels: list, imageModelDefault: standard } = answer
  const offered = asList(list).filter(isText)
  const isAuthoritative = offered.length > 0 || (hasHosted && Array.isArray(list))
  const kept = isAuthoritative ? {} : known
  return {
    imageModels: offered.length > 0 ? merged(known.imageModels, offered) : (kept.imageModels ?? []),
    imageModelDefault: isText(standard) ? standard : (kept.imageModelDefault ?? ''),
  }
}

function withoutImages(
  lists: ModelCatalog['recommendedModels'],
  images: readonly string[],
): ModelCatalog['recommendedModels'] {
  if (images.length === 0) return lists
  const rest = Object.entries(lists).map(([provider, ids]) => [
    provider,
    ids.filter((id) => !images.includes(id)),
  ])
  return Object.fromEntries(rest)
}
