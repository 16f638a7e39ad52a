import { isListBlock, type DocBlock } from '../../../../shared/documents/document'
import type { DocEditor } from '../body/editor'
import { splitText } from '../body/text-keys'
import { indentBy, pasteCopied } from '../editing/block-keys'
import { enterToolbar } from '../floating/selection'
import { readPaste } from '../paste/pasted-text'
import { splitAtCaret } from '../text/caret'
import { anyFieldAround, textFieldAround } from '../text/text-fields'
import { copiedBlocks, copyBlocks, copyWords } from './clipboard'
import { allTexts, leadsOut, leaveSelection, passObjects } from './extend-selection'
import { readSpan, replaceSpan } from './selected-span'

/**
 * Lets a selection go over several blocks. A browser keeps a selection within one editable element,
 * so for as long as it spans more than one, the page itself is that element; every change is then
 * made here, and none by the browser.
 */
export class SpanMode {
  private isOn = false
  private dragFrom: HTMLElement | null = null

  constructor(
    private readonly page: HTMLElement,
    private readonly editor: DocEditor,
  ) {}

  /** Answers how to stop. */
  listen(): () => void {
    const stop = new AbortController()
    const { signal } = stop
    const capture = { signal, capture: true }
    this.page.addEventListener('pointerdown', (event) => this.press(event), { signal })
    document.addEventListener('pointermove', (event) => this.drag(event), { signal })
    document.addEventListener('selectionchange', () => this.follow(), { signal })
    document.addEventListener('dragend', () => this.resume(), { signal })
    this.page.addEventListener('keydown', (event) => this.key(event), capture)
    this.page.addEventListener('beforeinput', (event) => this.input(event), capture)
    this.page.addEventListener('compositionstart', () => this.replace(''), capture)
    this.page.addEventListener('copy', (event) => this.copy(event), capture)
    this.page.addEventListener('cut', (event) => this.copy(event), capture)
    this.page.addEventListener('paste', (event) => this.paste(event), capture)
    return () => {
      stop.abort()
      this.leave()
    }
  }

  private enter(): void {
    if (this.isOn) return
    this.isOn = true
    this.page.contentEditable = 'true'
  }

  private leave(): void {
    if (!this.isOn) return
    this.isOn = false
    this.page.removeAttribute('contenteditable')
  }

  private press(event: PointerEvent): void {
    // The menu that another button opens is about what is selected.
    if (event.button !== 0) return
    const field = textFieldAround(event.target as Node)
    const anchor = textFieldAround(getSelection()?.anchorNode ?? null)
    this.dragFrom = field
    if (event.shiftKey && field && anchor && anchor !== field) this.enter()
    else this.leave()
  }

  /** What was dragged in vain is still selected. */
  private resume(): void {
    const { anchorNode = null, focusNode = null } = getSelection() ?? {}
    const [from, to] = [textFieldAround(anchorNode), textFieldAround(focusNode)]
    if (!from || !to || from === to || !this.page.contains(from)) return
    this.enter()
    this.page.focus({ preventScroll: true })
  }

  /** A selection that is drawn out of its block goes on in the next. */
  private drag(event: PointerEvent): void {
    if (!this.dragFrom || !(event.buttons & 1)) return
    const { top, bottom } = this.dragFrom.getBoundingClientRect()
    if (event.clientY < top || event.clientY > bottom) this.enter()
  }

  /** Once the selection lies in one block again, that block is edited as always. */
  private follow(): void {
    if (!this.isOn) return
    // Firefox takes the focus off the block, and gives it to nobody.
    if (document.activeElement === document.body) this.page.focus({ preventScroll: true })
    const selection = getSelection()
    // A caret can stand in a cell, where a selection of several blocks may have ended.
    const fieldAround = selection?.isCollapsed ? anyFieldAround : textFieldAround
    const field = fieldAround(selection?.anchorNode ?? null)
    const isDragging = this.dragFrom?.matches(':active') ?? false
    if (selection?.anchorNode && !this.page.contains(selection.anchorNode)) this.leave()
    if (!selection || isDragging || !field || field !== fieldAround(selection.focusNode)) return
    const range = selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : null
    this.leave()
    field.focus({ preventScroll: true })
    if (!range) return
    selection.removeAllRanges()
    selection.addRange(range)
  }

  private key(event: KeyboardEvent): void {
    if (event.isComposing) return
    const wasOn = this.isOn
    if (wasOn) leaveSelection(event)
    // The browser tells of a new selection later than of the key that follows it.
    this.follow()
    if (wasOn && !this.isOn) this.passOn(event)
    else if (!this.isOn) this.begin(event)
    else if ((event.shiftKey && passObjects(this.editor, event)) || this.spanKey(event)) {
      event.preventDefault()
      event.stopPropagation()
    }
  }

