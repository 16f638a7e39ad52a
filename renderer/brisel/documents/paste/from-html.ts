/*
 * Turns copied HTML into markdown. readPastedHtml parses the page into a document of its own,
 * prepares it, and has piecesOf walk it. piecesOf gathers inline nodes into lines and hands block
 * elements to blockPieces, which calls it back for quotes and plain containers, so the two recurse
 * down the page together. The resulting pieces keep the order of the page and are joined at the
 * end. Text is escaped while its piece is made, since afterwards it can't be told from real
 * markup.
 */
import { codeMarkdown } from '../../../../shared/documents/written/markdown'
import { serializeInline } from '../text/serialize'
import { cellsOf } from './cells-of'

/** A block of a copied page, as markdown. Lines of one list stand together. */
interface Piece {
  readonly markdown: string
  readonly isItem?: boolean
}

/**
 * The last selector takes out the list markers of a word processor, which would otherwise stand in
 * the text beside the mark that officeItem writes.
 */
const SKIPPED =
  'script, style, meta, link, title, template, noscript, svg, [style*="mso-list:Ignore"]'
const BLOCKS =
  'address, article, aside, blockquote, dd, div, dl, dt, figure, footer, form, h1, h2, h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, table, ul'

/**
 * An inline element with a block inside counts as a block too, so that piecesOf goes into it
 * instead of flattening it into one line.
 */
const isBlock = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && (node.matches(BLOCKS) || node.querySelector(BLOCKS) !== null)

/** Spaces of a page's source mean nothing, unless the page says so. */
function collapseSpaces(root: HTMLElement): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const text = walker.currentNode as Text
    if (
      !text.parentElement?.closest('pre, [style*="white-space: pre"], [style*="white-space:pre"]')
    ) {
      // Only these four characters collapse. A non-breaking space stays as it is.
      text.data = text.data.replaceAll(/[ \t\r\n]+/g, ' ')
    }
  }
}

/**
 * Spaces beside a line break go, so "a \n b" becomes "a\nb". A run of spaces without a break is
 * kept.
 */
const inlineOf = (node: Node): string =>
  serializeInline(node)
    .replaceAll(/[ \n]+/g, (gap) => (gap.includes('\n') ? gap.replaceAll(' ', '') : gap))
    .trim()

