import { onEvent } from '../../../lib/page/on-event'
import { placeIn } from '../text/caret'
import { textFieldIn } from '../text/text-fields'
import { drawnBlock } from './show-block'

type End = readonly [node: Node, offset: number]

/** The same place in a block that was drawn since. */
function placeOnceDrawn([node, offset]: End, resting: HTMLElement | null): End {
  const block = resting && drawnBlock(resting.dataset['blockId'] ?? '')
  if (!block) return [node, offset]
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
