/*
 * Picks the steps of a turn that made something and draws a card for each that is to be shown. The
 * context of latest artifacts tells where the newest version of a thing stands, and a step's place
 * is built from the row and the step. An artifact that is no longer the latest keeps its card but
 * is marked, while such a skill gets no card.
 */
import { memo, useContext, useMemo } from 'react'
import { artifactCardFromStep } from '../../chat/artifact/artifact-card'
import { artifactPath, isArtifactStep } from '../../chat/artifact/artifact-steps'
import { ChatArtifactCard } from '../../chat/artifact/ChatArtifactCard'
import type { TurnStep } from '../../../lib/turn/types'
import { ConnectorDraftCard } from '../../connections/chat/ConnectorDraftCard'
import { SkillChatCard } from '../../skills/SkillChatCard'
import { LatestArtifactsContext, skillName, stepPlace } from '../latest-artifacts'
import { useTranscript } from '../../chat/transcript-context'
import './turns.css'

export interface StepCardsProps {
  /**
   * Has to be the same key that the latest places were built with, or no step would match and all
   * artifacts would look superseded.
   */
  readonly rowKey: string
  readonly steps: readonly TurnStep[]
  /** The turn goes on, and its answer pushes the cards down. */
  readonly isLive: boolean
}

/** What a turn made or changed: artifacts, skills, and connectors. */
export const ArtifactStepCards = memo(function ArtifactStepCards(props: StepCardsProps) {
  const { rowKey, steps, isLive } = props
  const { projectPath, projectName } = useTranscript()
  const latest = useContext(LatestArtifactsContext)
  // Keeps the step beside its card data, because its id and its path are needed again when the
  // card is drawn.
  const cards = useMemo(
    () =>
      steps
        .filter(isArtifactStep)
        .map((step) => ({ step, artifact: artifactCardFromStep(step, projectPath) })),
    [steps, projectPath],
  )
  // An older draft would take the place of the one that was saved since.
  const skills = steps
    .filter((step) => step.badge === 'Skill')
    .filter((step) => latest[skillName(step)] === stepPlace(rowKey, step))
  // These are not compared with the latest places, so each connector step gets its card.
  const connectors = steps.filter((step) => step.badge === 'Connector')
  // Without this, a turn that made nothing would leave an empty box below its answer.
  if (cards.length + skills.length + connectors.length === 0) return null
  // Grouped by kind, not by the order of the steps. Within a kind the order of the turn is kept.
  return (
    <div className="step-cards">
      {cards.map(({ step, artifact }) => (
        <ChatArtifactCard
          key={step.id}
          artifact={artifact}
          isSuperseded={latest[artifactPath(step)] !== stepPlace(rowKey, step)}
          isLive={isLive}
        />
      ))}
      {skills.map(({ id, data }) => (
        <SkillChatCard key={id} skill={data} projectName={projectName} />
      ))}
      {connectors.map(({ id, data }) => (
        <ConnectorDraftCard key={id} connector={data} />
      ))}
    </div>
  )
})
