/**
 * A page that people write in, and its source. What they change in the page is put into the source at
 * the very place where it stood: everything else in the file stays as it was, byte for byte.
 */
import { defaultTreeAdapter as tree, parse, parseFragment, serialize } from 'parse5'
import { putFirstInHead } from '../../../../shared/web-page/first-in-head'
import {
  attributeOf,
  baseElement,
  findEditableBlocks,
  PHRASING,
  textOfNode,
  type PageElement,
  type PageNode,
} from './page-blocks'

/** Where the inner markup of a block stands in the source. */
export interface EditableBlock {
  readonly id: string
  readonly start: number
  readonly end: number
}

export interface EditableDocument {
  /** For a frame's inline document. */
  readonly content: string
  readonly elements: readonly EditableBlock[]
}

export interface EditedSource {
  readonly content: string
  readonly elements: readonly EditableBlock[]
}

const MARK = 'data-brisel-editable-id'
const MODE = ':root[data-brisel-editor-mode="edit"]'

/** The page's own rules must not hide where one can write. */
const EDITOR_STYLE = `
${MODE} body, ${MODE} body * { cursor: default !important }
${MODE} [${MARK}], ${MODE} [${MARK}] * { cursor: text !important }
${MODE} [${MARK}]:hover { outline: 1px dashed rgba(52, 195, 222, .92) !important; outline-offset: 4px !important }
${MODE} [data-brisel-editor-selected] { outline: 2px solid rgb(52, 195, 222) !important; outline-offset: 4px !important; box-shadow: 0 0 0 5px rgba(52, 195, 222, .16) !important }
[${MARK}][contenteditable="true"] { caret-color: rgb(52, 195, 222) !important }
[${MARK}]::selection, [${MARK}] *::selection { background: rgba(52, 195, 222, .28) !important }`

interface Preparation {
  /** That relative addresses of the page stand on. */
  readonly baseUrl: string
  /** Which all messages of this document carry. */
  readonly token: string
  /** The editor's script, which runs ahead of the page's own. */
  readonly script: string
}

export function prepareEditableDocument(
  html: string,
  { baseUrl, token, script }: Preparation,
): EditableDocument {
  const page = parse(html, { sourceCodeLocationInfo: true })
  const elements = findEditableBlocks(page).flatMap((element, index): readonly EditableBlock[] => {
    const id = `brisel-edit-${index}`
    const { startTag, endTag } = element.sourceCodeLocation ?? {}
    if (!startTag || !endTag) return []
    element.attrs.push({ name: MARK, value: id })
    if (attributeOf(element, 'tabindex') === undefined) {
      element.attrs.push({ name: 'tabindex', value: '0' })
    }
    return [{ id, start: startTag.endOffset, end: endTag.startOffset }]
  })
  const own = `<script data-token="${token}">${script}</script><style>${EDITOR_STYLE}</style>`
  return { content: putFirstInHead(serialize(page), baseElement(baseUrl) + own), elements }
}

// --- What may stand in a text ----------------------------------------------------------------------

/** They go with all that they hold. */
const STRIPPED = new Set(['base', 'embed', 'iframe', 'object', 'script', 'style'])
const ADDRESSES = new Set(['href', 'src', 'xlink:href', 'formaction'])
const OWN_ATTRIBUTES = new Set([MARK, 'contenteditable', 'spellcheck', 'srcdoc'])
const SCRIPT_ADDRESS = /^(?:javascript|vbscript|data\s*:\s*text\/html)/i
const SCRIPT_STYLE =
  /expression\s*\(|url\s*\(\s*(?:["']\s*)?(?:javascript|data\s*:\s*text\/html)|-moz-binding|behavior\s*:/i

/** As browsers read an address: what cannot be seen does not count. */
const readAddress = (value: string): string =>
  value.replaceAll(/[\t\n\r]/g, '').replace(/^[\0- ]+/, '')

function isSafe({ name, value }: PageElement['attrs'][number]): boolean {
  const plain = name.toLowerCase()
  if (OWN_ATTRIBUTES.has(plain) || /^(?:on|data-brisel-editor-)/.test(plain)) return false
  if (ADDRESSES.has(plain)) return !SCRIPT_ADDRESS.test(readAddress(value))
  return plain !== 'style' || !SCRIPT_STYLE.test(value)
}

function cleaned(node: PageNode): readonly PageNode[] {
  if (tree.isTextNode(node) || tree.isCommentNode(node)) return [node]
  if (!tree.isElementNode(node) || STRIPPED.has(node.tagName)) return []
  const children = node.childNodes.flatMap(cleaned)
  if (!PHRASING.has(node.tagName)) return children
  node.attrs = node.attrs.filter(isSafe)
  node.childNodes = children as typeof node.childNodes
  return [node]
}

/** Keeps words and what marks them within a line. */
export function sanitizeEditedHtml(html: string): string {
  const fragment = parseFragment(html)
  fragment.childNodes = fragment.childNodes.flatMap(cleaned) as typeof fragment.childNodes
  return serialize(fragment)
}

/** Each letter as the page holds it, and a line end for each break. */
export const lettersOf = (html: string): string => textOfNode(parseFragment(html))

export const plainTextOf = (html: string): string => lettersOf(html).replaceAll(/\s+/g, ' ').trim()

// --- Writing it back -------------------------------------------------------------------------------

/** What was written cannot go where it belongs. */
export class BlockGone extends Error {
  override readonly message = 'The text block is no longer available.'
}

/** Null where the source does not hold the block any more. */
export function blockSlice({ content, elements }: EditedSource, id: string): string | null {
  const block = elements.find((element) => element.id === id)
  const isThere =
    block && block.start >= 0 && block.start <= block.end && block.end <= content.length
  return isThere ? content.slice(block.start, block.end) : null
}

/** Puts a text into a block as it is written. */
export function restoreBlock(source: EditedSource, id: string, text: string): EditedSource {
  const { content, elements } = source
  const block = elements.find((element) => element.id === id)
  if (!block || blockSlice(source, id) === null) throw new BlockGone()
  const end = block.start + text.length
  const shift = end - block.end
  return {
    content: content.slice(0, block.start) + text + content.slice(block.end),
    elements: elements.map((element) => {
      if (element === block) return { ...element, end }
      return element.start < block.end
        ? element
        : { ...element, start: element.start + shift, end: element.end + shift }
    }),
  }
}

export const replaceBlock = (source: EditedSource, id: string, html: string): EditedSource =>
  restoreBlock(source, id, sanitizeEditedHtml(html))
