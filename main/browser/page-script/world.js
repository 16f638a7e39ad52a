import { aimedAt, elementAt, isMadeControl } from './aim.js'
import { bodyOf, boxOf, clean, elementsIn, isConnected, isShown, shownPart } from './dom.js'
import { rootElementOf, scrollerOf, shadowOf, tagOf, titleOf, viewportSize } from './dom.js'
import { describe, idOf, isDisabled, roleOf } from './elements.js'
import { focusElement, focusField, isFocusSecret, isInField } from './focus.js'
import { selectOptions } from './options.js'
import { fillWhole, heldBack, writtenIn } from './fields.js'
import { controlAt, pointOn } from './reach.js'
import { isSecret, watchRoot, watchSecrets } from './secrets.js'
import { pageText } from './page-text.js'
import { readableText } from './text.js'

/** @import { Box, LocateAnswer, PageRead, PageRequest, ViewportSize } from './types' */

/**
 * What is remembered of one document, hidden from its page.
 * @typedef {object} PageWorld
 * @property {Map<number, Element>} ids
 * @property {WeakMap<Element, number>} byElement
 * @property {number} next
 * @property {WeakSet<Element>} secret A field stays secret, whatever a page makes of it.
 * @property {MutationObserver | null} observer
 * @property {WeakSet<Node>} watched
 * @property {Set<Element> | null} wrong Fields that kept a form from being sent. Null before anybody has asked.
 */

const MAX_TITLE = 300

/** @returns {PageWorld} */
export const newWorld = () => ({
  ids: new Map(),
  byElement: new WeakMap(),
  next: 1,
  secret: new WeakSet(),
  observer: null,
  watched: new WeakSet(),
  wrong: null,
})

/** @param {Document} document @param {PageWorld} world @param {PageRequest} request */
export function pageWorld(document, world, request) {
  switch (request.kind) {
    case 'snapshot':
      return snapshot(document, world, request)
    case 'locate':
      return locate(world, elementOf(world, request.id), request.reveal)
    case 'viewport':
      return viewportSize()
    case 'focusedSecret':
      return { secret: isFocusSecret(world, document) }
    case 'typingFocus': {
      const inField = isInField(document, elementOf(world, request.id))
      return { secret: isFocusSecret(world, document), inField }
    }
    case 'focusField':
      return focusField(world, document, elementOf(world, request.id), request.select)
    case 'focus':
      return focusElement(world, document, elementOf(world, request.id), request.editing)
    case 'select':
      return selectOptions(world, elementOf(world, request.id), request.values)
    case 'reach':
      return pointOn(document, world, elementOf(world, request.id), request.at)
    case 'written':
      return writtenIn(world, elementOf(world, request.id))
    case 'fill':
      return { ok: fillWhole(elementOf(world, request.id), request.text) }
    case 'heldBack':
      return heldBack(document, world)
    case 'aim': {
      const { id, point = null } = request
      const isGone = id !== undefined && !elementOf(world, id)
      const on = id === undefined ? point : elementOf(world, id)
      return { url: location.href, on: isGone ? null : aimedAt(document, world, on) }
    }
    case 'target':
      return request.id === undefined
        ? elementAt(document, request.point ?? null)
        : elementOf(world, request.id)
    case 'notice':
      return { isNotice: location.protocol === 'chrome-error:' }
    case 'atPoint':
      return controlAt(document, world, request)
    case 'watch':
      watchSecrets(world, document)
      return { ok: true }
  }
}

/** @param {PageWorld} world @param {number} id */
function elementOf(world, id) {
  const element = world.ids.get(id)
  return element && isConnected(element) ? element : null
}

/** @param {Box} box @param {ViewportSize} viewport */
const isInView = (box, viewport) =>
  box.x < viewport.width &&
  box.y < viewport.height &&
  box.x + box.width > 0 &&
  box.y + box.height > 0

/**
 * @param {Document} document @param {PageWorld} world
 * @param {import('./types').PageRequests['snapshot'][0]} request
 * @returns {PageRead}
 */
