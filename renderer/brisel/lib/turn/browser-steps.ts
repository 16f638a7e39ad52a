/** What a turn tells of the agent's browser: which one it was, and its many steps as one. */
import type { BrowserActionStep, BrowserStep, DisplayMessage, TurnStep } from './types'

export const isBrowserStep = (step: TurnStep): step is BrowserStep | BrowserActionStep =>
  step.badge === 'Browser' || step.badge === 'BrowserAction'

export function lastBrowserSessionId(steps: readonly TurnStep[] | undefined): string | null {
  const opened = steps?.findLast(
    (step): step is BrowserStep => step.badge === 'Browser' && Boolean(step.data?.sessionId),
  )
  return opened?.data.sessionId ?? null
}

type Row = Pick<DisplayMessage, 'steps'>

/** The browser that a task used last: in the turn that runs, else in its history. */
export function latestBrowserSessionId(
  messages: readonly Row[],
  current?: Row | null,
): string | null {
  for (const { steps } of [...messages, current ?? {}].toReversed()) {
    const sessionId = lastBrowserSessionId(steps)
    if (sessionId) return sessionId
  }
  return null
}

/**
 * Shows all that happened in the browser as one step, in the place of the last.
 * @param follows which steps belong to it, and are shown right after it
 */
export function collapseBrowserSteps(
  steps: readonly TurnStep[],
  { follows = () => false }: { readonly follows?: (step: TurnStep) => boolean } = {},
): readonly TurnStep[] {
  const browserSteps = steps.filter(isBrowserStep)
  const [first] = browserSteps
  const last = browserSteps.at(-1)
  if (!first || !last || first === last) return steps

  const place = steps.lastIndexOf(last)
  const before = steps.slice(0, place).filter((step) => !isBrowserStep(step))
  return [
    ...before.filter((step) => !follows(step)),
    groupOf(browserSteps, first, last),
    ...before.filter(follows),
    ...steps.slice(place + 1),
  ]
}

function groupOf(
  steps: readonly (BrowserStep | BrowserActionStep)[],
  first: TurnStep,
  last: TurnStep,
): BrowserStep {
  const told = steps.findLast(({ badge }) => badge === 'BrowserAction') ?? last
  const isRunning = steps.some(({ status }) => status === 'in_progress')
  const ends = steps.flatMap(({ completedAt }) => completedAt ?? [])
  return {
    id: `browser-group-${first.id}`,
    label: told.label,
    badge: 'Browser',
    icon: 'globe',
    status: isRunning ? 'in_progress' : 'completed',
    startedAt: first.startedAt,
    completedAt: isRunning || ends.length === 0 ? null : Math.max(...ends),
    data: { sessionId: lastBrowserSessionId(steps) },
    output: null,
    result: null,
    ...(told.cellStatus && { cellStatus: told.cellStatus }),
  }
}
