import { createContext } from 'react'
import type { ArtifactStep, DisplayMessage, TurnStep } from '../../lib/turn/types'

/** The steps in which the files of a conversation were made or changed last, by the files' paths. */
export type LatestArtifacts = Readonly<Record<string, string>>

export const LatestArtifactsContext = createContext<LatestArtifacts>({})

export const isArtifactStep = (step: TurnStep): step is ArtifactStep => step.badge === 'Artifact'

export const artifactPath = ({ data }: ArtifactStep): string => data.file_path || data.path

/** Names a step within the whole conversation: turns count theirs anew. */
export const stepPlace = (rowKey: string, { id }: TurnStep): string => `${rowKey}::${id}`

export const latestArtifacts = (
  rows: readonly { readonly key: string; readonly message?: DisplayMessage }[],
): LatestArtifacts =>
  Object.fromEntries(
    rows.flatMap(({ key, message }) =>
      (message?.steps ?? [])
        .filter(isArtifactStep)
        .map((step) => [artifactPath(step), stepPlace(key, step)] as const),
    ),
  )