function snapshot(document, world, { from = 0, maxText, maxElements, asSeen = false }) {
  for (const [id, element] of world.ids) {
    if (isConnected(element)) continue
    world.ids.delete(id)
    world.byElement.delete(element)
  }
  const viewport = viewportSize()
  const body = bodyOf(document)
  const text = body ? tidy(textFor(document, world, body, maxText)) : ''
  const scroller = scrollerOf(document) ?? rootElementOf(document)
  return {
    url: location.href,
    title: clean(titleOf(document), MAX_TITLE),
    scroll: {
      y: Math.round(scrollY),
      height: Math.round(scroller?.scrollHeight ?? 0),
      viewport: viewport.height,
    },
    text: text.slice(from, from + maxText),
    truncated: text.length > from + maxText,
    viewport,
    ...listElements(document, world, viewport, { maxElements, asSeen }),
  }
}

/**
 * Whoever wants none only hears whether there is any: so a page is watched every second while the person works in it.
 * @param {Document} document @param {PageWorld} world @param {Element} body @param {number} most
 */
const textFor = (document, world, body, most) =>
  most > 0 ? pageText(document, world, body) : readableText(world, body)

/** No blank lines, and no runs of spaces. @param {string} text */
const tidy = (text) =>
  text
    .replaceAll(/[ \t]+/g, ' ')
    .replaceAll(/\n\s*\n+/g, '\n')
    .trim()

/**
 * @param {Document} document @param {PageWorld} world @param {ViewportSize} viewport
 * @param {{ readonly maxElements: number, readonly asSeen: boolean }} request
 * @returns {Pick<PageRead, 'elements' | 'boxes' | 'frames'>}
 */
function listElements(document, world, viewport, { maxElements, asSeen }) {
  const found = []
  const frames = []
  // A page whose connection broke off at once may have no element at all.
  for (const element of elementsIn(document, bodyOf(document) ?? document)) {
    const shadow = shadowOf(element)
    if (shadow) watchRoot(world, shadow)
    const stated = roleOf(element)
    const isMade = stated === null && asSeen && isMadeControl(document, element)
    const role = isMade ? 'clickable' : stated
    if (role === null) continue
    const part = asSeen ? shownPart(element) : element
    const box = boxOf(part)
    const shown = isShown(part, box)
    const visible = shown && isInView(box, viewport)
    if (element instanceof HTMLIFrameElement && element.src)
      frames.push({ url: element.src, visible })
    if (shown) found.push({ element, role, isMade, box, visible })
  }
  const elements = []
  const boxes = []
  for (const { element, role, isMade, box, visible } of asSeen
    ? nearest(found, maxElements)
    : found.slice(0, maxElements)) {
    const id = idOf(world, element)
    const entry = describe(world, document, { element, role, id })
    // Nobody can tell what it is for.
    if (isMade && entry.name === '') continue
    elements.push(visible ? entry : { ...entry, offscreen: /** @type {const} */ (true) })
    if (visible) boxes.push({ id, ...rounded(box) })
  }
  return { elements, boxes, frames }
}

/**
 * Whoever is far down in a long page means what they see there.
 * @template {{ readonly visible: boolean }} Found
 * @param {readonly Found[]} found @param {number} most
 */
function nearest(found, most) {
  if (found.length <= most) return found
  const chosen = new Set(
    found.toSorted((one, other) => Number(other.visible) - Number(one.visible)).slice(0, most),
  )
  return found.filter((one) => chosen.has(one))
}

/** @param {Box} box */
const rounded = ({ x, y, width, height }) => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
})

/**
 * @param {PageWorld} world @param {Element | null} element @param {boolean} reveal
 * @returns {LocateAnswer}
 */
function locate(world, element, reveal) {
  if (!element) return { found: false }
  const part = shownPart(element)
  if (reveal)
    Element.prototype.scrollIntoView.call(part, {
      block: 'center',
      inline: 'center',
      behavior: 'instant',
    })
  const viewport = viewportSize()
  const { x, y, width, height } = boxOf(part)
  const box = { x, y, width, height }
  return {
    found: true,
    box,
    shown: isShown(part, box),
    inViewport: x >= 0 && y >= 0 && x + width <= viewport.width && y + height <= viewport.height,
    secret: isSecret(world, element),
    disabled: isDisabled(element),
    tag: tagOf(element),
    viewport,
  }
}
