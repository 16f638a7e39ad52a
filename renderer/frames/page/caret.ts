/** Where somebody writes in a text, so that they can go on in the same text of a page that was built anew. */

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.nodeName === 'BR' ? 1 : 0

function* pieces(root: Node): Generator<Node> {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) if (lengthOf(walker.currentNode) > 0) yield walker.currentNode
}

/** How many letters and line breaks stand before the caret. Null where it is elsewhere. */
export function caretIn(block: HTMLElement): number | null {
  const { focusNode = null, focusOffset = 0 } = getSelection() ?? {}
  if (!focusNode || !block.contains(focusNode)) return null
  const before = document.createRange()
  before.setStart(block, 0)
  before.setEnd(focusNode, focusOffset)
  return [...pieces(before.cloneContents())].reduce((sum, node) => sum + lengthOf(node), 0)
}

export function putCaret(block: HTMLElement, at: number): void {
  let left = at
  for (const node of pieces(block)) {
    if (node instanceof Text && left <= node.length) {
      getSelection()?.collapse(node, left)
      return
    }
    if (left === 0) {
      const place = document.createRange()
      place.setStartBefore(node)
      getSelection()?.collapse(place.startContainer, place.startOffset)
      return
    }
    left -= lengthOf(node)
  }
}
