/** Two versions of a page, each with marks on the texts that differ. */
import { parse, serialize } from 'parse5'
import { putFirstInHead } from '../../../../shared/web-page/first-in-head'
import {
  attributeOf,
  baseElement,
  findEditableBlocks,
  plainText,
  type PageElement,
} from './page-blocks'

/**
 * Its value is the place of the change in `changes`, the same number in both pages.
 */
export const CHANGE_MARK = 'data-brisel-comparison-change'
/**
 * `comparePages` does not set this one; its style merely strengthens the outline of an element
 * that also has the change mark.
 */
export const ACTIVE_MARK = 'data-brisel-comparison-active'

export interface TextChange {
  /** Empty where the text is new. */
  readonly before: string
  /** Empty where the text is gone. */
  readonly after: string
  readonly inBefore: boolean
  readonly inAfter: boolean
}

export interface PageComparison {
  readonly before: string
  readonly after: string
  readonly changes: readonly TextChange[]
}

const STYLE = `<style>
[${CHANGE_MARK}] { outline: 2px solid rgb(38, 181, 207) !important; outline-offset: 5px !important;
  box-shadow: 0 0 0 5px rgba(38, 181, 207, .16) !important; transition: box-shadow .2s ease-out !important }
[${ACTIVE_MARK}] { outline-width: 3px !important; box-shadow: 0 0 0 9px rgba(38, 181, 207, .32) !important }
</style>`

/** The way to an element from the page's top, by tags and places among their like. */
function pathOf(element: PageElement): string {
  const parent = element.parentNode
  if (!parent) return ''
  const like = parent.childNodes.filter((one) => one.nodeName === element.nodeName)
  const step = `${element.tagName}:${like.indexOf(element)}`
  return 'tagName' in parent ? `${pathOf(parent)}/${step}` : step
}

interface Side {
  readonly element: PageElement
  readonly id: string | undefined
  readonly path: string
}

const sideOf = (element: PageElement): Side => ({
  element,
  id: attributeOf(element, 'id'),
  path: pathOf(element),
})

/** The same text in the other version, by its id or else by its place. */
function partnerOf(block: Side, others: readonly Side[], taken: ReadonlySet<number>): number {
  // An id found on the other side decides alone. If that block is already taken, as with an id
  // used twice, there is no second try by place.
  const byId = block.id === undefined ? -1 : others.findIndex(({ id }) => id === block.id)
  if (byId !== -1) return taken.has(byId) ? -1 : byId
  // By place, two blocks with different ids are never paired, but one with an id and one without
  // can be.
  return others.findIndex(
    ({ path, id }, at) =>
      path === block.path &&
      !taken.has(at) &&
      (id === undefined || block.id === undefined || id === block.id),
  )
}

/**
 * What sorting and marking need; both fields are removed before the changes are handed out.
 */
interface Found extends TextChange {
  readonly order: number
  readonly elements: readonly PageElement[]
}

function findChanges(before: readonly Side[], after: readonly Side[]): readonly Found[] {
  const taken = new Set<number>()
  const found: Found[] = []
  // At -1, blocks that are gone before the first pair get the order -0.5 and come ahead of place
  // 0.
  let last = -1
  for (const block of before) {
    const at = partnerOf(block, after, taken)
    // Without a partner the place is -1, which finds nothing in the list.
    const partner = after[at]
    const text = plainText(block.element)
    if (!partner) {
      const elements = [block.element]
      found.push({
        before: text,
        after: '',
        inBefore: true,
        inAfter: false,
        order: last + 0.5,
        elements,
      })
      continue
    }
    // Taken even if the text is the same, or the loop below would report the block as new.
    taken.add(at)
    last = at
    const newText = plainText(partner.element)
    // Plain texts are compared, so a change of nothing but spaces or inline tags is no change.
    if (newText === text) continue
    const elements = [block.element, partner.element]
    found.push({ before: text, after: newText, inBefore: true, inAfter: true, order: at, elements })
  }
  // What no earlier block claimed is new and stands at its own place.
  for (const [order, { element }] of after.entries()) {
    if (taken.has(order)) continue
    const text = plainText(element)
    found.push({
      before: '',
      after: text,
      inBefore: false,
      inAfter: true,
      order,
      elements: [element],
    })
  }
  // With "a" paired at 0 and "c" at 1, a lost "b" has 0.5 and lands between them. Several lost
  // after the same partner share an order and stay in the order of the earlier page, since sorting
  // is stable.
  return found.toSorted((one, other) => one.order - other.order)
}

/**
 * @param baseUrl where the pages' pictures and styles lie
 * @param script runs in both pages before their own
 */
export function comparePages(
  beforeHtml: string,
  afterHtml: string,
  { baseUrl = '', script = '' } = {},
): PageComparison {
  // The places in the source are needed: `findEditableBlocks` accepts no element without them.
  const pages = [beforeHtml, afterHtml].map((html) => parse(html, { sourceCodeLocationInfo: true }))
  const [before = [], after = []] = pages.map((page) => findEditableBlocks(page).map(sideOf))
  const found = findChanges(before, after)
  // The elements belong to the parsed pages, so the marks have to be on them before the pages are
  // serialized.
  for (const [index, { elements }] of found.entries()) {
    for (const { attrs } of elements) attrs.push({ name: CHANGE_MARK, value: String(index) })
  }
  // The base comes first so that it holds for the relative addresses after it, and the script
  // precedes those of the page.
  const first = baseElement(baseUrl) + (script && `<script>${script}</script>`) + STYLE
  const [shownBefore = '', shownAfter = ''] = pages.map((page) =>
    putFirstInHead(serialize(page), first),
  )
  return {
    before: shownBefore,
    after: shownAfter,
    changes: found.map(({ order: _order, elements: _elements, ...change }) => change),
  }
}
