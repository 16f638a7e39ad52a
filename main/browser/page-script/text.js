import { anyTextOf, childrenOf, contentOf, isDrawn, shownTextOf, slottedIn } from './dom.js'
import { isSecret } from './secrets.js'

/** @import { PageWorld } from './world.js' */

// What somebody wrote into a secret editor stands in the page as text. It is read nowhere.

/** Where typed text is part of the page's own. */
const EDITORS = '[contenteditable], textarea'

/** @param {PageWorld} world @param {Element} element */
const holdsSecret = (world, element) =>
  [...Element.prototype.querySelectorAll.call(element, EDITORS)].some((editor) =>
    isSecret(world, editor),
  )

/**
 * @param {PageWorld} world @param {Element} element
 * @param {(element: Element) => string} read how an element without secrets is read
 * @returns {string}
 */
function textBy(world, element, read) {
  if (isSecret(world, element)) return ''
  if (!holdsSecret(world, element)) return read(element)
  return [...childrenOf(element)]
    .map((child) => {
      if (!(child instanceof Element)) return contentOf(child) ?? ''
      return isDrawn(child) ? textBy(world, child, read) : ''
    })
    .join('\n')
}

/** An element's text, for a name: where nothing shows, what it holds. @param {PageWorld} world @param {Element} element */
export const textOf = (world, element) => textBy(world, element, anyTextOf)

/** What people read there, and no source of a script. @param {PageWorld} world @param {Element} element */
export const readableText = (world, element) => textBy(world, element, shownTextOf)

/** The words that a component's own button, say, was given. @param {PageWorld} world @param {Element} element */
export const slottedText = (world, element) =>
  slottedIn(element)
    .map((node) => (node instanceof Element ? textOf(world, node) : contentOf(node)))
    .join(' ')

/**
 * The words that an element holds, beside one of those in it.
 * @param {PageWorld} world @param {Document} document @param {Element} element @param {Element} [beside]
 */
export function wordsOf(world, document, element, beside) {
  if (isSecret(world, element)) return ''
  /** @param {Node} node */
  const accept = (node) => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    const isLeftOut = node === beside || isSecret(world, node)
    return isLeftOut ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
  }
  const kinds = NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT
  const walker = Document.prototype.createTreeWalker.call(document, element, kinds, accept)
  let words = ''
  while (walker.nextNode()) words += contentOf(walker.currentNode)
  return words
}
