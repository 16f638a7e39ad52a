import { sharedTranslator } from '../../../lib/i18n'

/** Besides the line of names. */
const MOST_ROWS = 100

type Row = readonly string[]

const SEPARATORS = ['\t', ';', ','] as const
type Separator = (typeof SEPARATORS)[number]

/** A field with what ends it. Quotes count at its start alone; what follows them belongs to it. */
const fieldBefore = (separator: Separator): RegExp =>
  new RegExp(
    String.raw`(?:"([^"]*(?:""[^"]*)*)(?:"|$))?([^${separator}\r\n]*)(${separator}|\r?\n|\r|$)`,
    'y',
  )

interface Field {
  readonly value: string
  readonly endsRow: boolean
}

function* fieldsOf(text: string, separator: Separator): Generator<Field> {
  const field = fieldBefore(separator)
  field.lastIndex = text.startsWith('\uFEFF') ? 1 : 0
  let wasSeparated = false
  while (field.lastIndex < text.length || wasSeparated) {
    const [, quoted = '', rest = '', end] = field.exec(text) ?? []
    wasSeparated = end === separator
    yield { value: quoted.replaceAll('""', '"') + rest, endsRow: !wasSeparated }
  }
}

/** The records of a comma-separated text, with quotes as spreadsheets write them. */
export function parseCsv(
  text: string,
  maxRows = Number.POSITIVE_INFINITY,
  separator: Separator = ',',
): readonly Row[] {
  const rows: Row[] = []
  let row: string[] = []
  for (const { value, endsRow } of fieldsOf(text, separator)) {
    row.push(value)
    if (!endsRow) continue
    rows.push(row)
    row = []
    if (rows.length > maxRows) break
  }
  return rows
}

/** Rows that tell how a file is made. */
const SAMPLE = 50

/** How many fields most rows have, and how many rows that are. Lines of a title have but one. */
function shapeOf(rows: readonly Row[]): { readonly fields: number; readonly rows: number } {
  const counts = new Map<number, number>()
  for (const { length } of rows) if (length > 1) counts.set(length, (counts.get(length) ?? 0) + 1)
  return [...counts].reduce(
    (most, [fields, count]) => (count > most.rows ? { fields, rows: count } : most),
    { fields: 1, rows: 0 },
  )
}

/**
 * Where a comma stands before the decimals, programs put something else between the fields. So the comma
 * counts only where it parts more rows alike than any other.
 */
function separatorOf(text: string): Separator {
  const shapes = SEPARATORS.map((separator) => ({
    separator,
    ...shapeOf(parseCsv(text, SAMPLE, separator)),
  }))
  const [first] = shapes.toSorted((a, b) => b.rows - a.rows || b.fields - a.fields)
  return first?.separator ?? ','
}

const isTitle = (row: Row): boolean => row.slice(1).every((value) => value.trim() === '')

/** How many lines stand above the table: a title, a date, an empty line. */
function countTitles(rows: readonly Row[]): number {
  const { fields } = shapeOf(rows.slice(0, SAMPLE))
  const head = fields > 1 ? rows.findIndex((row) => !isTitle(row)) : 0
  return Math.max(0, head)
}

export function countCsvRecords(text: string, separator: Separator = ','): number {
  let records = 0
  for (const { endsRow } of fieldsOf(text, separator)) if (endsRow) records += 1
  return records
}

/** Only words and figures stay as they are: whatever means something in Markdown is spelt out. */
const asCell = (value: string): string =>
  value
    .replaceAll(/\s+/g, ' ')
    .trim()
    .replaceAll(/[^\p{L}\p{M}\p{N} .,;:%()+\-'"]/gu, (sign) => `&#${sign.codePointAt(0)};`)

/** A table that an answer could hold, so that it is drawn as those are. */
export function toMarkdownTable([head, ...rows]: readonly Row[]): string {
  if (!head) return ''
  const line = (row: Row) => `| ${head.map((_, at) => asCell(row[at] ?? '')).join(' | ')} |`
  return [line(head), `|${' --- |'.repeat(head.length)}`, ...rows.map(line)].join('\n')
}

export interface CsvPreview {
  readonly table: string
  /** Besides the line of names. */
  readonly shownRows: number
  readonly totalRows: number | null
  readonly isTruncated: boolean
}

interface CsvSource {
  /** The text ends somewhere in the file. */
  readonly truncated?: boolean
  /** Of the whole file, as far as it is known. */
  readonly totalRows?: number
}

/** The first rows of a file. Null for one without any. */
export function csvPreview(text: string, source: CsvSource = {}): CsvPreview | null {
  const { truncated = false, totalRows: told = 0 } = source
  // Half a row would show a figure that isn't one.
  const whole = truncated
    ? text.slice(0, Math.max(text.lastIndexOf('\n'), text.lastIndexOf('\r')) + 1)
    : text
  const separator = separatorOf(whole)
  const records = parseCsv(whole, MOST_ROWS, separator)
  if (records.length === 0) return null
  const above = countTitles(records)
  const rows = records.slice(above)
  const titles = records.slice(0, above).map(([title = '']) => asCell(title))
  const shownRows = rows.length - 1
  const counted = truncated
    ? told > shownRows
      ? told
      : null
    : Math.max(0, countCsvRecords(whole, separator) - above - 1)
  return {
    table: [...titles.filter(Boolean), toMarkdownTable(rows)].join('\n\n'),
    shownRows,
    totalRows: counted,
    isTruncated: truncated || shownRows < (counted ?? 0),
  }
}

export function csvTruncationNote({
  shownRows: count,
  totalRows,
  isTruncated,
}: CsvPreview): string {
  const t = sharedTranslator('artifacts')
  if (!isTruncated || count === 0) return t('previewUtils.truncated')
  return totalRows === null
    ? t('previewUtils.csvShownUnknownTotal', { count })
    : t('previewUtils.csvShownOfTotal', { count, total: totalRows })
}
