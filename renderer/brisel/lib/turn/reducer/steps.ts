/** Settling and changing the steps of a turn. A list in which nothing changed stays the same list. */
import type { NoteStep, ScriptStep, StepStatus, TurnStep } from '../types'

type Steps = readonly TurnStep[]
/** What every step may have. The change of one step cannot touch what kind it is. */
export type StepPatch = Partial<Omit<TurnStep, 'id' | 'badge' | 'data' | 'icon'>>

const isRunning = (step: TurnStep): boolean => step.status === 'in_progress'

export const isRunningNote = (step: TurnStep): step is NoteStep =>
  step.badge === 'Note' && isRunning(step)

export const isScript = (step: TurnStep | undefined): step is ScriptStep => step?.badge === 'Script'

/** Completes every running step that passes the test. */
export function settleSteps(
  steps: Steps,
  at: number,
  test: (step: TurnStep) => boolean,
  extra?: StepPatch,
): Steps {
  if (!steps.some((step) => isRunning(step) && test(step))) return steps
  const status: StepStatus = 'completed'
  return steps.map((step) =>
    isRunning(step) && test(step) ? { ...step, status, completedAt: at, ...extra } : step,
  )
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

/** Ends the lines of what tools told, of one tool or of all. */
export const settleToolProgress = (
  steps: Steps,
  at: number,
  toolId?: string | null,
  extra?: StepPatch,
): Steps =>
  settleSteps(
    steps,
    at,
    (step) => step.badge === 'ToolProgress' && (!toolId || step._scratchpadTabId === toolId),
    extra,
  )

export const patchStep = <Step extends TurnStep>(
  steps: Steps,
  target: Step,
  patch: Partial<Step>,
): Steps => steps.with(steps.lastIndexOf(target), { ...target, ...patch })

/**
 * The number for a new step's id. Usually the next one; a step that was taken away must not leave
 * its successor with the id of another.
 */
export function nextStepNumber(steps: Steps): number {
  const latest = steps.findLast(({ id }) => id.startsWith('step-'))
  const number = latest ? Number(latest.id.slice('step-'.length)) : 0
  return Math.max(steps.length, number) + 1
}
