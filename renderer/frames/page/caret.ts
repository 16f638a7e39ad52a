/** Where somebody writes in a text, so that they can go on in the same text of a page that was built anew. */

/** So many letters and line breaks stand before each end of the selection: where it begins, and at the caret. */
export type Selected = readonly [from: number, to: number]

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.nodeName === 'BR' ? 1 : 0

function* pieces(root: Node): Generator<Node> {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) if (lengthOf(walker.currentNode) > 0) yield walker.currentNode
}

function offsetOf(block: HTMLElement, node: Node | null, at: number): number | null {
  if (!node || !block.contains(node)) return null
  const before = document.createRange()
  before.setStart(block, 0)
  before.setEnd(node, at)
  return [...pieces(before.cloneContents())].reduce((sum, one) => sum + lengthOf(one), 0)
}

/** Null where the caret is elsewhere. */
export function selectedIn(block: HTMLElement): Selected | null {
  const {
    anchorNode = null,
    anchorOffset = 0,
    focusNode = null,
    focusOffset = 0,
  } = getSelection() ?? {}
  const to = offsetOf(block, focusNode, focusOffset)
  return to === null ? null : [offsetOf(block, anchorNode, anchorOffset) ?? to, to]
}

function placeAt(block: HTMLElement, at: number): readonly [Node, number] {
  let left = at
  for (const node of pieces(block)) {
    if (node instanceof Text && left <= node.length) return [node, left]
    if (left === 0) {
      const place = document.createRange()
      place.setStartBefore(node)
      return [place.startContainer, place.startOffset]
    }
    left -= lengthOf(node)
  }
  return [block, block.childNodes.length]
}

export const select = (block: HTMLElement, [from, to]: Selected): void =>
  getSelection()?.setBaseAndExtent(...placeAt(block, from), ...placeAt(block, to))
