/** What the sides of a comparison took, as it was measured. Nothing is shown that nobody knows. */
import { asRecord, type JsonRecord, recordsOf } from '../../../../shared/json'
import { formatDollars, formatNumber, sharedTranslator } from '../../../lib/i18n'
import type { ComparisonCost } from '../analytics/comparisons'
import { shaped, type Shaped } from '../records'
import { SIDE_LABELS, type BySide, type SideLabel } from './comparison'
import { formatDuration, sumTurnDurations, turnDuration, type TurnSummary } from './turns'

const USAGE = {
  /** False where the server could not count the side. */
  available: 'flag',
  inputTokens: 'number',
  outputTokens: 'number',
  cachedInputTokens: 'number',
  cacheWriteTokens: 'number',
  estimatedCostUsd: 'number',
  /** The session was too long to count in full. */
  truncated: 'flag',
  partial: 'flag',
  unpricedCalls: 'number',
  /** The person's plan covered them. */
  includedCalls: 'number',
  /** Counted from one. */
  turn: 'number',
  turns: 'records',
} as const

export type SideUsage = Shaped<typeof USAGE>
export type ComparisonUsage = BySide<SideUsage>

export const readSideUsage = (value: unknown): SideUsage => shaped(asRecord(value), USAGE)

export function readComparisonUsage(answer: JsonRecord): ComparisonUsage {
  const sides = asRecord(answer['sides'])
  return { a: readSideUsage(sides['a']), b: readSideUsage(sides['b']) }
}

// --- Figures --------------------------------------------------------------------------------

export function formatCost(value: number | undefined): string | null {
  if (value === undefined || !(value >= 0)) return null
  return formatDollars(value, value >= 1 ? {} : { maximumSignificantDigits: 2 })
}

const oneDecimal = (value: number): string =>
  formatNumber(value, { maximumFractionDigits: 1, useGrouping: false })

export function formatTokens(count: number): string {
  if (count < 1000) return String(count)
  return count < 1_000_000 ? `${oneDecimal(count / 1000)}K` : `${oneDecimal(count / 1_000_000)}M`
}

const inputOf = (usage: SideUsage): number =>
  (usage.inputTokens ?? 0) + (usage.cachedInputTokens ?? 0) + (usage.cacheWriteTokens ?? 0)

export const totalTokens = (usage: SideUsage): number => inputOf(usage) + (usage.outputTokens ?? 0)

const isPriced = ({ estimatedCostUsd }: SideUsage): boolean => estimatedCostUsd !== undefined

export const isPlanCovered = (usage: SideUsage): boolean =>
  (usage.includedCalls ?? 0) > 0 && !usage.unpricedCalls && !usage.truncated && !isPriced(usage)

export interface CostText {
  readonly text: string
  /** Why it is a minimum. */
  readonly notes: readonly string[]
}

export function sideCostText(usage: SideUsage): CostText | null {
  const cost = usage.available ? formatCost(usage.estimatedCostUsd) : null
  if (cost === null) return null
  const t = sharedTranslator('projects')
  const notes = [
    ...(usage.truncated ? [t('messages.compare.cost.truncated')] : []),
    ...(usage.unpricedCalls ? [t('messages.compare.cost.unpriced')] : []),
  ]
  return { text: notes.length > 0 ? `${cost}+` : cost, notes }
}

const sumOfCosts = (usages: readonly SideUsage[]): number =>
  usages.reduce((sum, { estimatedCostUsd = 0 }) => sum + estimatedCostUsd, 0)

/** For both sides together. A plus says that there was more. */
export function combinedCostText(usage: ComparisonUsage): string | null {
  const counted = SIDE_LABELS.map((side) => usage[side]).filter(({ available }) => available)
  const priced = counted.filter(isPriced)
  const cost = priced.length > 0 ? formatCost(sumOfCosts(priced)) : null
  if (cost === null) return null
  const isWhole =
    priced.length + counted.filter(isPlanCovered).length === 2 &&
    priced.every((side) => sideCostText(side)?.notes.length === 0)
  return isWhole ? cost : `${cost}+`
}

