import { createContext, useMemo } from 'react'
import { artifactCardFromStep } from '../../components/chat/artifact/artifact-card'
import { useSameRecord } from '../../../lib/same-fields'
import type { ArtifactStep, DisplayMessage, TurnStep } from '../../lib/turn/types'
import { liveRow, type TranscriptRow } from './message-rows'

/** The steps in which the files of a conversation were made or changed last, by the files' paths. */
export type LatestArtifacts = Readonly<Record<string, string>>

export const LatestArtifactsContext = createContext<LatestArtifacts>({})

export const isArtifactStep = (step: TurnStep): step is ArtifactStep => step.badge === 'Artifact'

export const artifactPath = ({ data }: ArtifactStep): string => data.file_path || data.path

/** Names a step within the whole conversation: turns count theirs anew. */
export const stepPlace = (rowKey: string, { id }: TurnStep): string => `${rowKey}::${id}`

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

const latestArtifacts = (rows: readonly TranscriptRow[]): LatestArtifacts =>
  Object.fromEntries(
    rows.flatMap((row) =>
      (row.kind === 'answer' ? (row.message.steps ?? []) : [])
        .filter(isArtifactStep)
        .map((step) => [artifactPath(step), stepPlace(row.key, step)] as const),
    ),
  )

export function useLatestArtifacts(
  rows: readonly TranscriptRow[],
  live: DisplayMessage | null,
): LatestArtifacts {
  const settled = useMemo(() => latestArtifacts(rows), [rows])
  return useSameRecord({ ...settled, ...latestArtifacts(live ? [liveRow(live)] : []) })
}
