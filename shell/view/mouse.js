// Runs hidden from the page in every frame. A program looks where its press will go, and until it comes a page can
// slide another site's frame there. So a frame lets through a program's press only if that was meant for it.

import { hearFirst } from './hearing.js'

/** @import { Report } from '../host-page/calls' */

/** What opens a window of the browser's own at a click. */
const OPENS_AT_CLICK = /^(color|date|datetime-local|month|time|week)$/

/** With another button held, one that goes down or up comes as a move. */
const TELL_OF_BUTTONS = /** @type {const} */ (['pointerdown', 'pointermove', 'pointerup'])
const COME_OF_THEM = /** @type {const} */ ([
  'mousedown',
  'mouseup',
  'click',
  'auxclick',
  'dblclick',
  'contextmenu',
])

/** Keyboards and screen readers click without a pointer. @param {MouseEvent} event */
const isOfMouse = (event) => !(event instanceof PointerEvent) || event.pointerType === 'mouse'

/**
 * What a program's press opens would lie above the whole app, also for a page that nobody sees.
 * @param {{
 *   readonly mark: number, readonly isAdmitted: () => boolean, readonly tellPage: () => void,
 *   readonly isList: (target: EventTarget | undefined) => boolean,
 * }} settings `mark` is the pressure to the side that a program's presses have, and no mouse's.
 * @param {(report: Report) => void} tell
 * @param {{ isProgram: boolean }} last who pressed something last
 * @returns {{ come: () => void, hasCome: (since: number) => boolean | null }} whether something of a program's has come
 * here. Null where the page itself has.
 */
export function guardMouse({ mark, isAdmitted, tellPage, isList }, tell, last) {
  let isRefused = false
  const begunAt = Date.now()
  let cameAt = -Infinity
  const come = () => {
    cameAt = Date.now()
  }
  for (const type of TELL_OF_BUTTONS)
    hearFirst(type, (event) => {
      if (!event.isTrusted || event.button === -1) return
      last.isProgram = event.tangentialPressure === mark
      isRefused = last.isProgram && !isAdmitted()
      if (!isRefused) {
        if (last.isProgram) come()
        return
      }
      // Prevented, it would hide the press itself from us.
      event.stopImmediatePropagation()
      if (type === 'pointerdown') tell({ kind: 'refused', number: 0 })
    })
  for (const type of COME_OF_THEM)
    hearFirst(type, (event) => {
      if (!isRefused || !event.isTrusted || !isOfMouse(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    })
  hearFirst('dragover', ({ isTrusted }) => {
    if (!isTrusted) return
    come()
    tellPage()
  })
  hearFirst('mousedown', (event) => {
    if (!event.isTrusted) return
    const target = event.composedPath()[0]
    if (!last.isProgram) tell({ kind: 'press' })
    else if (isList(target)) {
      event.preventDefault()
      if (target instanceof HTMLElement) target.focus()
    }
  })
  hearFirst('click', (event) => {
    const target = event.composedPath()[0]
    if (!event.isTrusted || !last.isProgram) return
    if (target instanceof HTMLInputElement && OPENS_AT_CLICK.test(target.type))
      event.preventDefault()
  })
  return { come, hasCome: (since) => cameAt >= since || (begunAt >= since ? null : false) }
}
