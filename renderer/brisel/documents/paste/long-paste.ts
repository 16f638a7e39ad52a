import type { DocBlock, DocText, TextType } from '../../../../shared/documents/document'
import { rewriteInline } from '../../../../shared/documents/inline/write'
import { createBlock } from '../../../../shared/documents/new-block'
import type { EditResult } from '../editing/edit-result'

/** The server has read a shorter text before anybody waits. */
const LONG = 200
/** So many lines without an empty one between them are no paragraph, but a log or the like: each stands alone. */
const MOST_LINES_A_PARAGRAPH = 100

/** A part of a text: its blocks where their reading is beyond doubt, or markdown for the server. */
type Part = readonly DocBlock[] | string

/** Marks around plain words, with a space or an end beside them. */
const MARKED =
  /(?<=^|[\s(])(?:\*\*[\p{L}\p{N}](?:[^*_`~[\]<>&\\{}|@:]*[\p{L}\p{N}])?\*\*|`[\p{L}\p{N} ./-]*[\p{L}\p{N}]`)(?=$|[\s.,;:!?)])/gmu
/** What else may be markup, or become a link. */
const DOUBTFUL = /[*`~[\]<>&\\{}|@]|:\/\/|www\.|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/iu
const OTHER_START = /^(?:[#>=]|[-+](?:\s|$)|-+$|\d+[.)](?:\s|$))/

const STARTS: readonly {
  readonly start: RegExp
  readonly type: TextType
  readonly more?: (start: string) => object
}[] = [
  {
    start: /^#{1,6} /,
    type: 'heading',
    more: (start) => ({ level: Math.min(3, start.length - 1) }),
  },
  { start: /^[-+*] \[[ xX]\] /, type: 'task', more: (start) => ({ done: !start.includes('[ ]') }) },
  { start: /^[-+*] /, type: 'bullet' },
  { start: /^\d{1,9}[.)] /, type: 'numbered' },
]

function textOf(source: string): string | null {
  if (source === '' || DOUBTFUL.test(source.replaceAll(MARKED, ''))) return null
  // Bold words beside each other become one. All else is written here as it is there.
  return /\*\*\s+\*\*/.test(source) ? rewriteInline(source) : source
}

/** A heading, or an item of a list. */
function blockOfLine(line: string): DocBlock | null {
  const known = STARTS.find(({ start }) => start.test(line))
  const start = known?.start.exec(line)?.[0] ?? ''
  const words = line.slice(start.length)
  const text = /^\s|#$/.test(words) || OTHER_START.test(words) ? null : textOf(words)
  return known && text !== null ? createBlock(known.type, { ...known.more?.(start), text }) : null
}

/** Lines with no empty one between them. Null where the server has to read them. */
function readStretch(lines: readonly string[]): readonly DocBlock[] | null {
  const blocks: DocBlock[] = []
  const paragraph: string[] = []
  const endParagraph = (): boolean => {
    if (paragraph.length === 0) return true
    const text = textOf(paragraph.splice(0).join('\n'))
    if (text !== null) blocks.push(createBlock('paragraph', { text }))
    return text !== null
  }
  for (const line of lines) {
    const isPlain = !OTHER_START.test(line)
    const last = blocks.at(-1)
    // A line below an item goes on with it, and a number within a paragraph need not begin a list.
    const isUnsure = isPlain
      ? last && last.type !== 'heading'
      : paragraph.length > 0 && /^\d/.test(line)
    if (isUnsure || /^\s/.test(line)) return null
    if (isPlain) {
      paragraph.push(line.trimEnd())
      continue
    }
    const block = blockOfLine(line.trimEnd())
    if (!block || !endParagraph()) return null
    blocks.push(block)
  }
  return endParagraph() ? blocks : null
}

const isLog = (lines: readonly string[]): boolean =>
  lines.length > MOST_LINES_A_PARAGRAPH &&
  !/^\s*(?:[-+*] |\d+[.)] |[#>|<])/.test(lines[0] ?? '') &&
  !lines.some((line) => /^\s*(?:`{3}|~{3}|$)/.test(line))

const readLog = (lines: readonly string[]): readonly DocBlock[] =>
  lines.map((line) => createBlock('paragraph', { text: rewriteInline(line.trim()) }))

/** Parts a text at its empty lines, but for those within code or a list. */
function stretchesOf(markdown: string): readonly (readonly string[])[] {
  const stretches: string[][] = []
  let fence = ''
  let isOver = true
  for (const line of markdown.split(/\r\n?|\n/)) {
    if (line.trim() === '' && fence === '') {
      isOver = true
      continue
    }
    const last = stretches.at(-1)
    if (last && isOver && /^\s/.test(line)) last.push('', line)
    else if (last && !isOver) last.push(line)
    else stretches.push([line])
    isOver = false
    const mark = /^\s*(`{3}|~{3})/.exec(line)?.[1] ?? ''
    if (fence === '') fence = mark
    else if (mark === fence) fence = ''
  }
  return stretches
}

function readParts(markdown: string): readonly Part[] {
  const parts: (DocBlock[] | string)[] = []
  for (const lines of stretchesOf(markdown)) {
    const read = isLog(lines) ? readLog(lines) : readStretch(lines)
    const text = lines.join('\n')
    const last = parts.at(-1)
    if (read && typeof last === 'object') last.push(...read)
    else if (read) parts.push([...read])
    else if (typeof last === 'string') parts.splice(-1, 1, `${last}\n\n${text}`)
    else parts.push(text)
  }
  return parts
}

const NUMBERED = /^\s*(\d+)([.)])\s/

/**
 * Whether a list begins with another number than 1, as "4. March" does. What becomes of it depends on all other
 * lists, which only the server sees. Within a paragraph it is none.
 */
const hasLateList = (lines: readonly string[]): boolean =>
  lines.some((line, at) => {
    const [, number = '1', sign] = NUMBERED.exec(line) ?? []
    const before = lines[at - 1] ?? ''
    const isBeginning = /^(?:\s|$)/.test(before) || OTHER_START.test(before)
    return number !== '1' && isBeginning && NUMBERED.exec(before)?.[2] !== sign
  })

/**
 * What thousands of lines become when they are pasted below a block, or in its place. They stand there at once,
 * but for those that only the server can read. Null where that is all of them, or they are few.
 */
export function pasteLong({ id }: DocText, markdown: string, isEmpty: boolean): EditResult | null {
  const lines = markdown.split(/\r\n?|\n/)
  if (lines.length < LONG || hasLateList(lines)) return null
  const parts = readParts(markdown)
  const last = parts.findLast((part) => typeof part === 'object')?.at(-1)
  if (!last) return null
  // Each goes right below the block, before those that follow it.
  const inserts = parts.toReversed().map((part) => {
    const position = { after: id }
    return typeof part === 'string'
      ? ({ op: 'insert', position, markdown: part } as const)
      : ({ op: 'insert', position, blocks: part } as const)
  })
  return {
    ops: isEmpty ? [...inserts, { op: 'delete', target: [id] }] : inserts,
    focus: { id: last.id, where: 'end' },
  }
}
