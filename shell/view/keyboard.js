// Runs hidden from the page in every frame. The window has one keyboard: it is lent to a page for each key that
// a program presses there, and the person may be typing elsewhere at that very moment.

import { isOfProgram, strayKey } from '../host-page/keys.js'
import { hearFirst } from './hearing.js'
import { guardMouse } from './mouse.js'

/** @import { ProgramKeys, Report } from '../host-page/calls' */

/**
 * @typedef {object} Guard
 * @property {(event: KeyboardEvent) => boolean} isProgram whether a program pressed the key
 * @property {() => boolean} isProgramAtWork whether a program pressed something last
 */

/** Shorter than the pause that the person must make before the keyboard is lent. */
const OPEN_MS = 500

/** A busy browser reads its clocks a little apart, so one time for two keys comes out as two. */
const NEAR_MS = 20

/** For how long the keyboard may be on its way to a frame. */
const LEAD_MS = 250

/** A page hears of an element's loss of the focus a little before it hears of its own. */
const BLUR_MS = 100

/** The keys that open a list of the browser's own. */
const OPENS_LIST = /^( |Enter|F4|ArrowUp|ArrowDown)$/

/** @param {EventTarget | undefined} target */
const isList = (target) =>
  target instanceof HTMLSelectElement && !target.multiple && target.size < 2

/** What a key that exists nowhere says of the next one. @typedef {{ timeStamp: number, code: string }} Announced */

/** @type {Announced} */
const NOTHING = { timeStamp: -Infinity, code: '' }

/** @param {KeyboardEvent} event @param {Announced} announced */
const isAnnounced = ({ timeStamp, code }, announced) =>
  code === announced.code && Math.abs(timeStamp - announced.timeStamp) < NEAR_MS

