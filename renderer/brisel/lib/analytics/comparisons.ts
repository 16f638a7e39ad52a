/** Two models answer the same question side by side. */
import { type JsonRecord, recordsOf } from '../../../../shared/json'
import { firstInPage, send } from './capture'

export type ComparisonSide = 'a' | 'b'
const otherSide = { a: 'b', b: 'a' } as const
const sideOf = (value: unknown): ComparisonSide | null =>
  value === 'a' || value === 'b' ? value : null

type Models = Readonly<Record<ComparisonSide, string | null | undefined>>

/** What both sides cost, as the comparison's screen sums it up. */
export interface ComparisonCost extends JsonRecord {
  readonly cheaper_side?: string | null
}

export function trackCompareViewOpened(): void {
  if (firstInPage('compare_view_opened')) send('compare_view_opened')
}

/** @param comparison as the local server has it */
export function trackComparisonStarted(
  comparison: JsonRecord | null | undefined,
  { fileCount = 0, exampleId }: { fileCount?: number; exampleId?: string | null } = {},
): void {
  if (!comparison?.id) return
  const side = (label: ComparisonSide): JsonRecord =>
    recordsOf(comparison.sides).find((one) => one.label === label) ?? {}
  const [a, b] = [side('a'), side('b')]
  send('comparison_started', {
    comparison_id: comparison.id,
    model_a: a.model || 'unknown',
    model_b: b.model || 'unknown',
    ...(a.reasoningEffort ? { effort_a: a.reasoningEffort } : {}),
    ...(b.reasoningEffort ? { effort_b: b.reasoningEffort } : {}),
    from_project: Boolean(comparison.sourceProjectId),
    file_count: fileCount,
    ...(exampleId && { example_id: exampleId }),
  })
}

export function trackComparisonFollowUpSent(
  comparisonId: string | null | undefined,
  target: string,
  turnIndex: number,
): void {
  if (!comparisonId) return
  send('comparison_follow_up_sent', { comparison_id: comparisonId, target, turn_index: turnIndex })
}

export interface ComparisonVerdict {
  readonly turnIndex: number
  readonly winner: string
  readonly models: Models
  readonly changed?: boolean
  readonly cost?: ComparisonCost | null
}

export function trackComparisonVerdictRecorded(
  comparisonId: string | null | undefined,
  { turnIndex, winner, models, changed = false, cost }: ComparisonVerdict,
): void {
  if (!comparisonId) return
  const side = sideOf(winner)
  const cheaper = sideOf(cost?.cheaper_side)
  send('comparison_verdict_recorded', {
    comparison_id: comparisonId,
    turn_index: turnIndex,
    winner,
    ...(side && { winner_model: models[side], other_model: models[otherSide[side]] }),
    changed,
    ...cost,
    ...(side && cheaper && { cheaper_won: side === cheaper }),
  })
}

export interface ContinuedSide {
  readonly side: ComparisonSide
  readonly models: Models
  readonly turns: number
  readonly carriedAll: boolean
  readonly verdict?: string | null
  readonly cost?: ComparisonCost | null
}

export function trackComparisonContinued(
  comparisonId: string | null | undefined,
  { side, models, turns, carriedAll, verdict, cost }: ContinuedSide,
): void {
  if (!comparisonId) return
  const cheaper = sideOf(cost?.cheaper_side)
  send('comparison_continued', {
    comparison_id: comparisonId,
    side,
    model: models[side],
    other_model: models[otherSide[side]],
    turns,
    carried_all: carriedAll,
    ...(sideOf(verdict) && { chose_winner: verdict === side }),
    ...cost,
    ...(cheaper && { chose_cheaper: cheaper === side }),
  })
}
