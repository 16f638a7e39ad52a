import {
  findTab,
  isTextBlock,
  type DocBlock,
  type DocRecord,
  type DocTab,
  type DocText,
} from '../../../../shared/documents/document'
import { createBlock, newDocId } from '../../../../shared/documents/new-block'
import { applyDocOps } from '../../../../shared/documents/operations/applier'
import type {
  BlockPosition,
  DocOp,
  DocOpOf,
} from '../../../../shared/documents/operations/operation'
import { addText, mergeText } from '../../../lib/merge-text'
import { stepsOf, WRITTEN, type Step } from './batch'
import { typedText } from './typed-text'

interface Place {
  /** The document that the change has to fit now. */
  readonly now: DocRecord
  /** The document as it was last seen, in which the blocks still stand that are gone now. */
  readonly former: DocRecord
  readonly tab: string | null
  /** Blocks that took in a text of this very change: it must not delete them any more. */
  readonly refuges: Set<string>
}

const tabOf = (document: DocRecord, op: DocOp, tab: string | null): DocTab | undefined =>
  findTab(document, ('tab' in op ? op.tab : undefined) ?? tab)

/** Where a block stood that is gone, told by what still stands before it. */
function placeOf(id: string, op: DocOp, { now, former, tab }: Place): BlockPosition {
  const stood = tabOf(former, op, tab)?.blocks ?? []
  const at = stood.findIndex((block) => block.id === id)
  if (at < 0) return 'end'
  const left = new Set(tabOf(now, op, tab)?.blocks.map((block) => block.id))
  const anchor = stood.slice(0, at).findLast((block) => left.has(block.id))
  return anchor ? { after: anchor.id } : 'start'
}

/** The same position, or the nearest to it that is left. */
function leftPosition(position: BlockPosition, op: DocOp, place: Place): BlockPosition {
  if (typeof position !== 'object') return position
  const anchor = 'after' in position ? position.after : position.before
  const isLeft = tabOf(place.now, op, place.tab)?.blocks.some(({ id }) => id === anchor)
  return isLeft ? position : placeOf(anchor, op, place)
}

/** The tab of an operation, unless it was deleted: then its texts go to the first one. */
function leftTab(op: DocOp, { now, tab }: Place): { readonly tab?: string } {
  const named = ('tab' in op ? op.tab : undefined) ?? tab
  const found = findTab(now, named) ?? now.tabs[0]
  return named && found ? { tab: found.id } : {}
}

/** Keeps a text whose block or cell is gone as a paragraph where it stood. */
function rescued(id: string, text: string, op: DocOp, place: Place): readonly DocOp[] {
  const was = tabOf(place.former, op, place.tab)?.blocks.find((block) => block.id === id)
  const block: DocBlock = isTextBlock(was)
    ? { ...was, id: newDocId(), text }
    : createBlock('paragraph', { text })
  const position = placeOf(id, op, place)
  return [{ op: 'insert', position, blocks: [block], ...leftTab(op, place) }]
}

/** Another hand may have written into a block that this one deletes: that much of it stays. */
function mendDelete(op: DocOpOf<'delete'>, seen: Step['seen'], place: Place): readonly DocOp[] {
  const blocks = tabOf(place.now, op, place.tab)?.blocks ?? []
  const target = new Set(op.target.filter((id) => !place.refuges.has(id)))
  const left = blocks.filter(({ id }) => target.has(id))
  const written = left.filter(isTextBlock).flatMap((block): readonly DocOp[] => {
    const rest = mergeText(seen?.[block.id] ?? block.text, block.text, '').trim()
    const inTab = op.tab ? { tab: op.tab } : {}
    return rest === '' ? [] : [{ op: 'update', id: block.id, set: { text: rest }, ...inTab }]
  })
  const kept = new Set(written.map((update) => ('id' in update ? update.id : '')))
  const gone = left.map(({ id }) => id).filter((id) => !kept.has(id))
  return [...written, ...(gone.length > 0 ? [{ ...op, target: gone }] : [])]
}

