import {
  isTextBlock,
  type DocBlock,
  type DocRecord,
  type DocTab,
  type DocText,
} from '../../../../shared/documents/document'
import { escapeHtml, inlineHtml } from '../../../../shared/documents/inline/render'
import { chartRows } from './chart-rows'
import { chipText } from './chip-text'

const inline = (source: string) => inlineHtml(source, chipText)

const STYLE = `body{max-width:44rem;margin:3rem auto;padding:0 1.5rem;color:#1b2129;font:16px/1.6 system-ui,sans-serif}
h1,h2,h3{line-height:1.25}table{border-collapse:collapse;width:100%}td,th{padding:.4rem .6rem;border-bottom:1px solid #d8dde3;text-align:left}
aside{padding:.8rem 1rem;border-radius:.5rem;background:#eff2f5}pre{padding:1rem;border-radius:.5rem;background:#eff2f5;overflow:auto}
img{max-width:100%}blockquote{margin-left:0;padding-left:1rem;border-left:2px solid #d8dde3}figcaption{color:#5b6672;font-size:.9rem}
li{margin-left:calc(var(--level,0)*1.5rem)}`

/** The document as one page that needs nothing else. */
export function pageOf({ title, tabs }: DocRecord): string {
  const sections = tabs.map(
    (tab) => `${tabs.length > 1 ? `<h1>${escapeHtml(tab.title)}</h1>` : ''}${blocksHtml(tab)}`,
  )
  const name = escapeHtml(title)
  const heading = tabs.length > 1 ? '' : `<h1>${name}</h1>`
  return `<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${name}</title><style>${STYLE}</style></head><body>${heading}${sections.join('')}</body></html>\n`
}

const listOf = (block: DocBlock | undefined): string | null => {
  if (block?.type === 'numbered') return 'ol'
  return block?.type === 'bullet' || block?.type === 'task' ? 'ul' : null
}

function blocksHtml(tab: DocTab): string {
  const { blocks } = tab
  const parts = blocks.map((block, at) => {
    const list = listOf(block)
    const opens = list && listOf(blocks[at - 1]) !== list ? `<${list}>` : ''
    const closes = list && listOf(blocks[at + 1]) !== list ? `</${list}>` : ''
    return `${opens}${blockHtml(block, tab)}${closes}`
  })
  return parts.join('')
}

function textHtml(block: DocText): string {
  const text = inline(block.text)
  const level = ` style="--level:${block.indent ?? 0}"`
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

function blockHtml(block: DocBlock, tab: DocTab): string {
  if (isTextBlock(block)) return textHtml(block)
  switch (block.type) {
    case 'table':
      return tableHtml([
        block.columns.map(({ name }) => escapeHtml(name)),
        ...block.rows.map(({ cells }) => block.columns.map(({ id }) => inline(cells[id] ?? ''))),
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
      return `<figure><img src="${escapeHtml(block.src)}" alt="${escapeHtml(block.alt)}"><figcaption>${inline(block.caption ?? '')}</figcaption></figure>`
    case 'divider':
      return '<hr>'
    case 'pending':
      return ''
  }
}

function tableHtml([head = [], ...rows]: readonly (readonly string[])[]): string {
  const line = (cells: readonly string[], tag: string) =>
    `<tr>${cells.map((cell) => `<${tag}>${cell}</${tag}>`).join('')}</tr>`
  return `<table>${line(head, 'th')}${rows.map((row) => line(row, 'td')).join('')}</table>`
}
