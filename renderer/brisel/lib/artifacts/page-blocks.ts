/**
 * The pieces of text of a page, as people see them: a heading, a paragraph, a button's label. Editing
 * in place changes one of them, and two versions of a page are compared by them.
 */
import { defaultTreeAdapter as tree, type DefaultTreeAdapterMap } from 'parse5'
import { escapeHtml } from '../../../../shared/text/escape-html'

export type PageNode = DefaultTreeAdapterMap['node']
export type PageElement = DefaultTreeAdapterMap['element']

const tags = (names: string): ReadonlySet<string> => new Set(names.split(' '))

const INLINE = 'a abbr b bdi bdo cite code em i kbd mark q s small span strong sub sup time u'
const BLOCKS = tags(
  `address blockquote button caption dd dt figcaption h1 h2 h3 h4 h5 h6 label legend li p pre summary td th div ${INLINE}`,
)
/** All that may stand within a block. */
export const PHRASING = tags(`${INLINE} br rp rt ruby wbr`)

export const attributeOf = (element: PageElement, name: string): string | undefined =>
  element.attrs.find((one) => one.name === name)?.value

export function textOfNode(node: PageNode): string {
  if (tree.isTextNode(node)) return node.value
  // Words of two lines are no one word.
  if (tree.isElementNode(node) && node.tagName === 'br') return '\n'
  return 'childNodes' in node ? node.childNodes.map(textOfNode).join('') : ''
}

export const plainText = (node: PageNode): string => textOfNode(node).replaceAll(/\s+/g, ' ').trim()

const isPhrasing = (node: PageNode): boolean =>
  tree.isElementNode(node)
    ? PHRASING.has(node.tagName) && node.childNodes.every(isPhrasing)
    : !tree.isDocumentTypeNode(node)

function isBlock(element: PageElement): boolean {
  const place = element.sourceCodeLocation
  return (
    BLOCKS.has(element.tagName) &&
    // Without both tags in the text there is nothing to put another text between.
    Boolean(place?.startTag && place.endTag) &&
    attributeOf(element, 'contenteditable') !== 'false' &&
    attributeOf(element, 'aria-hidden') !== 'true' &&
    attributeOf(element, 'hidden') === undefined &&
    element.childNodes.every(isPhrasing) &&
    textOfNode(element).trim() !== ''
  )
}

/** In the order of the text. None lies within another. The page was parsed with its source's places. */
export function findEditableBlocks(root: PageNode): readonly PageElement[] {
  const found: PageElement[] = []
  const visit = (node: PageNode) => {
    if (tree.isElementNode(node) && isBlock(node)) {
      found.push(node)
      return
    }
    if ('childNodes' in node) for (const child of node.childNodes) visit(child)
  }
  visit(root)
  return found
}

/** Gives relative addresses of an inline page something to stand on. */
export const baseElement = (address: string): string =>
  address === '' || /^(?:blob|data):/i.test(address) ? '' : `<base href="${escapeHtml(address)}">`
