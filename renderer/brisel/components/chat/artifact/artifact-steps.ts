/*
 * Tells artifact steps by their badge and prefers file_path to path.
 */
import type { ArtifactStep, TurnStep } from '../../../lib/turn/types'

export const isArtifactStep = (step: TurnStep): step is ArtifactStep => step.badge === 'Artifact'

export const artifactPath = ({ data }: ArtifactStep): string => data.file_path || data.path
