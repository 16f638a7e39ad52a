import { isEmptyCell } from '../../../../shared/documents/cells'

/**
 * Cuts an answer into blocks that can be parsed and drawn on their own, so that a growing answer
 * costs only its last block. Where it cannot be sure that one block ended, it goes on with it: a
 * block may hold several, but never a part of one.
 */
export type AnswerBlock =
  | { readonly kind: 'text'; readonly start: number; readonly end: number; readonly text: string }
  | {
      readonly kind: 'code'
      readonly start: number
      readonly end: number
      readonly language: string
      readonly code: string
    }
  /** A long list or table grows by its parts: some items each, or some rows. */
  | {
      readonly kind: 'list'
      readonly start: number
      readonly end: number
      readonly parts: readonly string[]
    }
  | {
      readonly kind: 'table'
      readonly start: number
      readonly end: number
      /** The two lines that make rows of those after them. */
      readonly head: string
      readonly rowsStart: number
      readonly parts: readonly string[]
    }

const BLANK = /^[ \t]*$/
const HEADING = /^#{1,6}(?:[ \t]|$)/
const RULE = /^([-*_])[ \t]*(?:\1[ \t]*){2,}$/
const FENCE = /^( {0,3})(`{3,}|~{3,})(.*)$/
const FENCE_OF_ITEM = /^(?:[ \t]|[-+*][ \t]|\d{1,9}[.)][ \t])*(`{3,}|~{3,})(.*)$/
const ITEM = /^(?:([-+*])|\d{1,9}([.)]))(?:[ \t]|$)/
/** Only these lists may follow a sentence without a blank line. */
const LIST_AFTER_TEXT = /^(?:[-+*]|1[.)])[ \t]+\S/
/** What keeps lines that are indented after a blank one. */
const CONTAINER = /^ {0,3}(?:[-+*]|\d{1,9}[.)]|\[\^[^\]]+\]:)(?:[ \t]|$)/
const MARKUP: readonly (readonly [opens: RegExp, closes: RegExp])[] = [
  [/^ {0,3}<!--/, /-->/g],
  [/^ {0,3}<\?/, /\?>/g],
  [/^ {0,3}<!\[CDATA\[/, /\]\]>/g],
  [/^ {0,3}<![a-z]/i, />/g],
  [/^ {0,3}<(?:script|pre|style|textarea)(?=[\s>]|$)/i, /<\/(?:script|pre|style|textarea)>/gi],
]
const ROW = /^ {0,3}\|/
const DELIMITERS = /^ {0,3}\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/
const ROWS_A_PART = 8
const ITEMS_A_PART = 4
/** A bracket that is not closed within so much text opened no formula. */
const LONGEST_FORMULA = 4000

const lineEnd = (text: string, at: number): number => {
  const end = text.indexOf('\n', at)
  return end === -1 ? text.length : end
}

interface Line {
  readonly text: string
  readonly start: number
  /** Where the next one starts. */
  readonly end: number
}

const lineAt = (text: string, start: number): Line => {
  const end = lineEnd(text, start)
  return { text: text.slice(start, end), start, end: end + 1 }
}

function* linesFrom(text: string, at: number): Generator<Line> {
  for (let start = at; start < text.length;) {
    const line = lineAt(text, start)
    yield line
    start = line.end
  }
}

const isFence = (line: string): boolean => {
  const [, , marks = '', info = ''] = FENCE.exec(line) ?? []
  return marks !== '' && !(marks.startsWith('`') && info.includes('`'))
}
const isItem = (line: string): boolean => ITEM.test(line) && !RULE.test(line)

function readCode(text: string, first: Line): AnswerBlock | null {
  if (!isFence(first.text)) return null
  const [, indent = '', marks = '', info = ''] = FENCE.exec(first.text) ?? []
  const mark = marks.charAt(0)
  const closing = new RegExp(`^ {0,3}${mark}{${marks.length},}[ \\t]*$`, 'gm')
  closing.lastIndex = first.end
  const close = first.end <= text.length ? closing.exec(text) : null
  const raw = close
    ? text.slice(first.end, close.index)
    : // the beginning of the closing line is no code
      text.slice(first.end).replace(new RegExp(`(?<=^|\\n) {0,3}${mark}{1,${marks.length}}$`), '')
  return {
    kind: 'code',
    start: first.start,
    end: close ? lineEnd(text, close.index) + 1 : text.length,
    language: info.trim().split(/\s/)[0] ?? '',
    code: (indent
      ? raw.replaceAll(new RegExp(`^${indent.replaceAll(' ', ' ?')}`, 'gm'), '')
      : raw
    ).replace(/\n$/, ''),
  }
}

