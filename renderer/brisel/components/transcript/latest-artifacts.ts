import { createContext, useMemo } from 'react'
import { artifactPath, isArtifactStep } from '../chat/artifact/artifact-steps'
import { useSameRecord } from '../../../lib/same-fields'
import type { DisplayMessage, TurnStep } from '../../lib/turn/types'
import { liveRow, type TranscriptRow } from './message-rows'

/** The steps in which the files of a conversation were made or changed last, by the files' paths. */
export type LatestArtifacts = Readonly<Record<string, string>>

export const LatestArtifactsContext = createContext<LatestArtifacts>({})

/** Names a step within the whole conversation: turns count theirs anew. */
export const stepPlace = (rowKey: string, { id }: TurnStep): string => `${rowKey}::${id}`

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
