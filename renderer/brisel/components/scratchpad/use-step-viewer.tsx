import { useCallback, useState, type ReactNode } from 'react'
import { createPart } from '../../../lib/part'
import type { TurnStep } from '../../lib/turn/types'

const ScratchpadViewer = createPart(
  async () => (await import('./ScratchpadViewer')).ScratchpadViewer,
)

interface StepViewer {
  readonly openStep: (stepId: string) => void
  /** To be drawn by whoever holds the steps, so that it shows how a running turn goes on. */
  readonly viewer: ReactNode
}

/** Opens one step of a turn among the others. */
export function useStepViewer(steps: readonly TurnStep[]): StepViewer {
  const [{ id, isOpen, opening }, setShown] = useState({ id: '', isOpen: false, opening: 0 })
  const openStep = useCallback(
    (stepId: string) =>
      setShown((before) => ({ id: stepId, isOpen: true, opening: before.opening + 1 })),
    [],
  )
  const close = () => setShown((before) => ({ ...before, isOpen: false }))
  const viewer = opening > 0 && (
    <ScratchpadViewer key={opening} open={isOpen} onClose={close} steps={steps} focusStepId={id} />
  )
  return { openStep, viewer }
}