/** @param {Event} event */
const stop = (event) => {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Keeps what a program meant for another view, and came here because the person pressed into this one just then.
 * @param {(report: Report) => void} tell
 */
function stopAstray(tell) {
  let announced = -1
  // Text that no key writes.
  hearFirst('beforeinput', (event) => {
    if (event.isTrusted && announced !== -1) stop(event)
  })
  /** @param {KeyboardEvent} event @param {boolean} isOwn */
  return (event, isOwn) => {
    if (!isOwn && isOfProgram(event.key)) {
      announced = event.timeStamp
      tell({ kind: 'astray', number: event.keyCode })
    }
    if (event.timeStamp !== announced) {
      announced = -1
      return false
    }
    stop(event)
    return true
  }
}

/**
 * A word that an input method composes would end as soon as the keyboard is lent.
 * @param {(report: Report) => void} tell
 */
function watchComposing(tell) {
  let isComposing = false
  /** @param {Event} event */
  const report = ({ isTrusted, type }) => {
    // The browser itself doesn't vouch for the end.
    const begins = isTrusted && type === 'compositionstart'
    if (begins === isComposing) return
    isComposing = begins
    tell({ kind: 'typing', isComposing })
  }
  // A page that goes tells of no end.
  for (const type of /** @type {const} */ (['compositionstart', 'compositionend', 'pagehide']))
    hearFirst(type, report)
}

/** @param {Element | null} element */
const isFrame = (element) =>
  element instanceof HTMLIFrameElement || element instanceof HTMLFrameElement

/** Timers rest where a page's scripts are off. @param {() => void} run */
const soon = (run) => {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = run
  port2.postMessage(null)
}

/**
 * A page that gets the keyboard anew begins around its frames, and each of these with nothing. Leads on to what had
 * the keys.
 * `restore` does so at once, and answers whether another frame has the keys now. `note` looks who has them, and answers
 * whether that is a frame.
 */
function keepFocus() {
  /** @type {Element | null} */
  let had = null
  /** What lost the focus last, while the page may still have had the keyboard. @type {Element | null} */
  let left = null
  let leftAt = 0
  const restore = () => {
    const active = document.activeElement
    if (left) had = null
    const element = active === document.body ? had : active
    if (!(element instanceof HTMLElement) || !element.isConnected) return false
    // The page itself must not have it: it would keep the keys next time.
    if (isFrame(element)) element.contentWindow?.focus()
    else if (element === had) element.focus({ preventScroll: true })
    return isFrame(element)
  }
  hearFirst('focusout', ({ target }) => {
    left = target instanceof Element ? target : null
    leftAt = performance.now()
  })
  addEventListener('blur', ({ target }) => {
    const active = document.activeElement
    if (target !== window) return
    if (active !== document.body) had = active
    else if (left) had = performance.now() - leftAt < BLUR_MS ? left : null
    left = null
  })
  // Whoever presses elsewhere means that.
  hearFirst('mousedown', () => {
    had = null
  })
  // By then the page has what it wants to have the focus itself.
  addEventListener('focus', ({ target }) => target === window && soon(restore))
  return {
    restore,
    // Nobody hears of a press that leads from one frame to another.
    note() {
      const active = document.activeElement
      if (isFrame(active)) had = active
      return isFrame(active)
    },
  }
}

/**
 * Lets through what was announced: a program's key comes right behind a key that exists nowhere, and bears its
 * time and place. Other keys are the person's. They pass only once the main process has let them, for as long as
 * the person goes on; the rest is handed back to be pressed again where the person is.
 * @param {ProgramKeys} keys
 * @param {(report: Report) => void} tell
 * @param {number} mark
 * @returns {Guard}
 */
export function guardKeyboard({ announces, opens, holds, admits, meets }, tell, mark) {
  // Right before a press or a key comes, a page could lead it into another site's: by moving a frame or the focus, or
  // by going there itself. So what is meant is this very document.
  let isAdmitted = false
  Reflect.set(globalThis, admits, (/** @type {boolean} */ isMeant) => {
    isAdmitted = isMeant
    return true
  })
  let announced = NOTHING
  let openUntil = -1
  const last = { isProgram: false }
  const isAstray = stopAstray(tell)
  const focus = keepFocus()
  /** Keys whose press went to the page: their release does, too. @type {Map<string, boolean>} */
  const held = new Map()

  /** @param {KeyboardEvent} event */
  const handBack = (event) => {
    // Nothing stops what an input method has begun.
    if (event.keyCode === 229) return
    stop(event)
    tell(strayKey(event))
  }
  hearFirst('keydown', (event) => {
    if (!event.isTrusted) return
    const { key, code, timeStamp } = event
    const isOwn = key === announces || key === opens || key === holds
    if (isAstray(event, isOwn)) return
    if (isOwn) {
      if (key === announces) {
        // It is announced once more, there. A frame that stands still never answers.
        if (performance.now() - timeStamp < LEAD_MS && focus.restore()) return stop(event)
        // By Shift: what comes does something where the focus is. A press of the mouse does so elsewhere.
        const isKept = event.shiftKey && !isAdmitted
        if (!isKept) announced = { timeStamp, code }
        tell({ kind: isKept ? 'refused' : 'announced', number: event.keyCode })
      } else openUntil = key === opens ? performance.now() + OPEN_MS : -1
      return stop(event)
    }
    const isProgram = isAnnounced(event, announced)
    if (isProgram) announced = NOTHING
    if (!isProgram && performance.now() > openUntil) return handBack(event)
    held.set(code, isProgram)
    last.isProgram = isProgram
    if (!isProgram) {
      openUntil = performance.now() + OPEN_MS
      tell({ kind: 'input' })
    } else if (
      isList(event.composedPath()[0]) &&
      OPENS_LIST.test(key) &&
      (event.altKey || !key.startsWith('Arrow'))
    )
      event.preventDefault()
  })
  hearFirst('keyup', (event) => {
    if (event.isTrusted && !held.delete(event.code)) handBack(event)
  })
  /** What is dragged may also be let go in a frame of the page's own. */
  const tellPage = () => {
    try {
      Reflect.get(window.top ?? window, meets)()
    } catch {
      // Of another site's frame this page can't be reached.
    }
  }
  const mouse = { mark, isAdmitted: () => isAdmitted, tellPage, isList }
  const { come, hasCome } = guardMouse(mouse, tell, last)
  Reflect.set(globalThis, meets, (/** @type {number | undefined} */ since) => {
    if (since === undefined) return come()
    focus.note()
    const isHere = hasCome(since)
    // Keys would go where the press did.
    if (isHere === false && window === window.top) window.focus()
    return isHere
  })
  watchComposing(tell)
  // What was handed back before this call is heard before its answer.
  Reflect.set(globalThis, announces, () => {
    tell({ kind: 'handedBack' })
    return focus.note()
  })
  return { isProgram: ({ code }) => held.get(code) === true, isProgramAtWork: () => last.isProgram }
}

/**
 * Tells of what the person does in the app's page, which lending the keyboard would interrupt. While it is lent the
 * page holds its keys back, so that all come in the order in which they were pressed, wherever they went.
 * @param {ProgramKeys} keys
 * @param {(report: Report) => void} tell
 * @returns {Guard}
 */
export function watchTyping({ opens, holds, releases }, tell) {
  const isAstray = stopAstray(tell)
  keepFocus()
  let told = -1
  let isHolding = false
  let held = 0
  /** This key has been held back before. */
  let passes = NOTHING
  /** @param {KeyboardEvent} event */
  const obeys = ({ key, timeStamp, code, keyCode }) => {
    if (key === opens) passes = { timeStamp, code }
    else if (key === holds) isHolding = true
    else if (key !== releases) return false
    // One that is still on its way goes first.
    else if (keyCode === heldCode(held)) isHolding = false
    return true
  }
  /** @param {KeyboardEvent} event */
  const hear = (event) => {
    if (!event.isTrusted) return
    if (obeys(event)) return stop(event)
    if (event.type === 'keydown' && isAstray(event, false)) return
    if (isHolding && !isAnnounced(event, passes) && event.keyCode !== 229) {
      held += 1
      tell({ ...strayKey(event), heldCode: heldCode(held) })
      return stop(event)
    }
    if (event.type === 'keyup' || performance.now() - told <= 100) return
    told = performance.now()
    tell({ kind: 'typing', isComposing: event.isComposing })
  }
  hearFirst('keydown', hear)
  hearFirst('keyup', hear)
  hearFirst('mousedown', ({ isTrusted }) => isTrusted && tell({ kind: 'press' }))
  watchComposing(tell)
  return { isProgram: () => false, isProgramAtWork: () => false }
}

/** A count as the number of a key, which a key that exists nowhere can bear. @param {number} count */
const heldCode = (count) => 1 + (count % 200)
