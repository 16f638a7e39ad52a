import { deepEqualJson } from '../../../../shared/deep-equal'
import type { DocBlock, DocRecord } from '../../../../shared/documents/document'
import type { DocVersion } from '../api/history-api'

export type VersionDirection = 'older' | 'newer'

/** The version beside another, in a list with the newest first. */
export function neighbourVersion(
  versions: readonly DocVersion[],
  rev: number,
  direction: VersionDirection,
): DocVersion | undefined {
  const at = versions.findIndex((version) => version.rev === rev)
  if (at === -1) return undefined
  return versions[direction === 'older' ? at + 1 : at - 1]
}

/** Who touched a block, and how often, says nothing about what it holds. */
const contentOf = (block: DocBlock) => ({ ...block, by: undefined, v: undefined })

/** The blocks of a version that are gone by now, or say something else. */
export function changedBlockIds(version: DocRecord, current: DocRecord): ReadonlySet<string> {
  const blocksOf = ({ tabs }: DocRecord) => tabs.flatMap(({ blocks }) => blocks)
  const now = new Map(blocksOf(current).map((block) => [block.id, block]))
  return new Set(
    blocksOf(version).flatMap((block) => {
      const same = now.get(block.id)
      return same && deepEqualJson(contentOf(block), contentOf(same)) ? [] : [block.id]
    }),
  )
}