/** What the list of comparisons says of the cost. Null where it was not read yet. */
export function historyCostText(
  usages: readonly SideUsage[],
): { readonly included: true } | { readonly text: string } | null {
  const priced = usages.filter(isPriced)
  const covered = usages.filter((usage) => !usage.partial && isPlanCovered(usage))
  if (priced.length === 0) return covered.length === usages.length ? { included: true } : null
  const cost = formatCost(sumOfCosts(priced)) ?? ''
  const isWhole =
    priced.length + covered.length === usages.length && !priced.some(({ partial }) => partial)
  return { text: isWhole ? cost : `${cost}+` }
}

// --- Turn by turn ---------------------------------------------------------------------------

export interface UsageRow {
  readonly label: string
  readonly time: string | null
  readonly isTotal?: boolean
  /** Null where the plan covered it. */
  readonly counted: {
    readonly input: string
    readonly inputDetail: string
    readonly output: string
    readonly cost: string
  } | null
}

export function buildUsageRows(
  usage: SideUsage,
  turns: readonly TurnSummary[],
): readonly UsageRow[] {
  if (!usage.available) return []
  const t = sharedTranslator('projects')
  const notPriced = t('messages.compare.usage.notPriced')
  const figures = (of: SideUsage, cost: string | null) => ({
    input: formatTokens(inputOf(of)),
    inputDetail: t('messages.compare.usage.inputDetail', {
      fresh: formatTokens(of.inputTokens ?? 0),
      cached: formatTokens(of.cachedInputTokens ?? 0),
      written: formatTokens(of.cacheWriteTokens ?? 0),
    }),
    output: formatTokens(of.outputTokens ?? 0),
    cost: cost ?? notPriced,
  })
  const rows = recordsOf(usage.turns)
    .map(readSideUsage)
    .map((entry): UsageRow => {
      const { turn = 0 } = entry
      const summary = turns[turn - 1]
      const time = summary ? turnDuration(summary) : null
      return {
        label: String(turn),
        time: time === null ? null : formatDuration(time),
        counted: isPlanCovered(entry) ? null : figures(entry, formatCost(entry.estimatedCostUsd)),
      }
    })
  const { total, counted } = sumTurnDurations(turns)
  const all: UsageRow = {
    label: t('messages.compare.usage.total'),
    time: counted > 0 ? formatDuration(total) : null,
    isTotal: true,
    counted: figures(usage, sideCostText(usage)?.text ?? null),
  }
  return [...rows, all]
}

// --- For analytics --------------------------------------------------------------------------

export function comparisonCostSummary(
  usage: ComparisonUsage | null,
  turnCounts: BySide<number>,
): ComparisonCost {
  if (!usage) return {}
  const isBehind = (side: SideLabel) =>
    usage[side].available === true && recordsOf(usage[side].turns).length < turnCounts[side]
  if (SIDE_LABELS.some(isBehind)) return { cost_partial: true, cost_stale: true }
  const costs = { a: costOf(usage.a), b: costOf(usage.b) }
  const isPartial = SIDE_LABELS.some((side) => costs[side] === null || isIncomplete(usage[side]))
  const told = SIDE_LABELS.flatMap((side) => [
    ...(usage[side].available ? [[`tokens_${side}`, totalTokens(usage[side])]] : []),
    ...(costs[side] === null ? [] : [[`cost_${side}_usd`, costs[side]]]),
  ])
  const { a, b } = costs
  return {
    ...Object.fromEntries(told),
    cost_partial: isPartial,
    ...(a !== null && b !== null && { cost_total_usd: a + b }),
    ...(a !== null && b !== null && !isPartial && { cheaper_side: cheaper(a, b) }),
  }
}

const cheaper = (a: number, b: number) => (a === b ? 'same' : a < b ? 'a' : 'b')

const isIncomplete = ({ truncated, unpricedCalls, includedCalls }: SideUsage): boolean =>
  Boolean(truncated || unpricedCalls || includedCalls)

function costOf(usage: SideUsage): number | null {
  if (!usage.available) return null
  return isPlanCovered(usage) ? 0 : (usage.estimatedCostUsd ?? null)
}
