/*
 * Picks the artifact steps out of a turn and draws a card for each, in the order of the steps. A
 * file written in two steps gets two cards, as they are keyed by step and not by path.
 */
import { memo, useMemo } from 'react'
import { artifactCardFromStep } from '../../../components/chat/artifact/artifact-card'
import { ChatArtifactCard } from '../../../components/chat/artifact/ChatArtifactCard'
import type { ArtifactStep, TurnStep } from '../../../lib/turn/types'
import { useTranscript } from '../transcript-context'

export interface StepCardsProps {
  readonly steps: readonly TurnStep[]
}

/**
 * The type predicate lets `filter` hand on `ArtifactStep`, which the card needs.
 */
const isArtifact = (step: TurnStep): step is ArtifactStep => step.badge === 'Artifact'

/** The artifacts that a turn made or changed. */
export const ArtifactStepCards = memo(function ArtifactStepCards({ steps }: StepCardsProps) {
  const { projectPath } = useTranscript()
  // Keeps the same artifact objects until the steps or the project's path change.
  const cards = useMemo(
    () =>
      steps
        .filter(isArtifact)
        .map((step) => ({ key: step.id, artifact: artifactCardFromStep(step, projectPath) })),
    [steps, projectPath],
  )
  if (cards.length === 0) return null
  return (
    <div className="step-cards">
      {cards.map(({ key, artifact }) => (
        <ChatArtifactCard key={key} artifact={artifact} />
      ))}
    </div>
  )
})
