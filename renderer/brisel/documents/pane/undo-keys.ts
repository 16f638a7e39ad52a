import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'
import { endAll } from '../../../lib/end-all'
import { nextPaint } from '../../../lib/page/frame-scheduler'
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

/** A key that came while the caret was away. Answers the undo that it asks for. */
function pressLater(key: string): UndoDirection | null {
  if (key === 'undo' || key === 'redo') return key
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  const isTaken = key === 'Enter' && document.activeElement?.dispatchEvent(event) === false
  if (!isTaken) document.execCommand('insertText', false, key === 'Enter' ? '\n' : key)
  return null
}

/** Undo and redo, by key and by the menu, take back what was done to the document. */
export function useUndoKeys(
  root: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  takeBack: (direction: UndoDirection) => Promise<unknown>,
): void {
  /** Presses can follow each other faster than the server answers, and so can what is typed next. */
  const running = useRef({ count: 0, place: null as Place | null, keys: [] as string[] })
  /** Answers what is to be taken back next. */
  const step = useEffectEvent(async (direction: UndoDirection, target: Element) => {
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
    if (now.count > 0 || !root.current) return null
    const isWaiting = [root.current, document.body].includes(document.activeElement as HTMLElement)
    if (!isWaiting && now.keys.length === 0) return null
    if (isInside && now.place) backToPlace(root.current, now.place)
    // A selection over several blocks ends when it hears of the caret, which would be too late.
    if (now.keys.length > 0) document.dispatchEvent(new Event('selectionchange'))
    while (now.keys.length > 0) {
      const key = now.keys.shift() ?? ''
      const next = pressLater(key)
      if (next) return next
      // The next line takes the caret when it is drawn.
      if (key === 'Enter' && now.keys.length > 0) await nextPaint()
    }
    return null
  })
  useEffect(() => {
    const pane = root.current
    if (!pane) return undefined
    let pressedAt = 0
    const run = async (direction: UndoDirection, target: Element) => {
      let next: UndoDirection | null = direction
      while (next) next = await step(next, target)
    }
    const onKey = (event: KeyboardEvent) => {
      const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey
      const { target, key } = event
      const { count, keys } = running.current
      if (target === pane && count > 0 && !isCommand && (key.length === 1 || key === 'Enter')) {
        event.preventDefault()
        keys.push(key)
      }
      if (!isCommand || !(target instanceof HTMLElement)) return
      const isFormat = FORMAT_KEYS.includes(key.toLowerCase()) && !event.shiftKey
      if (isFormat && target.isContentEditable) event.preventDefault()
      const direction = directionFor(event)
      if (!direction || !isEnabled || !isOfDocument(target)) return
      event.preventDefault()
      event.stopPropagation()
      pressedAt = Date.now()
      if (keys.length > 0) keys.push(direction)
      else void run(direction, target)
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
