import { childrenOf, clean, labelledControlOf, shadowOf, tagOf, viewportSize } from './dom.js'
import { describe, idOf, roleOf } from './elements.js'
import { outwards } from './focus.js'
import { readableText } from './text.js'

/** @import { ControlAtPoint, ReachAnswer } from './types' */
/** @import { PageWorld } from './world.js' */

/** Roles on which a press by position is refused: nobody could judge what it does. */
const POINT_CONTROLS =
  /^(?:button|link|menuitem|menuitemcheckbox|menuitemradio|tab|option|treeitem|clickable)$/

/** Where else to press what is covered in part, as shares of its width and height. */
const OTHER_PLACES = [
  [0.5, 0.5],
  [0.15, 0.5],
  [0.85, 0.5],
  [0.5, 0.15],
  [0.5, 0.85],
]
const LONGEST_WORDS = 60

/** What gets a press there. @param {Document} document @param {number} x @param {number} y */
export function topAt(document, x, y) {
  let top = Document.prototype.elementFromPoint.call(document, x, y)
  for (;;) {
    const deeper = top && shadowOf(top)?.elementFromPoint(x, y)
    if (!deeper || deeper === top) return top && (slotAt(top, x, y) ?? top)
    top = deeper
  }
}

/**
 * Words that a component was given are its host's, but a press on them is one on what shows them.
 * @param {Element} host @param {number} x @param {number} y
 */
function slotAt(host, x, y) {
  if (!shadowOf(host)) return null
  for (const child of childrenOf(host)) {
    const slot = child instanceof Text ? child.assignedSlot : null
    if (!slot) continue
    const words = new Range()
    words.selectNodeContents(child)
    for (const { left, top, right, bottom } of words.getClientRects())
      if (x >= left && x <= right && y >= top && y <= bottom) return slot
  }
  return null
}

/** @param {Element} element */
export const isFrame = (element) => /^(?:i?frame|object|embed)$/.test(tagOf(element))

/**
 * Whose press it is when `top` is pressed: the element's own, as on its label, or that of a control within it.
 * @param {Element | null} top @param {Element} element @returns {'own' | 'inner' | null}
 */
function pressOf(top, element) {
  let isInner = false
  // What lies in another page is never the element's own.
  if (top && isFrame(top) && top !== element) return null
  for (const node of outwards(top)) {
    if (node === element) return isInner ? 'inner' : 'own'
    if (!(node instanceof Element)) continue
    if (!isInner && node instanceof HTMLLabelElement && labelledControlOf(node) === element)
      return 'own'
    isInner ||= roleOf(node) !== null
  }
  return null
}

/** The parts of an element's boxes that are in view: a link may go on in the next line. @param {Element} element */
function boxesInView(element) {
  const view = viewportSize()
  return [...Element.prototype.getClientRects.call(element)]
    .map(({ left, top, right, bottom }) => {
      const [x, y] = [Math.max(0, left), Math.max(0, top)]
      return {
        x,
        y,
        width: Math.min(view.width, right) - x,
        height: Math.min(view.height, bottom) - y,
      }
    })
    .filter(({ width, height }) => width > 0 && height > 0)
    .toSorted((one, other) => other.width * other.height - one.width * one.height)
}

/**
 * Where a press reaches an element and nothing else.
 * @param {Document} document @param {PageWorld} world
 * @param {Element | null} element @param {readonly [number, number]} at
 * @returns {ReachAnswer}
 */
export function pointOn(document, world, element, at) {
  if (!element) return { ok: false, covering: null }
  const labels = element instanceof HTMLInputElement ? [...(element.labels ?? [])] : []
  const points = [element, ...labels].flatMap((part) =>
    boxesInView(part).flatMap(({ x, y, width, height }) =>
      [at, ...OTHER_PLACES].map(([across = 0, down = 0]) => ({
        x: x + width * across,
        y: y + height * down,
      })),
    ),
  )
  let within = null
  for (const point of points) {
    const press = pressOf(topAt(document, point.x, point.y), element)
    if (press === 'own') return { ok: true, ...point }
    if (press === 'inner') within ??= point
  }
  if (within) return { ok: true, ...within }
  const [first] = points
  return { ok: false, covering: first ? whatLiesAt(document, world, first) : null }
}

/** @param {Document} document @param {PageWorld} world @param {{ readonly x: number, readonly y: number }} point */
function whatLiesAt(document, world, { x, y }) {
  const top = topAt(document, x, y)
  const control = nearestControl(document, world, top)
  if (control) return control
  const name = top ? clean(readableText(world, top), LONGEST_WORDS + 1) : ''
  // More tells no place in the page.
  return name === '' || name.length > LONGEST_WORDS ? null : { id: null, role: 'text', name }
}

/** @param {Document} document @param {PageWorld} world @param {Element | null} top @returns {ControlAtPoint | null} */
function nearestControl(document, world, top) {
  for (const element of outwards(top)) {
    const role = element instanceof Element ? roleOf(element) : null
    if (role === null || !(element instanceof Element)) continue
    const { id, name } = describe(world, document, { element, role, id: idOf(world, element) })
    return { id, role, name }
  }
  return null
}

/**
 * @param {Document} document @param {PageWorld} world
 * @param {{ readonly x: number, readonly y: number }} point
 * @returns {ControlAtPoint | null}
 */
export function controlAt(document, world, { x, y }) {
  const top = topAt(document, x, y)
  const control = nearestControl(document, world, top)
  return control && top && !isFrame(top) && POINT_CONTROLS.test(control.role) ? control : null
}
