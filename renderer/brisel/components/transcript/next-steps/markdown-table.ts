/**
 * Finds out whether Markdown text has a table outside code fences: a header line directly above a
 * separator line with the same number of cells. It reads line by line and remembers the open
 * fence.
 */
const FENCE = /^ {0,3}(`{3,}|~{3,})/
const SEPARATOR_CELL = /^\s*:?-+:?\s*$/
const BAR = /(?<!\\)\|/

const cellsOf = (line: string): readonly string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(BAR)

/** Indented further, it would be code. */
const isText = (line: string): boolean => line.trim() !== '' && !/^ {4}/.test(line)

/**
 * The bar is required, since '---' alone is no separator here.
 */
const isSeparator = (line: string): boolean =>
  isText(line) && BAR.test(line) && cellsOf(line).every((cell) => SEPARATOR_CELL.test(cell))

/** Whether a text holds a table that is drawn as one. */
export function hasMarkdownTable(text: string): boolean {
  let fence = ''
  return text.split(/\r?\n/).some((line, at, lines) => {
    const mark = FENCE.exec(line)?.[1] ?? ''
    if (fence) {
      // Only a mark at least as long closes it: '~~~' leaves '~~~~' open.
      if (mark.startsWith(fence)) fence = ''
      return false
    }
    fence = mark
    const next = lines[at + 1] ?? ''
    return (
      !fence && isText(line) && isSeparator(next) && cellsOf(line).length === cellsOf(next).length
    )
  })
}
