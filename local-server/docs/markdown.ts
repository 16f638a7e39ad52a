import type { List, ListItem, PhrasingContent, Root, RootContent, Table } from 'mdast'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { flattenDeepNesting } from '../../shared/deep-nesting'
import { normalizeDocDate } from '../../shared/documents/cells'
import { columnKind, columnRules, type ColumnKind } from '../../shared/documents/column-kinds'
import { isListBlock, type DocBlock, type DocTable } from '../../shared/documents/document'
import { columnNumbers } from '../../shared/documents/figures'
import type { InlineRun, Mark } from '../../shared/documents/inline/runs'
import { writeInline } from '../../shared/documents/inline/write'
import { createBlock, newDocId } from '../../shared/documents/new-block'
import { isStatusWord, syncStatusOptions } from '../../shared/documents/status'

const parser = unified().use(remarkParse).use(remarkGfm)

const DEEPEST_INDENT = 4
const LEAST_HEADING = 3

/** Turns markdown, from an agent or the clipboard, into the blocks of a document. */
export function blocksOf(markdown: string): readonly DocBlock[] {
  // The parser answers with the root of a tree.
  const root = parser.parse(flattenDeepNesting(markdown)) as Root
  return root.children.flatMap(blockOf)
}

/** Items of an inner list, as `read_doc` shows them by themselves. To markdown they are code. */
const INNER_ITEM = /^(?: {4}|\t)+(?=(?:[-+*]|\d{1,9}[.)]) )/

/** The blocks that an agent means, who writes an inner list as it was shown one. */
export function blocksAsShown(markdown: string): readonly DocBlock[] {
  const [margin = ''] = INNER_ITEM.exec(markdown) ?? []
  if (margin === '') return blocksOf(markdown)
  const depth = margin.replaceAll('    ', '\t').length
  return blocksOf(markdown.replaceAll(new RegExp(`^${margin}`, 'gm'), '')).map((block) =>
    isListBlock(block)
      ? { ...block, indent: Math.min((block.indent ?? 0) + depth, DEEPEST_INDENT) }
      : block,
  )
}

function blockOf(node: RootContent): readonly DocBlock[] {
  // oxlint-disable-next-line typescript/switch-exhaustiveness-check
  switch (node.type) {
    case 'heading': {
      const level = Math.min(node.depth, LEAST_HEADING)
      return [createBlock('heading', { level, text: inlineOf(node.children) })]
    }
    case 'paragraph': {
      const [only] = node.children
      if (node.children.length === 1 && only?.type === 'image') {
        return [createBlock('image', { src: only.url, alt: only.alt ?? '' })]
      }
      return [createBlock('paragraph', { text: inlineOf(node.children) })]
    }
    case 'list':
      return listBlocks(node, 0)
    case 'blockquote':
      return [quoteOf(node.children)]
    case 'code':
      return [createBlock('code', { language: node.lang ?? '', code: node.value })]
    case 'table':
      return [tableOf(node)]
    case 'thematicBreak':
      return [createBlock('divider')]
    case 'html':
      return [createBlock('paragraph', { text: writeInline([plain(node.value)]) })]
    // Definitions and footnotes have no place in a document, and all else stands within a block.
    default:
      return []
  }
}

function listBlocks(list: List, depth: number): readonly DocBlock[] {
  const indent = Math.min(depth, DEEPEST_INDENT)
  return list.children.flatMap((item) => [
    itemBlock(list, item, indent),
    ...item.children.flatMap((child, at) => {
      if (child.type === 'list') return listBlocks(child, depth + 1)
      return at === 0 && child.type === 'paragraph' ? [] : blockOf(child)
    }),
  ])
}

function itemBlock(list: List, item: ListItem, indent: number): DocBlock {
  const [first] = item.children
  const text = first?.type === 'paragraph' ? inlineOf(first.children) : ''
  if (typeof item.checked === 'boolean') {
    return createBlock('task', { text, indent, done: item.checked })
  }
  return createBlock(list.ordered ? 'numbered' : 'bullet', { text, indent })
}

const TONES: Readonly<Record<string, string>> = {
  note: 'info',
  info: 'info',
  tip: 'success',
  success: 'success',
  important: 'note',
  warning: 'warning',
  caution: 'danger',
  danger: 'danger',
}

