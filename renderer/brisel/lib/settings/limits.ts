/** The bounds of what the agent may spend on one turn. */
import { formatNumber } from '../../../lib/i18n'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { SETTINGS } from '../../../../shared/settings'

export interface LimitSpec {
  readonly min: number
  /** Stands for no limit. */
  readonly max: number
  readonly fallback: number
  /** What the fallback was before the server named its own. */
  readonly restoreFallback?: number
  /** People see the value divided by it. */
  readonly unitDivisor?: number
}

export const LIMIT_SPECS = {
  maxToolRounds: { min: 5, max: 500, fallback: Number(SETTINGS.max_tool_rounds.usual) },
  maxContinuations: { min: 0, max: 25, fallback: Number(SETTINGS.max_continuations.usual) },
  maxTurnTokens: {
    min: 750_000,
    max: 50_000_000,
    fallback: Number(SETTINGS.max_turn_tokens.usual),
    unitDivisor: 1_000_000,
  },
} as const satisfies Readonly<Record<string, LimitSpec>>

export type LimitName = keyof typeof LIMIT_SPECS
export const LIMIT_NAMES = Object.keys(LIMIT_SPECS) as readonly LimitName[]

/** As settings and fields hold it. */
export type LimitValue = string | number | null | undefined

const isBlank = (value: unknown): boolean => textOf(value).trim() === ''

const numberOf = (value: unknown): number => (isBlank(value) ? Number.NaN : Number(value))

export function limitToDisplay(value: LimitValue, { unitDivisor = 1 }: LimitSpec): string {
  const number = numberOf(value)
  return unitDivisor !== 1 && Number.isFinite(number)
    ? String(number / unitDivisor)
    : String(value ?? '')
}

/** Reads what somebody types, with a point or a comma before the decimals. */
export function limitFromDisplay(typed: string, { unitDivisor = 1 }: LimitSpec): string {
  const value = typed.replace(',', '.')
  const number = numberOf(value)
  // Three tenths of a million are no whole number of tokens to a computer.
  return unitDivisor !== 1 && Number.isFinite(number)
    ? String(Number((number * unitDivisor).toPrecision(15)))
    : value
}

/** @public for the settings */
export function formatLimitNumber(value: LimitValue): string {
  const number = numberOf(value)
  return Number.isFinite(number)
    ? formatNumber(number, { maximumFractionDigits: 6 })
    : String(value ?? '')
}

export function clampLimit(value: LimitValue, { min, max, fallback }: LimitSpec): string {
  const number = numberOf(value)
  const whole = Number.isNaN(number) ? fallback : Math.round(number)
  return String(Math.min(max, Math.max(min, whole)))
}

export const isUnlimitedValue = (value: LimitValue, { max }: LimitSpec): boolean =>
  numberOf(value) >= max

/** The limit to go back to when somebody wants one again. */
export function restoreLimitValue(typed: LimitValue, saved: LimitValue, spec: LimitSpec): string {
  const last = [typed, saved].find((value) => !isBlank(value) && !isUnlimitedValue(value, spec))
  if (last !== undefined) return clampLimit(last, spec)
  const { fallback, restoreFallback } = spec
  return String(isUnlimitedValue(fallback, spec) ? (restoreFallback ?? fallback) : fallback)
}

/** The server may have a standard of its own. */
export function limitSpecWithDefault(
  name: LimitName,
  budgetDefaults: Readonly<Record<string, unknown>> | null | undefined,
): LimitSpec {
  const spec: LimitSpec = LIMIT_SPECS[name]
  const standard = numberOf(budgetDefaults?.[name])
  return Number.isFinite(standard)
    ? { ...spec, fallback: standard, restoreFallback: spec.fallback }
    : spec
}

/** Settings in which each limit is within its bounds. One that is no number is left out. */
export function normalizeLimits<Settings extends JsonRecord>(settings: Settings): Settings {
  const normalized: Record<string, unknown> = { ...settings }
  for (const name of LIMIT_NAMES) {
    const value = settings[name]
    if (value === null || value === undefined) continue
    if (Number.isNaN(numberOf(value))) delete normalized[name]
    else {
      const clamped = clampLimit(textOf(value), LIMIT_SPECS[name])
      if (clamped !== textOf(value)) normalized[name] = clamped
    }
  }
  return normalized as Settings
}
