// Runs hidden from the page in every frame. The window has one keyboard: it is lent to a page for each key that
// a program presses there, and the person may be typing elsewhere at that very moment.

import { strayKey } from '../host-page/keys.js'

/** @import { Report } from '../host-page/calls' */

/** Shorter than the pause that the person must make before the keyboard is lent. */
const OPEN_MS = 500

/** The keys that open a list of the browser's own. */
const OPENS_LIST = /^( |Enter|F4|ArrowUp|ArrowDown)$/

/** What opens a window of the browser's own at a click. */
const OPENS_AT_CLICK = /^(color|date|datetime-local|month|time|week)$/

/** @param {EventTarget | undefined} target */
const isList = (target) =>
  target instanceof HTMLSelectElement && !target.multiple && target.size < 2

/** @param {Event} event */
const stop = (event) => {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Lets through what was announced: a program's key comes right behind a key that exists nowhere, and bears the
 * same time. Other keys are the person's. They pass only once the main process has let them, for as long as
 * the person goes on; the rest is handed back to be pressed again where the person is.
 * @param {{ readonly announces: string, readonly opens: string }} keys
 * @param {(report: Report) => void} tell
 * @returns {(event: KeyboardEvent) => boolean} whether a program pressed the key
 */
export function guardKeyboard({ announces, opens }, tell) {
  let announced = -1
  let openUntil = -1
  /** Keys whose press went to the page: their release does, too. @type {Map<string, boolean>} */
  const held = new Map()

  /** @param {KeyboardEvent} event */
  const handBack = (event) => {
    // Nothing stops what an input method has begun.
    if (event.keyCode === 229) return
    stop(event)
    tell(strayKey(event))
  }
  addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted) return
      const { key, code, timeStamp } = event
      if (key === announces || key === opens) {
        if (key === announces) announced = timeStamp
        else openUntil = performance.now() + OPEN_MS
        return stop(event)
      }
      const isProgram = timeStamp === announced
      if (!isProgram && performance.now() > openUntil) return handBack(event)
      held.set(code, isProgram)
      if (!isProgram) {
        openUntil = performance.now() + OPEN_MS
        tell({ kind: 'input' })
      } else if (
        isList(event.composedPath()[0]) &&
        OPENS_LIST.test(key) &&
        (event.altKey || !key.startsWith('Arrow'))
      )
        event.preventDefault()
    },
    true,
  )
  addEventListener(
    'keyup',
    (event) => {
      if (event.isTrusted && !held.delete(event.code)) handBack(event)
    },
    true,
  )
  guardMouse(tell)
  return ({ code }) => held.get(code) === true
}

/**
 * Before a program presses a button, the pointer seems to move once more, at the very same time. What such a
 * press opens would lie above the whole app, also for a page that nobody sees.
 * @param {(report: Report) => void} tell
 */
function guardMouse(tell) {
  let lastMove = -1
  let isProgram = false
  addEventListener(
    'mousemove',
    ({ timeStamp, movementX, movementY }) => {
      lastMove = movementX === 0 && movementY === 0 ? timeStamp : -1
    },
    true,
  )
  addEventListener(
    'mousedown',
    (event) => {
      if (!event.isTrusted) return
      isProgram = event.timeStamp === lastMove
      const target = event.composedPath()[0]
      if (!isProgram) tell({ kind: 'press' })
      else if (isList(target)) {
        event.preventDefault()
        if (target instanceof HTMLElement) target.focus()
      }
    },
    true,
  )
  addEventListener(
    'click',
    (event) => {
      const target = event.composedPath()[0]
      if (!event.isTrusted || !isProgram) return
      if (target instanceof HTMLInputElement && OPENS_AT_CLICK.test(target.type))
        event.preventDefault()
    },
    true,
  )
}

/**
 * Tells of what the person does in the app's page, which lending the keyboard would interrupt. Should the
 * person press into the page at that very moment, a program's key comes here: it goes no further.
 * @param {{ readonly announces: string }} keys
 * @param {(report: Report) => void} tell
 * @returns {(event: KeyboardEvent) => boolean} whether a program pressed the key
 */
export function watchTyping({ announces }, tell) {
  let told = -1
  let announced = -1
  /** @param {boolean} isComposing */
  const report = (isComposing) => {
    told = performance.now()
    tell({ kind: 'typing', isComposing })
  }
  addEventListener(
    'keydown',
    (event) => {
      const { isTrusted, isComposing, key, timeStamp } = event
      if (!isTrusted) return
      if (key === announces) {
        announced = timeStamp
        tell({ kind: 'astray' })
      }
      if (timeStamp === announced) return stop(event)
      announced = -1
      if (performance.now() - told > 100) report(isComposing)
    },
    true,
  )
  // Text that no key writes.
  addEventListener(
    'beforeinput',
    (event) => {
      if (event.isTrusted && announced !== -1) stop(event)
    },
    true,
  )
  addEventListener('mousedown', ({ isTrusted }) => isTrusted && tell({ kind: 'press' }), true)
  addEventListener('compositionstart', () => report(true), true)
  addEventListener('compositionend', () => report(false), true)
  return () => false
}
