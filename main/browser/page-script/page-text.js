import { childrenOf, contentOf, elementsIn, shadowOf } from './dom.js'
import { outwards } from './focus.js'
import { isSecret } from './secrets.js'
import { readableText } from './text.js'

/** @import { PageWorld } from './world.js' */

/**
 * What people read in a page. What its components draw is no part of the text that the engine tells of their hosts.
 * @param {Document} document @param {PageWorld} world @param {Element} body
 */
export function pageText(document, world, body) {
  /** @type {Set<Node>} */
  const composed = new Set()
  for (const element of elementsIn(document, body)) {
    if (!shadowOf(element) && !(element instanceof HTMLSlotElement)) continue
    for (const node of outwards(element)) {
      if (composed.has(node)) break
      composed.add(node)
    }
  }
  /** @param {Node} node @returns {string} */
  const read = (node) => {
    if (node instanceof Text) return (contentOf(node) ?? '').replaceAll(/\s+/g, ' ')
    if (!(node instanceof Element) || isSecret(world, node)) return ''
    const { display, visibility } = getComputedStyle(node)
    if (display === 'none') return ''
    const words = composed.has(node)
      ? partsOf(node)
          .filter((part) => visibility === 'visible' || part instanceof Element)
          .map(read)
          .join('')
      : readableText(world, node)
    if (display === 'table-cell') return ` ${words} `
    return /^(?:inline|contents)/.test(display) ? words : `\n${words}\n`
  }
  return composed.has(body) ? read(body) : readableText(world, body)
}

/** What is drawn in an element's place. @param {Element} element @returns {readonly Node[]} */
function partsOf(element) {
  const given = element instanceof HTMLSlotElement ? element.assignedNodes() : []
  return given.length > 0 ? given : [...childrenOf(shadowOf(element) ?? element)]
}
