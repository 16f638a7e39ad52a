import type { DocTab } from '../document'
import type { BlockPosition } from './operation'

/** Where in the list of blocks a position lies. -1 where it names a block that is not there. */
export function insertionIndex(
  { blocks }: Pick<DocTab, 'blocks'>,
  position: BlockPosition,
): number {
  if (position === 'start') return 0
  if (position === 'end') return blocks.length
  if (typeof position !== 'object' || position === null) return -1
  const anchor = 'after' in position ? position.after : position.before
  const at = blocks.findIndex(({ id }) => id === anchor)
  return at >= 0 && 'after' in position ? at + 1 : at
}

/** Turns a place that counts from 1 into an index. */
export const oneBasedIndex = (index: number | undefined, length: number): number =>
  index !== undefined && index > 0 ? Math.min(index - 1, length) : length

export const insertedAt = <Item>(
  items: readonly Item[],
  at: number,
  added: readonly Item[],
): readonly Item[] => [...items.slice(0, at), ...added, ...items.slice(at)]
