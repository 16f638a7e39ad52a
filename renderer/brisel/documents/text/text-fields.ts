/** In these the texts of blocks are written. Cells of tables, titles of charts and captions are others. */
const TEXT_FIELD = '.doc-editable[data-block]'

/** The first one in a block, or in the page. */
export const textFieldIn = (place: Element | null | undefined): HTMLElement | null =>
  place?.querySelector<HTMLElement>(TEXT_FIELD) ?? null

export const textFieldAround = (node: Node | null, wanted = TEXT_FIELD): HTMLElement | null =>
  (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>(wanted) ?? null

/** A cell or a caption counts as well. */
export const anyFieldAround = (node: Node | null): HTMLElement | null =>
  textFieldAround(node, '.doc-editable')