/** The block to which a text went whose own block is gone: it was joined to another, or rewritten. */
function newHome(text: string, document: DocRecord): DocText | undefined {
  const words = [...new Set(text.match(/[\p{L}\p{N}]+/gu))]
  const countIn = (block: DocText) => words.filter((word) => block.text.includes(word)).length
  const blocks = document.tabs.flatMap((tab) => tab.blocks).filter(isTextBlock)
  const scored = blocks.map((block) => ({ block, count: countIn(block) }))
  const best = scored.toSorted((a, b) => b.count - a.count)[0]
  return best && best.count > words.length / 2 ? best.block : undefined
}

const tabWith = (id: string, document: DocRecord): { readonly tab?: string } => {
  const tab = document.tabs.find(({ blocks }) => blocks.some((block) => block.id === id))
  return tab ? { tab: tab.id } : {}
}

/** @param merge what three texts come to: as it was seen, as it is now, and as it was typed */
function mendText(
  { op, seen }: Step,
  place: Place,
  merge: typeof mergeText,
): readonly DocOp[] | null {
  const typed = typedText(op, place.tab)
  if (!typed) return null
  const before = seen?.[WRITTEN] ?? ''
  const now = typed.readIn(place.now)
  if (now !== undefined) {
    const text = merge(before, now, typed.text)
    return [text === typed.text ? op : typed.with(text)]
  }
  if (typed.isName || mergeText(before, '', typed.text).trim() === '') return []
  const home = newHome(before, place.now)
  if (home) {
    place.refuges.add(home.id)
    const text = addText(before, home.text, typed.text)
    return [{ op: 'update', id: home.id, set: { text }, ...tabWith(home.id, place.now) }]
  }
  const id = op.op === 'update' ? op.id : op.op === 'update_cell' ? op.table : ''
  return rescued(id, typed.text, op, place)
}

/** What an operation comes to in a document that others have changed since. */
function mendStep(step: Step, place: Place, merge: typeof mergeText): readonly DocOp[] {
  const { op, seen } = step
  const text = mendText(step, place, merge)
  if (text) return text
  switch (op.op) {
    case 'delete':
      return mendDelete(op, seen, place)
    case 'insert':
      return [{ ...op, position: leftPosition(op.position, op, place), ...leftTab(op, place) }]
    case 'replace': {
      const isLeft = tabOf(place.now, op, place.tab)?.blocks.some(({ id }) => id === op.target)
      if (isLeft) return [op]
      const position = placeOf(op.target, op, place)
      return [{ op: 'insert', position, markdown: op.markdown, ...leftTab(op, place) }]
    }
    case 'move': {
      const blocks = tabOf(place.now, op, place.tab)?.blocks
      const ids = op.ids.filter((id) => blocks?.some((block) => block.id === id))
      const position = leftPosition(op.position, op, place)
      return ids.length > 0 ? [{ ...op, ids, position }] : []
    }
    case 'update':
    case 'update_cell':
    case 'add_rows':
    case 'delete_rows':
    case 'add_column':
    case 'update_column':
    case 'delete_column':
    case 'sort_rows':
    case 'add_tab':
    case 'rename_tab':
    case 'delete_tab':
    case 'move_tab':
    case 'rename_doc':
      return [op]
  }
}

export interface Mended {
  readonly steps: readonly Step[]
  readonly document: DocRecord
}

/**
 * Lays a change over a document that is not the one it was made in. Typed text finds its place
 * again, whatever became of its block; what no longer makes sense falls away.
 */
export function mendSteps(
  steps: readonly Step[],
  now: DocRecord,
  former: DocRecord,
  tab: string | null,
  merge = mergeText,
): Mended {
  let document = now
  const mended: Step[] = []
  const refuges = new Set<string>()
  for (const step of steps) {
    for (const op of mendStep(step, { now: document, former, tab, refuges }, merge)) {
      const next = applyDocOps(document, [op], tab)
      if (!next) continue
      mended.push(...stepsOf(document, [op], tab))
      document = next
    }
  }
  return { steps: mended, document }
}
