import { createContext, useMemo } from 'react'
import { artifactPath, isArtifactStep } from '../chat/artifact/artifact-steps'
import { useSameRecord } from '../../../lib/same-fields'
import type { DisplayMessage, SkillStep, TurnStep } from '../../lib/turn/types'
import { liveRow, type TranscriptRow } from './message-rows'

/** The steps in which what a conversation holds was made or changed last: its files by their paths, and its skills. */
export type LatestArtifacts = Readonly<Record<string, string>>

export const LatestArtifactsContext = createContext<LatestArtifacts>({})

/** Names a step within the whole conversation: turns count theirs anew. */
export const stepPlace = (rowKey: string, { id }: TurnStep): string => `${rowKey}::${id}`

/** Tells a skill from all others of the conversation, and from its files. */
export const skillName = ({ _skillKey: key, data, id }: SkillStep): string =>
  `skill:${key || data.slug || id}`

const nameOf = (step: TurnStep): string | null => {
  if (isArtifactStep(step)) return artifactPath(step)
  return step.badge === 'Skill' ? skillName(step) : null
}

const latestArtifacts = (rows: readonly TranscriptRow[]): LatestArtifacts =>
  Object.fromEntries(
    rows.flatMap((row) =>
      (row.kind === 'answer' ? (row.message.steps ?? []) : []).flatMap((step) => {
        const name = nameOf(step)
        return name === null ? [] : [[name, stepPlace(row.key, step)] as const]
      }),
    ),
  )

export function useLatestArtifacts(
  rows: readonly TranscriptRow[],
  live: DisplayMessage | null,
): LatestArtifacts {
  const settled = useMemo(() => latestArtifacts(rows), [rows])
  return useSameRecord({ ...settled, ...latestArtifacts(live ? [liveRow(live)] : []) })
}