/** Markdown knows markup and signs with names, and documents don't. Nothing in code is escaped. */
const markdownOf = (node: Node): string =>
  inlineOf(node).replaceAll(/\\.|`[^`]*`|<|&(?=#?\w+;)/g, (sign) =>
    sign.length > 1 ? sign : `\\${sign}`,
  )

/** No line may begin as something else does. */
const asText = (text: string): string =>
  text
    .replaceAll(/^(?=#{1,6}\s|>|[-+]\s|[-=]+$|\[[^\]]*\]:)/gm, '\\')
    .replaceAll(/^(\d+)(?=[.)]\s)/gm, '$1\\')

function tableOf(table: HTMLTableElement): string {
  // A row has to stay on one line, and a bare pipe would begin another cell.
  const cells = cellsOf(table, (cell) =>
    markdownOf(cell).replaceAll('\n', ' ').replaceAll('|', '\\|'),
  )
  const line = (row: readonly string[]) => `| ${row.join(' | ')} |`
  // The first row always becomes the head. A table without rows gives an empty string, which
  // piecesOf filters out.
  const [head = [], ...body] = cells
  return head.length === 0
    ? ''
    : [line(head), line(head.map(() => '---')), ...body.map(line)].join('\n')
}

function itemsOf(list: HTMLElement, depth: number): readonly Piece[] {
  const isOrdered = list.tagName === 'OL'
  return Array.from(list.children).flatMap((child): readonly Piece[] => {
    // A list placed directly within a list, without an item around it, counts as one level deeper.
    if (child.matches('ul, ol')) return itemsOf(child as HTMLElement, depth + 1)
    const own = child.cloneNode(true) as HTMLElement
    const nested = Array.from(child.querySelectorAll(':scope > ul, :scope > ol'))
    // The nested lists leave the copy, not the page, so their words don't appear in this item's
    // line and again in their own.
    for (const inner of own.querySelectorAll('ul, ol')) inner.remove()
    const box = child.querySelector('input[type="checkbox"]')
    // A checkbox goes before the list's own kind. Each ordered item gets "1.", whatever its number
    // in the page.
    const mark = box ? `- [${box.hasAttribute('checked') ? 'x' : ' '}]` : isOrdered ? '1.' : '-'
    const text = asText(markdownOf(own).replaceAll('\n', ' '))
    const item = { markdown: `${'    '.repeat(depth)}${mark} ${text}`, isItem: true }
    return [item, ...nested.flatMap((inner) => itemsOf(inner as HTMLElement, depth + 1))]
  })
}

/** A word processor writes its lists as paragraphs that know their level. */
function officeItem(element: HTMLElement, marker: string): Piece | null {
  // A style with "level2" gives level 2, and so an indent of four spaces. Without a level the
  // paragraph is no list item.
  const level = /mso-list:[^;]*level(\d)/.exec(element.getAttribute('style') ?? '')?.[1]
  if (!level) return null
  // Up to three letters or digits with a dot or bracket, such as "1." or "(iv)", make a numbered
  // item. Other markers, and none, make a bullet.
  const mark = /^\s*\(?\w{1,3}[.)]/.test(marker) ? '1.' : '-'
  const indent = '    '.repeat(Number(level) - 1)
  return { markdown: `${indent}${mark} ${asText(markdownOf(element))}`, isItem: true }
}

function blockPieces(
  element: HTMLElement,
  markers: ReadonlyMap<Element, string>,
): readonly Piece[] {
  const { tagName } = element
  const level = /^H([1-6])$/.exec(tagName)?.[1]
  if (level)
    return [
      { markdown: `${'#'.repeat(Number(level))} ${markdownOf(element).replaceAll('\n', ' ')}` },
    ]
  if (tagName === 'UL' || tagName === 'OL') return itemsOf(element, 0)
  if (tagName === 'HR') return [{ markdown: '---' }]
  if (tagName === 'PRE')
    return [{ markdown: codeMarkdown({ language: '', code: element.textContent.trimEnd() }) }]
  if (element instanceof HTMLTableElement) return [{ markdown: tableOf(element) }]
  if (tagName === 'BLOCKQUOTE') {
    const quoted = piecesOf(element, markers).map(({ markdown }) => markdown)
    // Empty lines get the sign as well, which keeps several paragraphs in one quote: a and b
    // become "> a", "> " and "> b".
    return [{ markdown: quoted.join('\n\n').replaceAll(/^/gm, '> ') }]
  }
  const item = officeItem(element, markers.get(element) ?? '')
  return item ? [item] : piecesOf(element, markers)
}

function piecesOf(parent: HTMLElement, markers: ReadonlyMap<Element, string>): readonly Piece[] {
  const pieces: Piece[] = []
  const line = document.createElement('span')
  const endLine = () => {
    // Two spaces before a break make it a hard one in markdown. They are added after asText, which
    // needs to see the bare start of each line.
    const text = asText(markdownOf(line)).replaceAll('\n', '  \n')
    if (text !== '') pieces.push({ markdown: text })
    line.replaceChildren()
  }
  for (const node of parent.childNodes) {
    if (isBlock(node)) {
      // The inline nodes gathered so far come before this block, so they are written out first.
      endLine()
      pieces.push(...blockPieces(node, markers))
    } else line.append(node.cloneNode(true))
  }
  endLine()
  return pieces.filter(({ markdown }) => markdown !== '')
}

const joined = (pieces: readonly Piece[]): string =>
  pieces
    .map(({ markdown, isItem }, at) => {
      // Two list items in a row are parted by one line break, all other neighbours by an empty
      // line.
      const gap = at === 0 ? '' : isItem && pieces[at - 1]?.isItem ? '\n' : '\n\n'
      return gap + markdown
    })
    .join('')

export interface PastedPage {
  /** All of it, for several blocks. */
  readonly markdown: string
  /** Its text with its marks, where it is a single line. */
  readonly inline: string | null
}

/** Reads what was copied from a page or an office program. Its looks and scripts stay behind. */
export function readPastedHtml(html: string): PastedPage {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // Read before the skipped elements go, as the markers are among them.
  const markers = new Map(
    Array.from(body.querySelectorAll('[style*="mso-list:Ignore"]'), (mark) => [
      mark.closest('p') ?? mark,
      mark.textContent,
    ]),
  )
  for (const element of body.querySelectorAll(SKIPPED)) element.remove()
  // A table within a table stands in one cell.
  for (const inner of body.querySelectorAll('table table :is(td, th)')) inner.append(' ')
  collapseSpaces(body)
  const pieces = piecesOf(body, markers)
  // One line of text may still be a heading or an item, whose kind would be lost as inline text.
  // The inline form also lacks the escapes that markdownOf adds.
  const isLine =
    pieces.length <= 1 && !body.querySelector('h1,h2,h3,h4,h5,h6,ul,ol,table,pre,hr,blockquote')
  return { markdown: joined(pieces), inline: isLine ? inlineOf(body) : null }
}

/** Whether a copy is code, whose colours are all that its page adds to the text. */
export const isCopiedCode = (html: string): boolean =>
  /<(div|pre)[^>]*style="[^"]*(font-family:[^"]*mono|white-space:\s*pre)/i.test(html)
