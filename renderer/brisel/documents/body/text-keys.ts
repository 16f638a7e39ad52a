import type { KeyboardEvent } from 'react'
import { isListBlock, isTextBlock, type DocText } from '../../../../shared/documents/document'
import { isComposing } from '../../../ui'
import { indentBy, mergeBackward, mergeForward, splitBlockAtCaret } from '../editing/block-keys'
import { formatForKey, matchMarkdownShortcut } from '../editing/shortcuts'
import { insertObjectBlock, turnIntoSet } from '../editing/turn-into'
import { focusHandleAround } from '../floating/block-handle'
import { enterToolbar } from '../floating/selection'
import { insertItemsFor, type InsertItem } from '../insert/catalogue'
import { nextSlashState } from '../insert/slash'
import { arrowWay, caretInfo, caretOffset, readableText, splitAtCaret } from '../text/caret'
import type { DocEditableHandle } from '../text/DocEditable'
import { applyInlineFormat, tellInput } from '../text/format'
import { takeTypedMark } from '../text/typed-marks'
import type { DocEditor } from './editor'
import { tabLeadsOut } from './tab-key'

type Press = KeyboardEvent<HTMLElement>

/** While the insert menu is open on a block, these keys are its own. */
function slashKey(
  editor: DocEditor,
  event: Press,
  id: string,
  choose: (item: InsertItem) => void,
): boolean {
  const slash = editor.slash.get()
  if (slash?.blockId !== id) return false
  const items = insertItemsFor(slash.query, editor.can)
  const turn = (step: number) => {
    const index = (slash.index + step + items.length) % Math.max(1, items.length)
    editor.slash.set({ ...slash, index })
  }
  switch (event.key) {
    case 'ArrowDown':
      turn(1)
      break
    case 'ArrowUp':
      turn(-1)
      break
    case 'Enter':
    case 'Tab': {
      const item = items[slash.index]
      editor.slash.set(null)
      if (item) choose(item)
      break
    }
    case 'Escape':
      editor.slash.set(null)
      break
    default:
      return false
  }
  return true
}

function formatKey(editor: DocEditor, event: Press, field: DocEditableHandle): boolean {
  const format = formatForKey(event)
  if (!format) return false
  const toolbar = editor.toolbar.get()
  if (format !== 'link') {
    if (field.el) applyInlineFormat(format, field.el)
  } else if (toolbar && !getSelection()?.isCollapsed)
    editor.toolbar.set({ ...toolbar, mode: 'link' })
  return true
}

function joinKey(
  editor: DocEditor,
  { key }: Press,
  block: DocText,
  field: DocEditableHandle,
): boolean {
  if (!field.el || (key !== 'Backspace' && key !== 'Delete')) return false
  const { atStart, atEnd } = caretInfo(field.el)
  const index = editor.blocks.findIndex(({ id }) => id === block.id)
  // What was typed above or below and is no change yet is part of what is joined.
  const blocks = editor.blocks.map((one, at) =>
    isTextBlock(one) && Math.abs(at - index) === 1 ? { ...one, text: editor.textIn(one.id) } : one,
  )
  const result =
    key === 'Backspace'
      ? atStart && mergeBackward(blocks, index, field.read())
      : atEnd && mergeForward(blocks, index, field.read())
  if (!result) return false
  editor.edit(result)
  return true
}

/** Up and down go on in the next text. Tables and pictures between are passed. */
function arrowKey(editor: DocEditor, event: Press, id: string, field: DocEditableHandle): boolean {
  const way = field.el && arrowWay(event, field.el)
  if (!way) return false
  field.flush()
  return editor.goOn(id, way)
}

/** To the first or the last text of the page. */
function edgeKey(editor: DocEditor, event: Press, field: DocEditableHandle): boolean {
  const { key, metaKey } = event
  if (event.shiftKey || event.altKey || !(event.ctrlKey || metaKey)) return false
  const isFirst = key === 'Home' || (metaKey && key === 'ArrowUp')
  if (!isFirst && key !== 'End' && !(metaKey && key === 'ArrowDown')) return false
  const text = isFirst ? editor.blocks.find(isTextBlock) : editor.blocks.findLast(isTextBlock)
  field.flush()
  if (text) editor.focus(text.id, isFirst ? 'start' : 'end')
  return text !== undefined
}