  /** The key was meant for the page, and now there is a text that has the focus. */
  private passOn(event: KeyboardEvent): void {
    event.stopPropagation()
    const isLeft = document.activeElement?.dispatchEvent(new KeyboardEvent(event.type, event))
    if (!isLeft) event.preventDefault()
  }

  /** Selecting on beyond the edge of a block, or everything after all of the block. */
  private begin(event: KeyboardEvent): void {
    const field = textFieldAround(event.target as Node)
    if (!field) return
    const isAll = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey)
    if (isAll && !event.shiftKey && !event.altKey) this.selectAll(event, field)
    else if (event.shiftKey && leadsOut(event, field)) {
      this.enter()
      passObjects(this.editor, event)
    }
  }

  private selectAll(event: KeyboardEvent, field: HTMLElement): void {
    const texts = allTexts(this.editor, field)
    if (!texts) return
    const [first, last] = texts
    event.preventDefault()
    this.enter()
    getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length)
  }

  /** Answers whether the key was taken. */
  private spanKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    if (key === 'Backspace' || key === 'Delete') return this.replace('')
    if (key === 'Enter') {
      if (this.replace('')) this.splitHere()
      return true
    }
    if (key === 'Tab') {
      this.indent(shiftKey ? -1 : 1)
      return true
    }
    if (key === 'Escape') {
      getSelection()?.collapseToEnd()
      return true
    }
    return (ctrlKey || metaKey) && ['b', 'i', 'e', 'k'].includes(key.toLowerCase())
  }

  private splitHere(): void {
    const id = textFieldAround(document.activeElement)?.dataset['block'] ?? ''
    const [block, field] = [this.editor.textBlockOf(id), this.editor.field(id)]
    if (block && field) splitText(this.editor, block, field)
  }

  private indent(step: 1 | -1): void {
    const ids = readSpan(this.page, this.editor)?.blocks.map(({ id }) => id) ?? []
    const ops = ids.flatMap((id) => {
      const block = this.editor.textBlockOf(id)
      return block && isListBlock(block)
        ? (indentBy(block, step, this.editor.textIn(id)) ?? [])
        : []
    })
    if (ops.length > 0) void this.editor.post(ops)
    else enterToolbar()
  }

  /** Puts a text in the place of all that is selected. Answers whether anything was. */
  private replace(typed: string): boolean {
    const span = this.isOn ? readSpan(this.page, this.editor) : null
    if (!span) return false
    this.leave()
    this.editor.edit(replaceSpan(span, typed))
    this.editor.settleFocus()
    return true
  }

  private input(event: InputEvent): void {
    // What an input method composes cannot be stopped; its selection is gone by then.
    if (!this.isOn || event.inputType === 'insertCompositionText') return
    event.preventDefault()
    event.stopPropagation()
    if (event.inputType.startsWith('insert')) this.replace(event.data ?? '')
    else if (event.inputType.startsWith('delete')) this.replace('')
  }

  private copy(event: ClipboardEvent): void {
    const selection = getSelection()
    if (!event.clipboardData || !selection || selection.isCollapsed) return
    const span = this.isOn ? readSpan(this.page, this.editor) : null
    const isField = textFieldAround(selection.anchorNode) !== null
    if (!span && !isField) return
    if (span) copyBlocks(event.clipboardData, span.blocks, this.editor.blocks)
    else copyWords(event.clipboardData, selection)
    event.preventDefault()
    if (event.type !== 'cut') return
    if (span) this.replace('')
    else document.execCommand('delete')
  }

  private paste(event: ClipboardEvent): void {
    const { clipboardData } = event
    if (!clipboardData) return
    const blocks = copiedBlocks(clipboardData)
    const field = textFieldAround(event.target as Node)
    if (blocks.length === 0 && !this.isOn) return
    const wasSpan = this.replace('')
    const id = (wasSpan ? textFieldAround(document.activeElement) : field)?.dataset['block']
    if (!id) return
    event.preventDefault()
    event.stopPropagation()
    if (blocks.length > 0) this.pasteBlocks(id, blocks)
    else {
      const text = readPaste(clipboardData)
      if (!this.editor.pasteBlocks(id, text.markdown)) {
        text.insert({ plain: false, singleLine: false })
      }
    }
  }

  private pasteBlocks(id: string, copied: readonly DocBlock[]): void {
    const [block, field] = [this.editor.textBlockOf(id), this.editor.field(id)]
    if (!block || !field?.el) return
    field.flush()
    const { before, after } = splitAtCaret(field.el)
    const result = pasteCopied(block, before, after, copied)
    this.editor.edit(result)
    // The line that had the caret is gone, and what took its place has no text.
    if (!result.focus && !result.write && !this.editor.goOn(id, 'down')) this.editor.goOn(id, 'up')
  }
}
