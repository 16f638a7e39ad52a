import {
  isListBlock,
  isTextBlock,
  type DocBlock,
  type DocText,
} from '../../../../shared/documents/document'
import { joinInline } from '../../../../shared/documents/inline/write'
import { createBlock } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { inlinePlainText } from '../text/inline'
import type { EditResult } from './edit-result'

const DEEPEST_INDENT = 4

const update = (id: string, set: object): DocOp => ({ op: 'update', id, set })

/** Enter: what stood behind the caret goes into a new block. */
export function splitBlockAtCaret(block: DocText, before: string, after: string): EditResult {
  const { id, type, indent = 0 } = block
  const isList = isListBlock(block)
  if (isList && before === '' && after === '') {
    // An empty item leads out of its list, one level at a time.
    const set = indent > 0 ? { indent: indent - 1, text: '' } : { type: 'paragraph', text: '' }
    return { ops: [update(id, set)], focus: { id, where: 'start' } }
  }
  const next = (text: string) =>
    isList ? createBlock(type, { indent, text }) : createBlock('paragraph', { text })
  if (before === '' && after !== '') {
    const insert = { op: 'insert', position: { before: id }, blocks: [next('')] } as const
    return { ops: [insert], focus: { id, where: 'start' } }
  }
  const added = next(after)
  return {
    ops: [update(id, { text: before }), { op: 'insert', position: { after: id }, blocks: [added] }],
    write: { id, text: before },
    focus: { id: added.id, where: 'start' },
  }
}

/** Joins two texts in the first one's block. The caret stands where they meet. */
function join(first: DocText, firstText: string, second: DocBlock, secondText: string): EditResult {
  const text = joinInline(firstText, secondText)
  return {
    ops: [update(first.id, { text }), { op: 'delete', target: [second.id] }],
    write: { id: first.id, text },
    focus: { id: first.id, where: inlinePlainText(firstText).length },
  }
}

/** Backspace at the very start. */
export function mergeBackward(
  blocks: readonly DocBlock[],
  index: number,
  text: string,
): EditResult | null {
  const block = blocks[index]
  if (!isTextBlock(block)) return null
  const { id, indent = 0 } = block
  if (block.type !== 'paragraph') {
    const isNested = isListBlock(block) && indent > 0
    const set = isNested ? { indent: indent - 1, text } : { type: 'paragraph', text }
    return { ops: [update(id, set)], focus: { id, where: 'start' } }
  }
  const previous = blocks[index - 1]
  if (!previous) return null
  if (isTextBlock(previous)) return join(previous, previous.text, block, text)
  if (text !== '') return null
  const above = blocks.slice(0, index).findLast(isTextBlock)
  const ops = [{ op: 'delete', target: [id] }] as const
  return above ? { ops, focus: { id: above.id, where: 'end' } } : { ops }
}

/** Delete at the very end. */
export function mergeForward(
  blocks: readonly DocBlock[],
  index: number,
  text: string,
): EditResult | null {
  const [block, next] = [blocks[index], blocks[index + 1]]
  return isTextBlock(block) && isTextBlock(next) ? join(block, text, next, next.text) : null
}

/** Tab in a list item. Null where it cannot go any deeper or higher. */
export function indentBy(block: DocText, step: 1 | -1, text: string): readonly DocOp[] | null {
  const former = block.indent ?? 0
  const indent = Math.min(DEEPEST_INDENT, Math.max(0, former + step))
  return indent === former ? null : [update(block.id, { indent, text })]
}

/** Several lines become blocks, as the server reads them. Null where the field takes them itself. */
export function pasteAsBlocks(
  { id }: DocText,
  markdown: string,
  isEmpty: boolean,
): readonly DocOp[] | null {
  const lines = markdown.split(/\r\n?|\n/).filter((line) => line.trim() !== '')
  if (lines.length < 2) return null
  return isEmpty
    ? [{ op: 'replace', target: id, markdown }]
    : [{ op: 'insert', position: { after: id }, markdown }]
}
