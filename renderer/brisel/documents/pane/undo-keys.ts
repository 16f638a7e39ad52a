import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import type { UndoDirection } from '../store/undo-stacks'
import { backToPlace, placeOf, type Place } from './caret-place'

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

/** Keeps the keys in the pane while there is no text to put the caret into. */
function focusPane(root: HTMLElement): void {
  root.tabIndex = -1
  root.focus({ preventScroll: true })
  root.addEventListener('blur', () => root.removeAttribute('tabindex'), { once: true })
}

/** Undo and redo, by key and by the menu, take back what was done to the document. */
export function useUndoKeys(
  root: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  takeBack: (direction: UndoDirection) => Promise<unknown>,
): void {
  /** Presses can follow each other faster than the server answers, and so can what is typed next. */
  const running = useRef({ count: 0, place: null as Place | null, typed: '' })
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
    // Of a document that was closed meanwhile, nothing may go into what has the focus now.
    if (now.count > 0 || !root.current) return
    const hasGoneOn =
      document.activeElement !== root.current && document.activeElement !== document.body
    if (hasGoneOn && !now.typed) return
    if (isInside && now.place) backToPlace(root.current, now.place)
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
    return endAll([
      onEvent(pane, 'keydown', onKey, true),
      onEvent(pane, 'beforeinput', onInput, true),
    ])
  }, [root, isEnabled])
}