/** A quote that begins with a word such as `[!WARNING]` is a callout. */
function quoteOf(children: readonly RootContent[]): DocBlock {
  const paragraphs = children.map((child) => (child.type === 'paragraph' ? child.children : []))
  const text = paragraphs
    .map(inlineOf)
    .filter((one) => one !== '')
    .join('\n')
  const [marker, word = ''] = /^\\?\[!(\w+)\\?\]\s*/.exec(text) ?? []
  const tone = Object.hasOwn(TONES, word.toLowerCase()) && TONES[word.toLowerCase()]
  return marker !== undefined && tone
    ? createBlock('callout', { tone, text: text.slice(marker.length) })
    : createBlock('quote', { text })
}

const plain = (text: string, marks: readonly Mark[] = []): InlineRun => ({
  kind: 'text',
  text,
  marks,
})

const inlineOf = (nodes: readonly PhrasingContent[]): string =>
  writeInline(nodes.flatMap((node) => runsOf(node, []))).trim()

const CHIP = /(\{\{(?:date|status|user):[^{}]+\}\})/
const LINK = /^(https?:\/\/|mailto:)/i

function runsOf(node: PhrasingContent, marks: readonly Mark[]): readonly InlineRun[] {
  const within = (children: readonly PhrasingContent[], mark: Mark) =>
    children.flatMap((child) => runsOf(child, [...marks, mark]))
  switch (node.type) {
    case 'text':
      return node.value
        .split(CHIP)
        .map((part) =>
          CHIP.test(part) ? { kind: 'chip', text: part.slice(2, -2), marks } : plain(part, marks),
        )
    case 'strong':
      return within(node.children, 'strong')
    case 'emphasis':
      return within(node.children, 'em')
    case 'delete':
      return within(node.children, 's')
    case 'inlineCode':
      return [{ kind: 'code', text: node.value, marks }]
    case 'link':
      return LINK.test(node.url)
        ? within(node.children, { href: node.url })
        : node.children.flatMap((child) => runsOf(child, marks))
    case 'break':
      return [plain('\n', marks)]
    case 'image':
      return [plain(node.alt ?? '', marks)]
    case 'html':
      return [plain(/^<br\s*\/?>$/i.test(node.value) ? '\n' : node.value, marks)]
    case 'footnoteReference':
    case 'imageReference':
    case 'linkReference':
    // Other plugins know more kinds, which never come here.
    default:
      return []
  }
}

const STATUS_COLUMN = /status|state|progress|priority|risk|severity|decision/i
const LONGEST_STATUS = 24

/** Which values a column of each kind holds. The first kind that suits counts. */
const SUITS: Readonly<Record<ColumnKind, (values: readonly string[], name: string) => boolean>> = {
  number: (values) => columnNumbers(values).every((number) => number !== null),
  date: (values) => values.every((value) => normalizeDocDate(value) !== null),
  status: (values, name) =>
    values.every(isStatusWord) ||
    (STATUS_COLUMN.test(name) && values.every((value) => value.length <= LONGEST_STATUS)),
  text: () => true,
}

function kindOf(name: string, values: readonly string[]): ColumnKind {
  const filled = values.filter((value) => value !== '')
  if (filled.length === 0) return 'text'
  const [kind = 'text'] = Object.entries(SUITS).find(([, suits]) => suits(filled, name)) ?? []
  return columnKind(kind)
}

function tableOf({ children }: Table): DocTable {
  const [head = [], ...body] = children.map((row) =>
    row.children.map((cell) => inlineOf(cell.children)),
  )
  const columns = head.map((name, at) => ({
    id: newDocId('c_'),
    name,
    kind: kindOf(
      name,
      body.map((row) => row[at] ?? ''),
    ),
  }))
  const rows = body.map((row) => ({
    id: newDocId('r_'),
    cells: Object.fromEntries(
      columns.map(({ id, kind }, at) => {
        const value = row[at] ?? ''
        return [id, columnRules(kind).typed(value)]
      }),
    ),
  }))
  return syncStatusOptions(createBlock<'table'>('table', { columns, rows }))
}
