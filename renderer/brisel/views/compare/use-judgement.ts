/*
 * Saves the person's judgement of a comparison: which answer won a turn, and which side goes on as
 * a task. Both hooks take the same Judging data, write to the server first and report to analytics
 * once that has succeeded. A verdict returns the updated comparison through onChange, while
 * copying the rest of a side calls onReload.
 */
import { useRef } from 'react'
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { continueComparisonSide, recordComparisonVerdict } from '../../api/comparisons'
import {
  trackComparisonContinued,
  trackComparisonVerdictRecorded,
} from '../../lib/analytics/comparisons'
import {
  readComparison,
  type BySide,
  type Comparison,
  type SideLabel,
  type Winner,
} from '../../lib/comparisons/comparison'
import { verdictTurn, type TurnsBySide } from '../../lib/comparisons/turns'
import { comparisonCostSummary, type ComparisonUsage } from '../../lib/comparisons/usage'
import { openDialog } from '../../state/dialogs'
import { openRunTask } from '../../state/schedules/runs'
import type { ContinuedSide } from './ContinueSideDialog'

interface Judging {
  readonly comparison: Comparison
  readonly names: BySide<string>
  readonly turns: TurnsBySide
  readonly usage: ComparisonUsage | null
  readonly onChange: (comparison: Comparison) => void
}

const costOf = ({ usage, turns }: Judging) =>
  comparisonCostSummary(usage, { a: turns.a.length, b: turns.b.length })

const modelsOf = ({ sides }: Comparison) => ({ a: sides.a.model, b: sides.b.model })

/**
 * Gives null for a turn without a verdict, and for a turn of null, which matches none.
 */
const winnerAt = ({ verdicts }: Comparison, turn: number | null): Winner | null =>
  verdicts.find(({ turnIndex }) => turnIndex === turn)?.winner ?? null

/** Keeps which answer was the better one. */
export function useVerdict(judging: Judging) {
  const t = useTexts('artifacts')
  const { isBusy: isSaving, error, run } = useAct()
  const choose = (turnIndex: number, winner: Winner) =>
    run(async () => {
      const { comparison, onChange } = judging
      // Read before the write, to tell a changed verdict from a first one: from none to 'a' is no
      // change, from 'a' to 'b' is one, and 'a' again is none.
      const before = winnerAt(comparison, turnIndex)
      onChange(readComparison(await recordComparisonVerdict(comparison.id, turnIndex, winner)))
      trackComparisonVerdictRecorded(comparison.id, {
        turnIndex,
        winner,
        models: modelsOf(comparison),
        changed: before !== null && before !== winner,
        cost: costOf(judging),
      })
    }, t('compare.verdictFailed'))
  return { choose, isSaving, error }
}

/** Carries on with one side as an ordinary task. */
export function useContinue(judging: Judging, onReload: () => Promise<unknown>) {
  // A side is reported once while the component is mounted, however often it is moved. A ref keeps
  // this across renders without causing one.
  const counted = useRef(new Set<SideLabel>())
  const track = (side: SideLabel, carriedAll: boolean) => {
    if (counted.current.has(side)) return
    counted.current.add(side)
    const { comparison, turns } = judging
    trackComparisonContinued(comparison.id, {
      side,
      models: modelsOf(comparison),
      turns: turns[side].length,
      carriedAll,
      verdict: winnerAt(comparison, verdictTurn(turns)),
      cost: costOf(judging),
    })
  }
  // Shared by the dialog and by copyRest. If the request fails, nothing is tracked and the error
  // goes to the caller.
  const move = async (side: SideLabel, projectId: string): Promise<ContinuedSide> => {
    const { comparison, names } = judging
    const answer = await continueComparisonSide(comparison.id, side, projectId, names[side])
    // Only an explicit false counts as incomplete; an answer without the field passes for a full
    // copy.
    const carriedAll = answer['carriedAll'] !== false
    track(side, carriedAll)
    return { conversationId: textOf(answer['conversationId']), carriedAll }
  }
  // Loads the dialog when it is needed. The dialog calls move itself, and a task is opened only if
  // it closes with an id.
  const carryOn = async (side: SideLabel) => {
    const taskId = await openDialog(
      'continue-side',
      async () => (await import('./ContinueSideDialog')).ContinueSideDialog,
      { name: judging.names[side], onContinue: (projectId: string) => move(side, projectId) },
    )
    if (taskId) await openRunTask(taskId)
  }
  const copyRest = async (side: SideLabel) => {
    const { continuedProjectId = '' } = judging.comparison.sides[side]
    // Reloads after a failure too, and the failure still reaches the caller.
    await move(side, continuedProjectId).finally(onReload)
  }
  return { carryOn, copyRest }
}
