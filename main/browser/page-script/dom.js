// Forms and documents let their fields and pictures hide their own members: `<input name="parentNode">`.
// So whatever may be one of them is read here past that.

/**
 * @template {object} Owner
 * @template {keyof Owner} Name
 * @param {Owner} prototype
 * @param {Name} name
 * @returns {(node: Owner) => Owner[Name]}
 */
function reader(prototype, name) {
  const property = Object.getOwnPropertyDescriptor(prototype, name)
  return (node) => property?.get?.call(node)
}

export const bodyOf = reader(Document.prototype, 'body')
export const rootElementOf = reader(Document.prototype, 'documentElement')
export const scrollerOf = reader(Document.prototype, 'scrollingElement')
export const titleOf = reader(Document.prototype, 'title')
export const activeInDocument = reader(Document.prototype, 'activeElement')
export const activeInShadow = reader(ShadowRoot.prototype, 'activeElement')
export const parentOf = reader(Node.prototype, 'parentNode')
export const isConnected = reader(Node.prototype, 'isConnected')
export const contentOf = reader(Node.prototype, 'textContent')
export const childrenOf = reader(Node.prototype, 'childNodes')
export const shadowOf = reader(Element.prototype, 'shadowRoot')
export const slotOf = reader(Element.prototype, 'assignedSlot')
export const labelledControlOf = reader(HTMLLabelElement.prototype, 'control')
const tagNameOf = reader(Element.prototype, 'tagName')
const renderedText = reader(HTMLElement.prototype, 'innerText')
const editability = reader(HTMLElement.prototype, 'isContentEditable')

/** @param {Element} element */
export const tagOf = (element) => tagNameOf(element).toLowerCase()

/** @param {Element} element @param {string} name */
export const attributeOf = (element, name) => Element.prototype.getAttribute.call(element, name)

/** @param {Element} element @param {string} selector */
export const matches = (element, selector) => Element.prototype.matches.call(element, selector)

/** @param {Node} container @param {Node} node */
export const contains = (container, node) => Node.prototype.contains.call(container, node)

/** @param {Element} element */
export const boxOf = (element) => Element.prototype.getBoundingClientRect.call(element)

/** Editable in fact, which also holds for what lies inside an editor. @param {Element} element */
export const isEditable = (element) => element instanceof HTMLElement && editability(element)

/** Some editors are a page of their own, in a frame. @param {Element} element */
export function framedEditor(element) {
  const framed = element instanceof HTMLIFrameElement ? element.contentDocument : null
  const body = framed && bodyOf(framed)
  return body && editability(body) ? body : null
}

/** @param {Element} element */
export const shownTextOf = (element) =>
  (element instanceof HTMLElement ? renderedText(element) : contentOf(element)) || ''

/** What an element shows as text, else what it holds. @param {Element} element */
export const anyTextOf = (element) => shownTextOf(element) || contentOf(element) || ''

/** What was put into an element of a component from outside. @param {Element} element */
export const slottedIn = (element) =>
  [...Element.prototype.querySelectorAll.call(element, 'slot')].flatMap((slot) =>
    slot instanceof HTMLSlotElement ? slot.assignedNodes({ flatten: true }) : [],
  )

/**
 * Every element below a root, with what lies in open shadow roots.
 * @param {Document} document
 * @param {Node} root
 * @returns {Generator<Element>}
 */
export function* elementsIn(document, root) {
  const walker = Document.prototype.createTreeWalker.call(document, root, NodeFilter.SHOW_ELEMENT)
  while (walker.nextNode()) {
    const element = /** @type {Element} */ (walker.currentNode)
    yield element
    const shadow = shadowOf(element)
    if (shadow) yield* elementsIn(document, shadow)
  }
}

/** @param {string | null | undefined} text @param {number} most */
export const clean = (text, most) => (text ?? '').replaceAll(/\s+/g, ' ').trim().slice(0, most)

/** @returns {import('./types').ViewportSize} */
export const viewportSize = () => ({
  width: Math.round(innerWidth),
  height: Math.round(innerHeight),
})

/** @param {Element} element */
export const isDrawn = (element) => Element.prototype.checkVisibility.call(element)

const DRAWN_BY_OTHERS =
  'input:is([type=checkbox], [type=radio], [type=file], [role=combobox]), .ace_editor > textarea'

/**
 * What people see and press of an element: many pages hide their switches, and draw others in their place.
 * @param {Element} element
 */
export function shownPart(element) {
  const box = boxOf(element)
  if (!matches(element, DRAWN_BY_OTHERS) || isShown(element, box)) return element
  const drawing = box.width > 0 && isDrawn(element) ? parentOf(element) : null
  if (drawing instanceof Element) return drawing
  const labels = /** @type {HTMLInputElement} */ (element).labels ?? []
  return [...labels].find((label) => isShown(label, boxOf(label))) ?? element
}

/** @param {Element} element @param {import('./types').Box} box */
export function isShown(element, box) {
  // Also what lies in a closed part of the page has a size.
  if (box.width <= 0 || box.height <= 0 || !isDrawn(element)) return false
  const { visibility, display, opacity } = getComputedStyle(element)
  return visibility !== 'hidden' && display !== 'none' && Number(opacity || 1) > 0
}
