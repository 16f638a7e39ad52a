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

/** What goes on behind a block: a list with its next item, everything else with a paragraph. */
const nextBlock = (block: DocText, text: string) =>
  isListBlock(block)
    ? createBlock(block.type, { indent: block.indent ?? 0, text })
    : createBlock('paragraph', { text })

/** Enter: what stood behind the caret goes into a new block. */
export function splitBlockAtCaret(block: DocText, before: string, after: string): EditResult {
  const { id, indent = 0 } = block
  if (isListBlock(block) && before === '' && after === '') {
    // An empty item leads out of its list, one level at a time.
    const set = indent > 0 ? { indent: indent - 1, text: '' } : { type: 'paragraph', text: '' }
    return { ops: [update(id, set)], focus: { id, where: 'start' } }
  }
  if (before === '' && after !== '') {
    const insert = {
      op: 'insert',
      position: { before: id },
      blocks: [nextBlock(block, '')],
    } as const
    return { ops: [insert], focus: { id, where: 'start' } }
  }
  const added = nextBlock(block, after)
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

/**
 * Puts copied blocks where the caret stands. The words before it go on with the first of them, and
 * the last one goes on with the words behind it.
 */
export function pasteCopied(
  block: DocText,
  before: string,
  after: string,
  copied: readonly DocBlock[],
): EditResult {
  const { id } = block
  const [first, last] = [copied[0], copied.at(-1)]
  const head = before !== '' && isTextBlock(first) ? first : null
  const foot = after !== '' && isTextBlock(last) ? last : null
  const between = copied.filter((one) => one !== head && one !== foot)
  const end = joinInline(foot?.text ?? '', after)
  const caret = inlinePlainText(foot?.text ?? '').length
  if (before === '' && after !== '') {
    return {
      ops: [{ op: 'insert', position: { before: id }, blocks: between }, update(id, { text: end })],
      write: { id, text: end },
      focus: { id, where: caret },
    }
  }
  const blocks = after === '' ? between : [...between, nextBlock(block, end)]
  const insert = { op: 'insert', position: { after: id }, blocks } as const
  const goesOn = blocks.at(-1)
  const focus = isTextBlock(goesOn) && {
    id: goesOn.id,
    where: after === '' ? ('end' as const) : caret,
  }
  if (before === '')
    return { ops: [insert, { op: 'delete', target: [id] }], ...(focus && { focus }) }
  const text = joinInline(before, head?.text ?? '')
  return { ops: [update(id, { text }), insert], write: { id, text }, ...(focus && { focus }) }
}
