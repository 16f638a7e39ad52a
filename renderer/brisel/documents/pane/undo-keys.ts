import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'
import type { UndoDirection } from '../store/undo-stacks'
import { placeCaret } from '../text/caret'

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

/** Where the caret was: its block, and the one before it, in case that goes. */
function blocksAt(target: Element): readonly string[] {
  const block = target.closest<HTMLElement>('[data-block-id]')
  const previous = block?.previousElementSibling
  return [block, previous].flatMap((one) => {
    const id = one instanceof HTMLElement ? one.dataset['blockId'] : undefined
    return id ? [id] : []
  })
}

/** Keeps the keys in the pane while there is no text to put the caret into. */
function focusPane(root: HTMLElement): void {
  root.tabIndex = -1
  root.focus({ preventScroll: true })
  root.addEventListener('blur', () => root.removeAttribute('tabindex'), { once: true })
}

function backToText(root: HTMLElement, blockIds: readonly string[]): void {
  const fields = blockIds.map((id) =>
    root.querySelector<HTMLElement>(`.doc-editable[data-block="${id}"]`),
  )
  const field = fields.find((one) => one !== null)
  if (field) placeCaret(field, 'end')
}

/** Undo and redo, by key and by the menu, take back what was done to the document. */
export function useUndoKeys(
  root: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  takeBack: (direction: UndoDirection) => Promise<unknown>,
): void {
  /** Presses can follow each other faster than the server answers. */
  const running = useRef({ count: 0, blockIds: [] as readonly string[] })
  const run = useEffectEvent(async (direction: UndoDirection, target: Element) => {
    const pane = root.current
    const now = running.current
    const focused = document.activeElement
    const isInside = focused !== null && (pane?.contains(focused) ?? false)
    if (now.count === 0) now.blockIds = blocksAt(isInside ? focused : target)
    now.count += 1
    // What was typed last is a change of its own, and the first to go.
    if (isInside && focused instanceof HTMLElement) focused.blur()
    if (pane && isInside) focusPane(pane)
    await takeBack(direction)
    now.count -= 1
    if (root.current && isInside && now.count === 0) backToText(root.current, now.blockIds)
  })
  useEffect(() => {
    const pane = root.current
    if (!pane) return undefined
    let pressedAt = 0
    const onKey = (event: KeyboardEvent) => {
      const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey
      const { target } = event
      if (!isCommand || !(target instanceof HTMLElement)) return
      const isFormat = FORMAT_KEYS.includes(event.key.toLowerCase()) && !event.shiftKey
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
