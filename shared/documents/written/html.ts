import { escapeHtml } from '../../escape-html'
import { cellText } from '../cells'
import {
  isTextBlock,
  unknownBlock,
  type DocBlock,
  type DocImage,
  type DocTab,
  type DocText,
} from '../document'
import { inlineHtml, type ChipText } from '../inline/render'
import { chartRows } from './chart-rows'

type Inline = (source: string) => string

const listOf = (block: DocBlock | undefined): string | null => {
  if (block?.type === 'numbered') return 'ol'
  return block?.type === 'bullet' || block?.type === 'task' ? 'ul' : null
}

/** The number of a step: lists that lie within the one that it belongs to don't end that. */
function stepNumber(blocks: readonly DocBlock[], at: number): number {
  const indentOf = (block: DocBlock) => ('indent' in block ? (block.indent ?? 0) : 0)
  const own = blocks[at]
  let number = 1
  for (let before = at - 1; before >= 0; before -= 1) {
    const block = blocks[before]
    if (!own || !block || !listOf(block) || indentOf(block) < indentOf(own)) break
    if (indentOf(block) > indentOf(own)) continue
    if (block.type !== 'numbered') break
    number += 1
  }
  return number
}

/** The blocks as a page that any program can read. */
export function blocksHtml(tab: Pick<DocTab, 'blocks'>, chipText: ChipText): string {
  const { blocks } = tab
  const inline: Inline = (source) => inlineHtml(source, chipText)
  const parts = blocks.map((block, at) => {
    const list = listOf(block)
    const start = list === 'ol' ? stepNumber(blocks, at) : 1
    const begin = start > 1 ? `<${list} start="${start}">` : `<${list}>`
    const opens = list && listOf(blocks[at - 1]) !== list ? begin : ''
    const closes = list && listOf(blocks[at + 1]) !== list ? `</${list}>` : ''
    return `${opens}${named(block, blockHtml(block, tab, inline))}${closes}`
  })
  return parts.join('')
}

/** Comments find the block again by this name, in the app and in the page. */
const named = ({ id }: DocBlock, html: string): string =>
  html.replace(/^<\w+/, (tag) => `${tag} id="blk-${escapeHtml(id)}"`)

function textHtml(block: DocText, inline: Inline): string {
  const text = inline(block.text)
  const level = block.indent ? ` style="margin-left:${block.indent * 1.5}rem"` : ''
  switch (block.type) {
    case 'heading':
      return `<h${(block.level ?? 2) + 1}>${text}</h${(block.level ?? 2) + 1}>`
    case 'bullet':
    case 'numbered':
      return `<li${level}>${text}</li>`
    case 'task':
      return `<li${level}><input type="checkbox" disabled${block.done ? ' checked' : ''}> ${text}</li>`
    case 'quote':
      return `<blockquote>${text}</blockquote>`
    case 'callout':
      return `<aside>${block.title ? `<strong>${escapeHtml(block.title)}</strong><br>` : ''}${text}</aside>`
    case 'paragraph':
      return `<p>${text}</p>`
  }
}

function blockHtml(block: DocBlock, tab: Pick<DocTab, 'blocks'>, inline: Inline): string {
  if (isTextBlock(block)) return textHtml(block, inline)
  switch (block.type) {
    case 'table':
      return tableHtml([
        block.columns.map(({ name }) => escapeHtml(name)),
        ...block.rows.map(({ cells }) =>
          block.columns.map(({ id }) => inline(cellText(cells, id))),
        ),
      ])
    case 'chart':
      return `<figure>${tableHtml(chartRows(block, tab).map((row) => row.map(escapeHtml)))}<figcaption>${escapeHtml(block.title)}</figcaption></figure>`
    case 'metrics':
      return tableHtml([
        block.items.map(({ label }) => escapeHtml(label)),
        block.items.map(({ value, delta }) => escapeHtml(delta ? `${value} (${delta})` : value)),
      ])
    case 'code':
      return `<pre><code>${escapeHtml(block.code)}</code></pre>`
    case 'image':
      return `<figure>${pictureHtml(block)}<figcaption>${inline(block.caption ?? '')}</figcaption></figure>`
    case 'divider':
      return '<hr>'
    case 'pending':
      return ''
    default:
      return unknownBlock(block, '')
  }
}

/** Where a page lies that was taken along. */
const BESIDE = 'file:///'

/**
 * A picture from elsewhere tells its server who reads the page, and when. The app loads none, and what
 * leaves the app has a link in its place.
 */
function pictureHtml({ src, alt }: Pick<DocImage, 'src' | 'alt'>): string {
  const { protocol, host } = new URL(URL.canParse(src, BESIDE) ? src : 'unknown:', BESIDE)
  const isHere = protocol === 'data:' || (protocol === 'file:' && host === '')
  if (isHere) return `<img src="${escapeHtml(src)}" alt="${escapeHtml(alt)}">`
  const name = escapeHtml(alt || src)
  return protocol === 'https:' || protocol === 'http:'
    ? `<a href="${escapeHtml(src)}" rel="noreferrer">${name}</a>`
    : name
}

function tableHtml([head = [], ...rows]: readonly (readonly string[])[]): string {
  const line = (cells: readonly string[], tag: string) =>
    `<tr>${cells.map((cell) => `<${tag}>${cell}</${tag}>`).join('')}</tr>`
  return `<table>${line(head, 'th')}${rows.map((row) => line(row, 'td')).join('')}</table>`
}
