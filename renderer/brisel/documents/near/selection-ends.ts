import { onEvent } from '../../../lib/page/on-event'
import { placeIn } from '../text/caret'
import { textFieldIn } from '../text/text-fields'
import { drawnBlock } from './show-block'

type End = readonly [node: Node, offset: number]

/** The same letter in a table that was drawn since: most of its rows still rest, as the lines that they were. */
function placeInTable(table: HTMLElement, [node, offset]: readonly [Text, number]): End {
  const [last = '', ...above] = node.data.slice(0, offset).split('\n').toReversed()
  // The first line of all names the columns.
  let left = above.length - 1
  for (let part = node.parentElement; part?.previousElementSibling instanceof HTMLElement;) {
    part = part.previousElementSibling
    left += part.textContent.split('\n').length
  }
  for (const part of table.querySelectorAll('[data-row], [data-resting]')) {
    const text = part.matches('[data-resting]') ? part.firstChild : null
    const lines = text instanceof Text ? text.data.split('\n') : ['']
    if (left < lines.length) {
      const start = lines.slice(0, left).reduce((sum, line) => sum + line.length + 1, 0)
      return text ? [text, start + last.length] : [part, 0]
    }
    left -= lines.length
  }
  return [table, 0]
}

/** The same place in a block that was drawn since. */
function placeOnceDrawn([node, offset]: End, resting: HTMLElement | null): End {
  const block = resting && drawnBlock(resting.dataset['blockId'] ?? '')
  if (!block) return [node, offset]
  if (block.dataset['type'] === 'table' && node instanceof Text) {
    return placeInTable(block, [node, offset])
  }
  const field = textFieldIn(block)
  return field ? placeIn(field, node instanceof Text ? offset : 'start') : [block, 0]
}

const restingAround = (node: Node): HTMLElement | null =>
  (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>(
    '[data-resting] [data-block-id]',
  ) ?? null

/** A selection can end in words that are not drawn yet. They are then, and it ends at the same letter. */
export const drawSelectionEnds = (page: HTMLElement): (() => void) =>
  onEvent(document, 'selectionchange', () => {
    const selection = getSelection()
    const { anchorNode, focusNode } = selection ?? {}
    if (!selection || !anchorNode || !focusNode || !page.contains(focusNode)) return
    const ends = [restingAround(anchorNode), restingAround(focusNode)] as const
    if (!ends[0] && !ends[1]) return
    const anchor = [anchorNode, selection.anchorOffset] as const
    const focus = [focusNode, selection.focusOffset] as const
    const [anchorNow, focusNow] = [
      placeOnceDrawn(anchor, ends[0]),
      placeOnceDrawn(focus, ends[1]),
    ] as const
    selection.setBaseAndExtent(...anchorNow, ...focusNow)
  })
