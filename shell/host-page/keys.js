// Runs in the host page and, hidden from the page, in every frame of every view.

/** @import { Chord, StrayKey } from './calls' */

/**
 * Keeps the browser's own shortcuts from acting: they would reload or close the window, or open
 * others. The rest of the app learns of each such chord. `early` cancels before the page hears of
 * the key, so that a page can't let one through; otherwise the page may take the key for itself. What a
 * program presses means the page alone.
 * @param {boolean} early
 * @param {(chord: Chord) => void} report
 * @param {(event: KeyboardEvent) => boolean} [isProgram]
 */
export function watchKeys(early, report, isProgram = () => false) {
  const onMac = navigator.platform.startsWith('Mac')

  /** Chords that edit text or move the caret. @param {KeyboardEvent} event */
  const edits = (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, target } = event
    if (/^(Arrow|Home$|End$|Enter$|Insert$|Backspace$|Dead$)/.test(key))
      return !altKey || onMac || !/^(ArrowLeft|ArrowRight|Home)$/.test(key)
    if (key === 'Delete') return !shiftKey || !(ctrlKey || metaKey)
    if (altKey) return onMac && !metaKey
    if (onMac && ctrlKey) return true
    if (/^u$/i.test(key)) return target instanceof HTMLElement && target.isContentEditable
    return shiftKey ? /^[vz]$/i.test(key) : /^[abcivxyz ]$/i.test(key)
  }

  /** @param {KeyboardEvent} event */
  const isShortcut = (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event
    if (/^(F\d+|Browser.*|Launch.*)$/.test(key)) return !(key === 'F10' && shiftKey)
    if (!(ctrlKey || metaKey || altKey) || /^(Control|Meta|Alt|AltGraph|Shift)$/.test(key))
      return false
    return !event.getModifierState('AltGraph') && !edits(event)
  }

  /** To close and to reload: no page hears of these. Keyboards without Latin letters go by the place. */
  /** @param {KeyboardEvent} event */
  const isOfWindow = ({ key, code, altKey }) =>
    !altKey && (/^[rw]$/i.test(key) || (!/^[a-z]$/i.test(key) && /^Key[RW]$/.test(code)))

  /** @param {KeyboardEvent} event */
  const take = (event) => {
    if (event.defaultPrevented && !early) return
    event.preventDefault()
    if (early && isOfWindow(event)) event.stopImmediatePropagation()
    const { key, code, ctrlKey: ctrl, metaKey: meta, altKey: alt, shiftKey: shift } = event
    report({ key, code, ctrl, meta, alt, shift })
  }

  preventWheelZoom()
  addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted || !isShortcut(event) || isProgram(event)) return
      if (early) return take(event)
      // Added anew at each key, it stays behind all listeners of the page.
      removeEventListener('keydown', take)
      addEventListener('keydown', take, { once: true })
    },
    true,
  )
}

/**
 * Ctrl and the wheel would zoom the whole window. A listener that can prevent it slows scrolling, so it
 * is there only while the key is down. Who presses it elsewhere is noticed by the pointer, at the latest by the wheel.
 */
function preventWheelZoom() {
  /** @param {WheelEvent} event */
  const prevent = (event) => {
    if (event.ctrlKey) event.preventDefault()
  }
  const options = { capture: true, passive: false }
  const stop = () => removeEventListener('wheel', prevent, options)
  /** @param {MouseEvent} event */
  const look = ({ ctrlKey }) => (ctrlKey ? addEventListener('wheel', prevent, options) : stop())
  for (const type of /** @type {const} */ (['wheel', 'mousemove']))
    addEventListener(type, look, { capture: true, passive: true })
  addEventListener(
    'keydown',
    ({ key }) => {
      if (key === 'Control') addEventListener('wheel', prevent, options)
    },
    true,
  )
  addEventListener('keyup', ({ ctrlKey }) => !ctrlKey && stop(), true)
  addEventListener('blur', stop)
}

/** Such a key exists nowhere: it announces a program's, to this view or another. @param {string} key */
export const isOfProgram = (key) => (key.codePointAt(0) ?? 0) >= 0xf0000

/**
 * A key that came where the person doesn't type, to be pressed again where they do.
 * @param {KeyboardEvent} event
 * @returns {StrayKey}
 */
export function strayKey(event) {
  const { type, key, code, keyCode, location, repeat, timeStamp } = event
  const modifiers =
    Number(event.altKey) +
    2 * Number(event.ctrlKey) +
    4 * Number(event.metaKey) +
    8 * Number(event.shiftKey)
  return {
    kind: 'stray',
    type: type === 'keydown' ? 'keydown' : 'keyup',
    at: performance.timeOrigin + timeStamp,
    key,
    code,
    keyCode,
    location,
    repeat,
    modifiers,
  }
}
