import { unescape as decoded } from 'node:querystring'
import type { Image, List, Nodes, PhrasingContent, RootContent } from 'mdast'
import type { InlineRun } from '../../shared/documents/inline/runs'
import type { Block } from './document'
import { markdownTree } from '../../shared/markdown/tree'
import { wasWrapped } from '../../shared/markdown/wrapped'
import { inLines, picturesIn, readQuote, rowsOf, runsOf } from '../../shared/markdown/words'
import { textOf } from './paragraph'
import type { Picture } from './picture'
import { outsideCode, settledMarkdown } from '../../shared/markdown/settled'
import { withoutMarkup } from './without-markup'

/** By the names under which a text shows them. */
export type Pictures = ReadonlyMap<string, Picture>

const LOGO_HEIGHT = 80

/** A logo has as many pixels as its owner had at hand, and is small on every letter. */
function asLogo(picture: Picture, called: string): Picture {
  const scale = /logo|ロゴ|로고|标志/i.test(called) ? Math.min(1, LOGO_HEIGHT / picture.height) : 1
  const [width, height] = [picture.width, picture.height].map((side) => Math.round(side * scale))
  return { ...picture, width: width ?? 1, height: height ?? 1 }
}

/** As typesetters write it. */
const NEW_PAGE = /^[ \t]*\\(?:newpage|pagebreak|clearpage)[ \t]*$/gim
const PAGE_END = '\f'
/** Markdown makes a heading of the text above it. */
const RULE = /^ {0,3}-+[ \t]*$/gm

const asInLetters = (text: string): string =>
  text.replaceAll(NEW_PAGE, `\n${PAGE_END}\n`).replaceAll(RULE, '\n$&')

/** A line that was only wrapped goes on with the next one. */
function unwrap(node: Nodes, isWrapped = false): void {
  if (node.type === 'text' && isWrapped) node.value = node.value.replaceAll('\n', ' ')
  if (!('children' in node)) return
  const isProse = node.type === 'paragraph' && wasWrapped(textOf(runsOf(node.children)).split('\n'))
  for (const child of node.children) unwrap(child, isWrapped || isProse)
}

const BARE = /^(?:http:\/\/|mailto:)?$/

/** A letter has no chips, and a bare address is a text like others. */
const inLetter = ({ kind, text, marks }: InlineRun): InlineRun => ({
  kind: kind === 'chip' ? 'text' : kind,
  text: kind === 'chip' ? text.slice(text.indexOf(':') + 1) : text,
  marks: marks.filter(
    (mark) => typeof mark !== 'object' || !BARE.test(mark.href.replace(text, () => '')),
  ),
})

const wordsOf = (nodes: readonly PhrasingContent[]) => runsOf(nodes).map(inLetter)

/** Whoever changes a letter has its old text and the new one read several times. Of a long one, each takes long. */
const LONG = 10_000
const MOST_KEPT = 3
const kept = new Map<string, readonly Block[]>()

/** What each part of a Markdown text is in a document. */
export function blocksOf(markdown: string, pictures: Pictures = new Map()): readonly Block[] {
  if (markdown.length < LONG || pictures.size > 0) return readBlocks(markdown, pictures)
  const blocks = kept.get(markdown) ?? readBlocks(markdown, pictures)
  kept.delete(markdown)
  kept.set(markdown, blocks)
  const [oldest = ''] = kept.keys()
  if (kept.size > MOST_KEPT) kept.delete(oldest)
  return blocks
}

function readBlocks(markdown: string, pictures: Pictures): readonly Block[] {
  const text = withoutMarkup(settledMarkdown(markdown.replaceAll('\r', '')))
  const nodes = markdownTree(outsideCode(text, asInLetters), true)
  for (const node of nodes) unwrap(node)
  let step = 0
  return nodes.flatMap((node) => {
    if (node.type !== 'list' || !node.ordered) return partOf(node, pictures)
    const { start, children } = node
    // "4. März 2027" over a letter is a date, and no fourth step: none comes before it.
    const isDate = children.length === 1 && (start ?? 1) > step + 1
    if (!isDate) step = (start ?? 1) + children.length - 1
    return items(node, pictures, 0, isDate)
  })
}

function partOf(node: RootContent, pictures: Pictures): readonly Block[] {
  // oxlint-disable-next-line typescript/switch-exhaustiveness-check
  switch (node.type) {
    case 'heading': {
      const text = wordsOf(node.children)
      const level = node.depth - 1
      return [level === 0 ? { kind: 'title', text } : { kind: 'heading', level, text }]
    }
    case 'paragraph': {
      const shown = picturesIn(node.children).map((one) => pictureBlock(one, pictures))
      const text = wordsOf(node.children)
      if (shown.length > 0) return shown
      return [textOf(text) === PAGE_END ? { kind: 'newPage' } : { kind: 'text', text }]
    }
    case 'list':
      return items(node, pictures)
    case 'blockquote': {
      const { lines, others } = readQuote(node)
      const text = inLines(lines).map(inLetter)
      const quote = text.length > 0 ? [{ kind: 'quote', text } as const] : []
      return [...quote, ...others.flatMap((one) => partOf(one, pictures))]
    }
    case 'code':
      return [{ kind: 'code', text: node.value }]
    case 'table':
      return [{ kind: 'table', rows: rowsOf(node).map((row) => row.map(cellOf)) }]
    // A rule parts a text, and does no more.
    default:
      return []
  }
}

const cellOf = (nodes: readonly PhrasingContent[]): readonly InlineRun[] =>
  wordsOf(nodes).map((run) => ({ ...run, text: run.text.replaceAll(/<br\s?\/?>/gi, '\n') }))

function pictureBlock({ url, alt }: Image, pictures: Pictures): Block {
  const picture = pictures.get(decoded(url))
  const name = alt ?? ''
  return picture
    ? { kind: 'picture', picture: asLogo(picture, name + url), alt: name }
    : { kind: 'text', text: name }
}

function items(list: List, pictures: Pictures, level = 0, isDate = false): readonly Block[] {
  // Behind all that is no item, programs begin to count anew.
  let isCounted = level > 0
  return list.children.flatMap(({ checked, children }, at) => {
    const lines = children.map((node) =>
      node.type === 'paragraph' && picturesIn(node.children).length === 0
        ? wordsOf(node.children)
        : null,
    )
    const end = lines.indexOf(null)
    const inner = end < 0 ? [] : children.slice(end)
    const text = inLines((end < 0 ? lines : lines.slice(0, end)).map((line) => line ?? []))
    const number = (list.start ?? 1) + at
    const start = isCounted ? {} : { start: number }
    isCounted = level > 0 || inner.every(({ type }) => type === 'list')
    const block: Block = isDate
      ? { kind: 'text', text: [{ kind: 'text', text: `${number}. `, marks: [] }, ...text] }
      : typeof checked === 'boolean'
        ? { kind: 'task', level, isDone: checked, text }
        : list.ordered
          ? { kind: 'step', level, ...start, text }
          : { kind: 'point', level, text }
    const below = inner.flatMap((node) =>
      node.type === 'list' ? items(node, pictures, level + 1) : partOf(node, pictures),
    )
    return text.length > 0 ? [block, ...below] : below
  })
}
