import type { ArtifactStep, DisplayMessage, TurnStep } from '../../../lib/turn/types'
import { artifactCardFromStep } from './artifact-card'

export const isArtifactStep = (step: TurnStep): step is ArtifactStep => step.badge === 'Artifact'

export const artifactPath = ({ data }: ArtifactStep): string => data.file_path || data.path

/** How often the agent has written a file in this conversation. */
export const countChanges = (
  messages: readonly DisplayMessage[],
  path: string,
  projectPath: string,
): number =>
  messages
    .flatMap(({ steps = [] }) => steps)
    .filter(isArtifactStep)
    .filter((step) => artifactCardFromStep(step, projectPath).record.path === path).length
