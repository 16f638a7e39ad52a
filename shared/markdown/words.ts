import type { Blockquote, Image, PhrasingContent, RootContent, Table } from 'mdast'
import type { InlineRun, Mark } from '../documents/inline/runs'
import { withoutComments, withoutLooks } from '../text/markup-tags'

type Runs = readonly InlineRun[]

const plain = (text: string, marks: readonly Mark[] = []): InlineRun => ({
  kind: 'text',
  text,
  marks,
})

/** Markup in its words: what only says how they look is nothing. */
export const wordsIn = (markup: string): string =>
  withoutLooks(withoutComments(markup)).replaceAll(/<br\s*\/?>/gi, '\n')

const CHIP = /(\{\{(?:date|status|user):[^{}]+\}\})/
const LINK = /^(https?:\/\/|mailto:)/i

/** The words of a paragraph, a heading or a cell. */
export const runsOf = (nodes: readonly PhrasingContent[], marks: readonly Mark[] = []): Runs =>
  nodes.flatMap((node) => runsIn(node, marks))

function runsIn(node: PhrasingContent, marks: readonly Mark[]): Runs {
  switch (node.type) {
    case 'text':
      return node.value
        .split(CHIP)
        .map((part) =>
          CHIP.test(part) ? { kind: 'chip', text: part.slice(2, -2), marks } : plain(part, marks),
        )
    case 'strong':
      return runsOf(node.children, [...marks, 'strong'])
    case 'emphasis':
      return runsOf(node.children, [...marks, 'em'])
    case 'delete':
      return runsOf(node.children, [...marks, 's'])
    case 'inlineCode':
      return [{ kind: 'code', text: node.value, marks }]
    case 'link':
      return runsOf(node.children, LINK.test(node.url) ? [...marks, { href: node.url }] : marks)
    case 'break':
      return [plain('\n', marks)]
    case 'image':
      return [plain(node.alt ?? '', marks)]
    case 'html':
      return [plain(wordsIn(node.value), marks)]
    case 'footnoteReference':
    case 'imageReference':
    case 'linkReference':
    // Other plugins know more kinds, which never come here.
    default:
      return []
  }
}

const NEXT_LINE = plain('\n')

export const inLines = (lines: readonly Runs[]): Runs =>
  lines.flatMap((line, at) => (at === 0 ? line : [NEXT_LINE, ...line]))

const isGap = (node: PhrasingContent): boolean =>
  node.type === 'break' || (node.type === 'text' && node.value.trim() === '')

/** The pictures of a paragraph that holds nothing else. */
export function picturesIn(nodes: readonly PhrasingContent[]): readonly Image[] {
  const pictures = nodes.filter((node) => node.type === 'image')
  return pictures.length === nodes.filter((node) => !isGap(node)).length ? pictures : []
}

/** All of them as wide as the widest. */
export function rowsOf({ children }: Table): readonly (readonly (readonly PhrasingContent[])[])[] {
  const width = children.reduce((widest, row) => Math.max(widest, row.children.length), 0)
  return children.map((row) =>
    Array.from({ length: width }, (_, at) => row.children[at]?.children ?? []),
  )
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

interface Quote {
  readonly lines: readonly Runs[]
  /** Of a callout, which begins with a word such as `[!WARNING]`. */
  readonly tone: string | null
  /** A quote holds lines of text. What else was quoted stands below it. */
  readonly others: readonly RootContent[]
}

export function readQuote({ children }: Blockquote): Quote {
  const others = children.filter((child) => linesOf(child).length === 0)
  const [[first, ...rest] = [], ...lines] = children.flatMap(linesOf)
  const [marker = '', word = ''] = /^\[!(\w+)\]\s*/.exec(first?.text ?? '') ?? []
  const tone = (Object.hasOwn(TONES, word.toLowerCase()) && TONES[word.toLowerCase()]) || null
  if (!first) return { lines, tone, others }
  const text = tone === null ? first.text : first.text.slice(marker.length)
  return { lines: [[{ ...first, text }, ...rest], ...lines], tone, others }
}

/** What stands within an item has no place below the quote. */
const linesWithin = (node: RootContent): readonly Runs[] => {
  if (node.type === 'blockquote') return node.children.flatMap(linesWithin)
  return node.type === 'code' ? [[plain(node.value)]] : linesOf(node)
}

function linesOf(node: RootContent): readonly Runs[] {
  if (node.type === 'paragraph' || node.type === 'heading') return [runsOf(node.children)]
  if (node.type !== 'list') return []
  const { ordered, start, children } = node
  return children.flatMap((item, at) => {
    const [first = [], ...more] = item.children.flatMap(linesWithin)
    return [[plain(`${ordered ? `${(start ?? 1) + at}.` : '•'} `), ...first], ...more]
  })
}