const cellsOf = (row: string): readonly string[] =>
  row
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/)

/** Without emphasis and blanks. */
const NUMBER = /^[-+−–±~≈<>]?[$€£¥]?\d[\d.,']*(?:%|‰|[a-zA-Zµ°$€£¥]{1,3})?$/

/** Columns of numbers stand at the right, unless the table says otherwise. */
function alignNumbers(delimiters: string, rows: readonly string[]): string {
  const cells = rows.map(cellsOf)
  const aligned = cellsOf(delimiters).map((mark, column) => {
    const values = cells.map((row) => row[column] ?? '').filter((cell) => !isEmptyCell(cell))
    const areNumbers =
      values.length > 0 && values.every((cell) => NUMBER.test(cell.replaceAll(/[*_\s]+/g, '')))
    return areNumbers && !mark.includes(':') ? ' ---: ' : mark
  })
  return `|${aligned.join('|')}|`
}

function readTable(text: string, first: Line): AnswerBlock | null {
  if (!ROW.test(first.text) || first.end >= text.length) return null
  const delimiters = lineAt(text, first.end)
  if (!DELIMITERS.test(delimiters.text)) return null
  if (cellsOf(first.text).length !== cellsOf(delimiters.text).length) return null

  const rows: string[] = []
  let end = delimiters.end
  for (const line of linesFrom(text, end)) {
    if (!ROW.test(line.text)) {
      const isOver = BLANK.test(line.text) || interruptsText(line.text)
      if (!isOver) return null
      break
    }
    rows.push(line.text)
    end = line.end
  }
  const head = `${first.text}\n${alignNumbers(delimiters.text, rows.slice(0, ROWS_A_PART))}`
  const parts: string[] = []
  for (let at = 0; at < rows.length; at += ROWS_A_PART) {
    parts.push(rows.slice(at, at + ROWS_A_PART).join('\n'))
  }
  return { kind: 'table', start: first.start, end, head, rowsStart: delimiters.end, parts }
}

function readList(text: string, first: Line): AnswerBlock | null {
  if (!isItem(first.text)) return null
  const kindOf = (line: string): string | undefined => {
    const [, bullet, number] = ITEM.exec(line) ?? []
    return bullet ?? number
  }
  const kind = kindOf(first.text)
  const items = [first.start]
  let end = first.end
  let afterBlank = false
  let openFence = nextFence('', first.text)
  for (const line of linesFrom(text, first.end)) {
    if (BLANK.test(line.text)) {
      afterBlank = true
      continue
    }
    if (/^\S/.test(line.text)) {
      const isSibling = isItem(line.text) && kindOf(line.text) === kind
      if (isSibling) {
        items.push(line.start)
        openFence = ''
      } else if (
        afterBlank ||
        openFence ||
        isItem(line.text) ||
        line.text.startsWith('>') ||
        interruptsText(line.text)
      ) {
        break
      }
    }
    openFence = nextFence(openFence, line.text)
    afterBlank = false
    end = line.end
  }
  // Read by itself, a part counts on. A countdown, or a month that has ended, comes to 1 only beside the item before.
  const isFirst = (at: number) => /^1[.)]/.test(text.slice(at, at + 2))
  const starts = items.filter(
    (at, index) => index % ITEMS_A_PART === 0 && (!isFirst(at) || isFirst(items[index - 1] ?? at)),
  )
  const parts = starts.map((start, index) => text.slice(start, starts[index + 1] ?? end))
  return { kind: 'list', start: first.start, end, parts }
}

/** The fence that is open after a line, by its marks. */
function nextFence(open: string, line: string): string {
  const [, marks = '', info = ''] = FENCE_OF_ITEM.exec(line) ?? []
  if (!open) return marks
  return marks.startsWith(open) && info.trim() === '' ? '' : open
}