/** Enter: what stands behind the caret goes on in a block of its own. */
export function splitText(editor: DocEditor, block: DocText, { el }: DocEditableHandle): void {
  if (!el) return
  const hadSelection = !caretInfo(el).collapsed
  const { before, after } = splitAtCaret(el)
  const result = splitBlockAtCaret(block, before, after)
  // What was selected is gone from the field, and no key told it.
  if (hadSelection && !result.write) tellInput(el)
  editor.edit(result)
}

/** Answers whether the key was taken. */
function textKey(
  editor: DocEditor,
  event: Press,
  block: DocText,
  field: DocEditableHandle,
): boolean {
  if (event.key === 'Enter' && !event.shiftKey) {
    takeTypedMark(field, 0)
    // An undo takes back the line break without the words before it.
    field.flush()
    splitText(editor, block, field)
    return true
  }
  if (event.key === 'Tab' && isListBlock(block)) {
    const ops = indentBy(block, event.shiftKey ? -1 : 1, field.read())
    if (ops) void editor.post(ops)
    return true
  }
  const isPlainTab = event.key === 'Tab' && !event.shiftKey
  if (isPlainTab && editor.toolbar.get() && enterToolbar()) return true
  if (event.key === 'Escape' && isListBlock(block)) {
    focusHandleAround(event.currentTarget)
    return true
  }
  return (
    joinKey(editor, event, block, field) ||
    arrowKey(editor, event, block.id, field) ||
    edgeKey(editor, event, field)
  )
}

export function onTextKeyDown(
  editor: DocEditor,
  id: string,
  event: Press,
  field: DocEditableHandle,
  choose: (id: string, item: InsertItem) => void,
): void {
  const block = editor.textBlockOf(id)
  // Keys of an input method, such as the Enter that accepts a word, are its own.
  if (!block || isComposing(event) || tabLeadsOut(event)) return
  const isTaken =
    slashKey(editor, event, id, (item) => choose(id, item)) ||
    formatKey(editor, event, field) ||
    textKey(editor, event, block, field)
  if (isTaken) event.preventDefault()
}

const RULES: readonly string[] = ['---', '***']
const FENCE = '```'

/** What a paragraph turns into as it is typed. Answers whether it did. */
function paragraphInput(
  editor: DocEditor,
  block: DocText,
  plain: string,
  field: DocEditableHandle,
): boolean {
  if (RULES.includes(plain)) {
    editor.edit(insertObjectBlock({ ...block, text: plain }, 'divider'))
    return true
  }
  if (plain === FENCE) {
    insertCodeBlock(editor, { ...block, text: plain })
    return true
  }
  const match = matchMarkdownShortcut(plain, field.read())
  if (!match || !field.el || caretOffset(field.el) !== match.length) return false
  const { kind, text } = match
  editor.slash.set(null)
  editor.edit({
    ops: [{ op: 'update', id: block.id, set: turnIntoSet(block, kind, text) }],
    write: { id: block.id, text },
    focus: { id: block.id, where: 'start' },
  })
  return true
}

/** The caret goes on in the code, not below it. */
export function insertCodeBlock(editor: DocEditor, block: DocText): void {
  const { ops, write } = insertObjectBlock(block, 'code')
  editor.edit({ ops, write })
  const [insert] = ops
  const id = insert?.op === 'insert' && 'blocks' in insert ? insert.blocks[0]?.id : undefined
  requestAnimationFrame(() =>
    document.querySelector<HTMLElement>(`[data-block-id="${id}"] textarea`)?.focus(),
  )
}

/** @param length of what was written just now */
export function onTextWritten(
  editor: DocEditor,
  id: string,
  field: DocEditableHandle,
  length: number,
): void {
  const block = editor.textBlockOf(id)
  if (!block || !field.el) return
  const plain = readableText(field.el)
  if (block.type === 'paragraph' && paragraphInput(editor, block, plain, field)) return
  if (length > 0) takeTypedMark(field, length)
  const state = editor.slash.get()
  const next = nextSlashState(state, id, plain)
  if (next === state) return
  editor.slash.set(next && { rect: field.el.getBoundingClientRect(), ...next })
}
