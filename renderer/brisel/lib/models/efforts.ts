/** How hard a model thinks, where it lets people choose. */
import { isRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import type { ModelCatalog } from './model-catalog'

/**
 * `levels` has at least one entry when it comes from `effortOptionsFor`.
 */
export interface EffortOptions {
  readonly levels: readonly string[]
  readonly modelDefault: string | null
}

/** Stands for no choice: the turn is sent without an effort. */
export const MODEL_DEFAULT_EFFORT = '__model_default__'

/**
 * Null means that the model offers no choice: it is not listed, its entry has no list of efforts,
 * or nothing usable is left in that list.
 */
export function effortOptionsFor(
  modelId: string,
  modelEfforts: ModelCatalog['modelEfforts'] | null | undefined,
): EffortOptions | null {
  // Only the object's own keys count, so an id such as "constructor" does not find something
  // inherited.
  const entry = modelEfforts && Object.hasOwn(modelEfforts, modelId) ? modelEfforts[modelId] : null
  if (!isRecord(entry) || !Array.isArray(entry.efforts)) return null
  const levels = entry.efforts.map(textOf).filter(Boolean)
  // A default that is not among the levels is dropped, so it can't be offered or sent.
  const modelDefault = levels.find((level) => level === entry.default) ?? null
  return levels.length > 0 ? { levels, modelDefault } : null
}

type Level = string | null | undefined

/** The level that was chosen, else the fallback, as far as the model knows them. */
export const pickEffort = (
  explicit: Level,
  fallback: Level,
  options: EffortOptions | null,
): string | null =>
  [explicit, fallback].find((level) => level && options?.levels.includes(level)) ?? null

/**
 * Goes on to the model's default where `pickEffort` gives up. With levels "low" and "high" and the
 * default "high", an explicit "max" with fallback "low" gives "low"; without that fallback it
 * gives "high".
 */
export const resolveEffort = (
  explicit: Level,
  fallback: Level,
  options: EffortOptions | null,
): string | null => pickEffort(explicit, fallback, options) ?? options?.modelDefault ?? null

/**
 * Levels with a translated name. Others are shown with a capital first letter, so "turbo" reads
 * "Turbo".
 */
const NAMED_LEVELS = [
  'none',
  'minimal',
  'low',
  'medium',
  'high',
  'xhigh',
  'max',
  'fast',
  'slow',
] as const

export function reasoningLevelLabel(level: string): string {
  const named = NAMED_LEVELS.find((known) => known === level)
  return named
    ? sharedTranslator('code')(`reasoning.levels.${named}`)
    : level.charAt(0).toUpperCase() + level.slice(1)
}

export interface EffortOption {
  readonly value: string
  readonly label: string
  /** What the closed select shows. */
  readonly triggerLabel?: string
  readonly description?: string
}

function levelOption(value: string): EffortOption {
  const label = reasoningLevelLabel(value)
  const triggerLabel = sharedTranslator('code')('reasoning.levelEffort', { level: label })
  return { value, label, triggerLabel }
}

export function effortLevelOptions(
  { levels, modelDefault }: EffortOptions,
  projectDefault?: Level,
): readonly EffortOption[] {
  const t = sharedTranslator('code')
  // The project's note is spread last, so a level that is the default of both is described as the
  // project's.
  return levels.map((level) => ({
    ...levelOption(level),
    ...(level === modelDefault && { description: t('reasoning.modelDefault') }),
    ...(level === projectDefault && { description: t('reasoning.projectDefault') }),
  }))
}

/** @planned */
export function effortOptionsWithDefault(levels: readonly string[]): readonly EffortOption[] {
  const t = sharedTranslator('code')
  const standard = {
    value: MODEL_DEFAULT_EFFORT,
    label: t('reasoning.default'),
    triggerLabel: t('reasoning.defaultEffort'),
  }
  // The entry for no choice comes first, then the levels in the order they were given.
  return [standard, ...levels.map(levelOption)]
}

/**
 * The first entry says in its description which level the model takes by itself, if that is known.
 * The levels carry no `triggerLabel` here, unlike those of `levelOption`.
 */
export function effortOptionsWithModelDefault({
  levels,
  modelDefault,
}: EffortOptions): readonly EffortOption[] {
  const standard = {
    value: MODEL_DEFAULT_EFFORT,
    label: sharedTranslator('code')('reasoning.modelDefault'),
    ...(modelDefault && { description: reasoningLevelLabel(modelDefault) }),
  }
  const options = levels.map((value) => ({ value, label: reasoningLevelLabel(value) }))
  return [standard, ...options]
}
