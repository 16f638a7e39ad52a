import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'
import type { UndoDirection } from '../store/undo-stacks'
import { caretOffset, placeCaret, offsetAfterUndo, readableText } from '../text/caret'

/** The browser's own undo follows a key press that was taken already. */
const SAME_PRESS_MS = 300

const FORMAT_KEYS: readonly string[] = ['b', 'i', 'k']

function directionFor(event: KeyboardEvent): UndoDirection | null {
  const key = event.key.toLowerCase()
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo'
  return key === 'y' && !event.shiftKey ? 'redo' : null
}

/** Fields beside the document keep an undo of their own. */
const isOfDocument = (target: EventTarget | null): target is Element =>
  target instanceof Element &&
  !target.matches('input') &&
  (!target.matches('textarea') || target.closest('[data-block-id]') !== null)

interface Place {
  /** What had the focus: a cell of a table has no block of its own. */
  readonly field: Element | null
  /** Its number in the block, where it can be one of many. */
  readonly index: number
  readonly text: string
  readonly caret: number
  /** Where a line break that is taken back joins it to the text above. */
  readonly joint: number
  /** The block that had the caret, and all above it, in case that goes. */
  readonly blockIds: readonly string[]
  /** Every block that there was. */
  readonly known: ReadonlySet<string>
}

const NOWHERE: Place = {
  field: null,
  index: -1,
  text: '',
  caret: 0,
  joint: 0,
  blockIds: [],
  known: new Set(),
}

function textOf(field: Element | null): string {
  if (field instanceof HTMLTextAreaElement) return field.value
  return field instanceof HTMLElement ? readableText(field) : ''
}

const fieldIn = (block: Element | null | undefined) =>
  block?.querySelector<HTMLElement>('.doc-editable[data-block]') ?? null

const FIELDS = '.doc-editable, textarea'

/** The field of this number in a block. Where so many are not left, the last one. */
function fieldAt(block: Element | undefined, index: number): HTMLElement | null {
  if (!block || index < 0) return fieldIn(block)
  const fields = block.querySelectorAll<HTMLElement>(FIELDS)
  return fields[Math.min(index, fields.length - 1)] ?? null
}

const blockIdOf = (element: Element | null): string =>
  element instanceof HTMLElement ? (element.dataset['blockId'] ?? '') : ''

function placeOf(target: Element): Place {
  // A selection over several blocks has the page as its field.
  const end = target.matches('.doc-page') ? getSelection()?.focusNode : null
  const block = (end?.parentElement ?? target).closest('[data-block-id]')
  const all = Array.from(block?.parentElement?.children ?? [], blockIdOf)
  const at = all.indexOf(blockIdOf(block))
  const field = target.closest<HTMLElement>(FIELDS)
  const isCode = field instanceof HTMLTextAreaElement
  return {
    field,
    index: Array.from<Element | null>(block?.querySelectorAll(FIELDS) ?? []).indexOf(field),
    text: textOf(field),
    caret: (isCode ? field.selectionEnd : field && caretOffset(field)) ?? 0,
    joint: textOf(fieldIn(block?.previousElementSibling)).length,
    blockIds: all.slice(0, at + 1).toReversed(),
    known: new Set(all),
  }
}

/** One goes on writing where the text changed. */
function focusChange(field: HTMLElement, { text, caret }: Place): void {
  const at = offsetAfterUndo(text, textOf(field), caret)
  if (!(field instanceof HTMLTextAreaElement)) return placeCaret(field, at)
  field.focus()
  field.setSelectionRange(at, at)
}

/** Keeps the keys in the pane while there is no text to put the caret into. */
function focusPane(root: HTMLElement): void {
  root.tabIndex = -1
  root.focus({ preventScroll: true })
  root.addEventListener('blur', () => root.removeAttribute('tabindex'), { once: true })
}

function backToText(root: HTMLElement, place: Place): void {
  const { field: former, blockIds, known } = place
  if (former instanceof HTMLElement && root.contains(former)) return focusChange(former, place)
  const blocks = [...root.querySelectorAll('.doc-block[data-block-id]')]
  const named = new Map(blocks.map((block) => [blockIdOf(block), block]))
  const own = fieldAt(named.get(blockIds[0] ?? ''), place.index)
  if (own) return focusChange(own, place)
  const left = blockIds.flatMap((id) => named.get(id) ?? [])
  // What came back in the place of the caret's block has it now.
  const next = left[0] ? blocks[blocks.indexOf(left[0]) + 1] : blocks[0]
  const isBack = next !== undefined && !known.has(blockIdOf(next)) && !named.has(blockIds[0] ?? '')
  const field = (isBack ? fieldIn(next) : null) ?? left.map(fieldIn).find((one) => one !== null)
  if (field) placeCaret(field, field === fieldIn(left[0]) ? place.joint : 'end')
}

/** Undo and redo, by key and by the menu, take back what was done to the document. */
export function useUndoKeys(
  root: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  takeBack: (direction: UndoDirection) => Promise<unknown>,
): void {
  /** Presses can follow each other faster than the server answers, and so can what is typed next. */
  const running = useRef({ count: 0, place: NOWHERE, typed: '' })
  const run = useEffectEvent(async (direction: UndoDirection, target: Element) => {
    const pane = root.current
    const now = running.current
    const focused = document.activeElement
    const isInside = focused !== null && (pane?.contains(focused) ?? false)
    if (now.count === 0) now.place = placeOf(isInside ? focused : target)
    now.count += 1
    // What was typed last is a change of its own, and the first to go.
    if (isInside && focused instanceof HTMLElement) focused.blur()
    if (pane && isInside) focusPane(pane)
    await takeBack(direction)
    now.count -= 1
    if (now.count > 0) return
    if (root.current && isInside) backToText(root.current, now.place)
    if (!now.typed) return
    // A selection over several blocks ends when it hears of the caret, which would be too late.
    document.dispatchEvent(new Event('selectionchange'))
    document.execCommand('insertText', false, now.typed)
    now.typed = ''
  })
  useEffect(() => {
    const pane = root.current
    if (!pane) return undefined
    let pressedAt = 0
    const onKey = (event: KeyboardEvent) => {
      const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey
      const { target, key } = event
      if (target === pane && running.current.count > 0 && !isCommand && key.length === 1) {
        event.preventDefault()
        running.current.typed += key
      }
      if (!isCommand || !(target instanceof HTMLElement)) return
      const isFormat = FORMAT_KEYS.includes(key.toLowerCase()) && !event.shiftKey
      if (isFormat && target.isContentEditable) event.preventDefault()
      const direction = directionFor(event)
      if (!direction || !isEnabled || !isOfDocument(target)) return
      event.preventDefault()
      event.stopPropagation()
      pressedAt = Date.now()
      void run(direction, target)
    }
    const onInput = (event: InputEvent) => {
      const direction = { historyUndo: 'undo', historyRedo: 'redo' }[event.inputType]
      if (!direction || !isEnabled || !isOfDocument(event.target)) return
      event.preventDefault()
      if (Date.now() - pressedAt > SAME_PRESS_MS) void run(direction as UndoDirection, event.target)
    }
    pane.addEventListener('keydown', onKey, true)
    pane.addEventListener('beforeinput', onInput, true)
    return () => {
      pane.removeEventListener('keydown', onKey, true)
      pane.removeEventListener('beforeinput', onInput, true)
    }
  }, [root, isEnabled])
}
