import { readCsv } from './csv'
import { isTableLine, plain, tableRows } from './plain-text'

/** A sheet as its text has it, with formulas as they are written. */
export interface WrittenSheet {
  readonly given: string
  readonly rows: readonly (readonly string[])[]
}

const SHEET_MARK = /^\[Sheet (.+)\][ \t]*$/m

interface SheetText {
  /** Null for what stands before the first mark. */
  readonly name: string | null
  readonly text: string
}

/** A text parted where another sheet begins. */
export function sheetTexts(text: string): readonly SheetText[] {
  const [first = '', ...others] = text.split(SHEET_MARK)
  const named = others.flatMap((name, at) =>
    at % 2 === 0 ? [{ name, text: others[at + 1] ?? '' }] : [],
  )
  return first.trim() === '' && named.length > 0 ? named : [{ name: null, text: first }, ...named]
}

/** Each sheet with the texts of its cells. */
export const writtenSheets = (text: string): readonly WrittenSheet[] =>
  sheetTexts(text).map(({ name, text: values }) => ({
    given: name ?? 'Sheet 1',
    rows: rowsOf(values),
  }))

/** Some write Markdown, with a title above its table. */
export const isMarkdownTable = (lines: readonly string[]): boolean =>
  lines.filter(isTableLine).length > lines.length / 2

function rowsOf(text: string): readonly (readonly string[])[] {
  const lines = text.trim().split('\n')
  if (!isMarkdownTable(lines)) return readCsv(lines.map(quoteFormulas).join('\n'))
  return lines.flatMap((line) =>
    isTableLine(line)
      ? tableRows([line]).map((row) => row.map(plain))
      : [[plain(line.replace(/^#+\s+/, ''))]],
  )
}

/** Models forget that a formula with commas needs quotes as any value does. */
export const quoteFormulas = (line: string) =>
  line.replaceAll(
    /(?<=^|[,;\t])=(?:[^,;\t("]|"[^"]*"|\((?:[^()]|\([^()]*\))*\))+/g,
    (formula) => `"${formula.replaceAll('"', '""')}"`,
  )
