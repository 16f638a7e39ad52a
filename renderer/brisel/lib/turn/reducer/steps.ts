/** Settling and changing the steps of a turn. A list in which nothing changed stays the same list. */
import type { ScriptStep, ToolStep, TurnStep } from '../types'

type Steps = readonly TurnStep[]
/** What every step may have. The change of one step cannot touch what kind it is. */
export type StepPatch = Partial<Omit<TurnStep, 'id' | 'badge' | 'data' | 'icon'>>

const isRunning = (step: TurnStep): boolean => step.status === 'in_progress'

export const isScript = (step: TurnStep | undefined): step is ScriptStep => step?.badge === 'Script'

/**
 * The place of the note that is being written, or -1. There is at most one, and none from before the
 * last tool: a long list of steps is not searched for every word that the agent writes.
 */
export function runningNoteIndex(steps: Steps): number {
  const index = steps.findLastIndex(({ badge }) => NOTE_OR_TOOL.includes(badge))
  const step = steps[index]
  return step?.badge === 'Note' && isRunning(step) ? index : -1
}
const NOTE_OR_TOOL: readonly TurnStep['badge'][] = ['Note', 'Tool', 'Script']

/** Completes every running step that passes the test, from the last one back to `from`. */
export function settleSteps(
  steps: Steps,
  at: number,
  test: (step: TurnStep) => boolean,
  { from = 0, extra }: { readonly from?: number; readonly extra?: StepPatch } = {},
): Steps {
  let settled: TurnStep[] | null = null
  for (let index = steps.length - 1; index >= from; index -= 1) {
    const step = steps[index]
    if (!step || !isRunning(step) || !test(step)) continue
    settled ??= [...steps]
    settled[index] = { ...step, status: 'completed', completedAt: at, ...extra }
  }
  return settled ?? steps
}

/** Ends what works by itself. Notes, questions and added messages are not ended by it. */
export const settleRunningWork = (steps: Steps, at: number): Steps =>
  settleSteps(
    steps,
    at,
    ({ _isScratchpad, _isToolCall, badge }) =>
      _isScratchpad === true ||
      _isToolCall === true ||
      badge === 'ToolProgress' ||
      badge === 'BrowserAction',
  )

/** Ends the lines of what tools told, of one tool or of all. A tool's lines come after it. */
export function settleToolProgress(
  steps: Steps,
  at: number,
  toolId?: string | null,
  extra?: StepPatch,
): Steps {
  const from = toolId ? Math.max(0, steps.findLastIndex(isToolOf(toolId))) : 0
  const isLine = (step: TurnStep): boolean =>
    step.badge === 'ToolProgress' && (!toolId || step._scratchpadTabId === toolId)
  return settleSteps(steps, at, isLine, { from, extra })
}

export const isToolOf =
  (toolId: string) =>
  (step: TurnStep): step is ToolStep =>
    step.badge === 'Tool' && step._toolUseId === toolId

export function patchStep<Step extends TurnStep>(
  steps: Steps,
  target: Step,
  patch: Partial<Step>,
): Steps {
  const patched: TurnStep[] = [...steps]
  patched[steps.lastIndexOf(target)] = { ...target, ...patch }
  return patched
}

/**
 * The number for a new step's id. Usually the next one; a step that was taken away must not leave
 * its successor with the id of another.
 */
export function nextStepNumber(steps: Steps): number {
  const latest = steps.findLast(({ id }) => id.startsWith('step-'))
  const number = latest ? Number(latest.id.slice('step-'.length)) : 0
  return Math.max(steps.length, number) + 1
}