const interruptsText = (line: string): boolean =>
  HEADING.test(line) ||
  isFence(line) ||
  RULE.test(line) ||
  LIST_AFTER_TEXT.test(line) ||
  /^ {0,3}(?:\$\$|\\\[)/.test(line) ||
  MARKUP.some(([opens]) => opens.test(line))

/** Where a formula or markup ends that may hold blank lines; null for all others. */
function endOfSpan(text: string, { text: line, start, end }: Line): number | null {
  const markup = MARKUP.find(([opens]) => opens.test(line))
  if (markup) return endOfMatch(text, markup[1], start) ?? text.length
  const math = /^ {0,3}(\$\$|\\\[)/.exec(line)
  if (!math) return null
  const isDouble = math[1] === '$$'
  const closing = isDouble ? /\$\$/g : /\\\]/g
  const found = endOfMatch(text, closing, start + math[0].length)
  if (found !== null && found - start < LONGEST_FORMULA) return found
  return text.length - start < LONGEST_FORMULA ? text.length : end
}

function endOfMatch(text: string, pattern: RegExp, from: number): number | null {
  pattern.lastIndex = from
  const found = pattern.exec(text)
  return found && lineEnd(text, found.index + found[0].length) + 1
}

/** A text without an end is drawn in pieces, or the page would stand still over it. */
const LONGEST_TEXT = 20_000

function endOfPiece(text: string, start: number, end: number): number {
  if (end - start <= LONGEST_TEXT) return end
  const space = text.lastIndexOf(' ', start + LONGEST_TEXT)
  return space > start ? space + 1 : start + LONGEST_TEXT
}

function readText(text: string, first: Line): AnswerBlock {
  const block = (end: number): AnswerBlock => ({
    kind: 'text',
    start: first.start,
    end,
    text: text.slice(first.start, end),
  })
  const spanEnd = endOfSpan(text, first)
  if (spanEnd !== null) return block(spanEnd)
  if (HEADING.test(first.text) || RULE.test(first.text)) return block(first.end)

  let end = first.end
  let afterBlank = false
  let isContainer = CONTAINER.test(first.text)
  for (const line of linesFrom(text, first.end)) {
    if (BLANK.test(line.text)) {
      afterBlank = true
      continue
    }
    const isAtEdge = /^\S/.test(line.text)
    if (afterBlank && isAtEdge) break
    const mayEnd = isAtEdge || !isContainer
    if (mayEnd && !first.text.startsWith('<') && interruptsText(line.text)) {
      // Under a sentence, a line of dashes makes it a heading.
      if (afterBlank || !/^-+[ \t]*$/.test(line.text)) break
    }
    isContainer ||= CONTAINER.test(line.text)
    afterBlank = false
    end = line.end
  }
  return block(endOfPiece(text, first.start, end))
}

function readBlock(text: string, first: Line): AnswerBlock {
  return (
    readCode(text, first) ??
    readTable(text, first) ??
    readList(text, first) ??
    readText(text, first)
  )
}

/** How many blocks at the end the next letter may still change. */
const UNSETTLED = 2

/**
 * Reads a text that grows. A block that is settled stays the same object from one reading to the
 * next.
 */
export function createBlockReader(): (text: string) => readonly AnswerBlock[] {
  let known = ''
  let blocks: readonly AnswerBlock[] = []
  return (text) => {
    if (text === known) return blocks
    const grows = text.startsWith(known)
    const settled = grows ? blocks.slice(0, -UNSETTLED) : []
    const unsettled = grows ? blocks.slice(-UNSETTLED) : []
    const read = [...settled]
    for (let at = settled.at(-1)?.end ?? 0; at < text.length;) {
      const line = lineAt(text, at)
      if (BLANK.test(line.text)) {
        at = line.end
        continue
      }
      const block = readBlock(text, line)
      const same = unsettled.find(({ start, end }) => start === block.start && end === block.end)
      read.push(same && same.end < known.length ? same : block)
      at = block.end
    }
    known = text
    blocks = read
    return blocks
  }
}
