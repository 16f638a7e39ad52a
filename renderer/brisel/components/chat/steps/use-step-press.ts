import { useContext } from 'react'
import type { TurnStep } from '../../../lib/turn/types'
import { isCell } from '../../scratchpad/scratchpad'
import { BrowserContext } from '../contexts'

export type OpenStep = (stepId: string) => void

/** A press on a step shows the browser, or the code behind it. Null where there is neither. */
export function useStepPress(step: TurnStep, openStep: OpenStep | undefined): (() => void) | null {
  const browser = useContext(BrowserContext)
  if (step.badge.startsWith('Browser')) return browser?.openBrowser ?? null
  return openStep && isCell(step) ? () => openStep(step.id) : null
}
