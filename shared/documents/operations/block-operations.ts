/*
 * Builds the tab that results from one block operation. Lists are made anew rather than changed in
 * place, so untouched blocks stay the same objects. An update passes through normalizeBlock and
 * replaceBlock, which fit the fields to the type and mark the user as author; insert marks its
 * blocks too, while move leaves them as they are. Table changes come in through inTable and end in
 * replaceBlock as well, without being normalized.
 */
import { isListType, isTextType, type DocBlock, type DocTab, type DocTable } from '../document'
import { syncStatusOptions } from '../status'
import type { DocOpOf } from './operation'
import { insertedAt, insertionIndex } from './positions'

const DEEPEST_INDENT = 4
const HEADING_LEVELS = { least: 1, most: 3, usual: 2 }

const clamped = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value))

const omitting = (fields: object, names: readonly string[]): object =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)))

/** Gives a block the fields of its type, and takes away those that only other types have. */
export function normalizeBlock(given: object): DocBlock {
  const block = given as DocBlock
  const { type } = block
  const foreign = [
    ...(isListType(type) ? [] : ['indent']),
    ...(type === 'task' ? [] : ['done']),
    ...(type === 'heading' ? [] : ['level']),
  ]
  const { indent, level, done, tone } = block as {
    indent?: unknown
    level?: unknown
    done?: unknown
    tone?: unknown
  }
  // The order of the spreads decides who wins: a given text replaces the empty one, while level,
  // indent, done and tone come last and replace what was given. Level 7 becomes 3, and 0 or a word
  // falls back to 2, but -1 becomes 1.
  const whole = {
    ...(isTextType(type) && { text: '' }),
    ...omitting(block, foreign),
    ...(type === 'heading' && {
      level: clamped(
        Number(level) || HEADING_LEVELS.usual,
        HEADING_LEVELS.least,
        HEADING_LEVELS.most,
      ),
    }),
    ...(isListType(type) && { indent: clamped(Number(indent) || 0, 0, DEEPEST_INDENT) }),
    ...(type === 'task' && { done: Boolean(done) }),
    ...(type === 'callout' && { tone: tone || 'info' }),
  } as DocBlock
  return whole.type === 'table' ? syncStatusOptions(whole) : whole
}

const byUser = <Block extends DocBlock>(block: Block): Block =>
  block.by === 'user' ? block : { ...block, by: 'user' }

const withBlocks = (tab: DocTab, blocks: readonly DocBlock[]): DocTab => ({ ...tab, blocks })

export function replaceBlock(tab: DocTab, at: number, block: DocBlock): DocTab {
  // with() would take -1 for the last block, so callers have to check first that their lookup
  // found one.
  return withBlocks(tab, tab.blocks.with(at, byUser(block)))
}

/** Null takes a field away: an undo of the first caption leaves none. */
const withFields = (block: DocBlock, set: object): object =>
  Object.fromEntries(
    Object.entries({ ...block, ...set }).filter(([name]) => Reflect.get(set, name) !== null),
  )

/** Null, here and below: the operation does not fit the tab. */
export function update(tab: DocTab, { id, set }: DocOpOf<'update'>): DocTab | null {
  const at = tab.blocks.findIndex((block) => block.id === id)
  const block = tab.blocks[at]
  // The id comes after the set, so that an update cannot rename its block.
  return block ? replaceBlock(tab, at, normalizeBlock({ ...withFields(block, set), id })) : null
}

export function insert(tab: DocTab, op: DocOpOf<'insert'>): DocTab | null {
  const at = insertionIndex(tab, op.position)
  if (at < 0) return null
  if (!('blocks' in op)) return tab
  const ids = new Set(op.blocks.map(({ id }) => id))
  // Ids the tab holds already are left out, so a repeated insert adds no duplicates and still
  // counts as fitting.
  const known = new Set(tab.blocks.filter(({ id }) => ids.has(id)).map(({ id }) => id))
  const added = op.blocks.filter(({ id }) => !known.has(id)).map(byUser)
  return added.length > 0 ? withBlocks(tab, insertedAt(tab.blocks, at, added)) : tab
}

const holdsAll = (tab: DocTab, ids: ReadonlySet<string>): boolean => {
  const held = tab.blocks.filter(({ id }) => ids.has(id))
  // An id given twice counts once, and a missing one makes the numbers differ. This relies on ids
  // being unique within the tab.
  return held.length === ids.size
}

export function remove(tab: DocTab, { target }: DocOpOf<'delete'>): DocTab | null {
  const ids = new Set(target)
  if (!holdsAll(tab, ids)) return null
  return withBlocks(
    tab,
    tab.blocks.filter(({ id }) => !ids.has(id)),
  )
}

export function move(tab: DocTab, { ids: moved, position }: DocOpOf<'move'>): DocTab | null {
  const ids = new Set(moved)
  if (!holdsAll(tab, ids)) return null
  const rest = tab.blocks.filter(({ id }) => !ids.has(id))
  // The anchor is sought among the blocks that stay, so moving a block next to itself gives null.
  const at = insertionIndex({ blocks: rest }, position)
  if (at < 0) return null
  // Taken in the order of the tab, not of the ids: moving ['c', 'a'] puts a before c.
  const taken = tab.blocks.filter(({ id }) => ids.has(id))
  return withBlocks(tab, insertedAt(rest, at, taken))
}

/** Changes the table of that id. Without one, the operation does not fit. */
export function inTable(
  tab: DocTab,
  id: string,
  change: (table: DocTable) => DocTable | null,
): DocTab | null {
  const at = tab.blocks.findIndex((block) => block.id === id)
  const table = tab.blocks[at]
  const changed = table?.type === 'table' ? change(table) : null
  return changed && (changed === table ? tab : replaceBlock(tab, at, changed))
}
