/**
 * Finds the blocks that a range touches, in page order: the single block around the whole range if
 * there is one, otherwise the unbroken run of blocks that the range meets.
 */
const BLOCK = '[data-block-id]'

/** The elements of all blocks in which some of a range lies. */
export function touchedBlocks(page: HTMLElement, range: Range): readonly HTMLElement[] {
  const { commonAncestorContainer: around } = range
  const own = (around instanceof Element ? around : around.parentElement)?.closest<HTMLElement>(
    BLOCK,
  )
  if (own) return page.contains(own) ? [own] : []
  const blocks = [...page.querySelectorAll<HTMLElement>(BLOCK)]
  const first = blocks.findIndex((block) => range.intersectsNode(block))
  // Without a later block outside the range this is -1, and the run goes on to the last block.
  const end = blocks.findIndex((block, at) => at > first && !range.intersectsNode(block))
  return first < 0 ? [] : blocks.slice(first, end < 0 ? undefined : end)
}
