import { sharedTranslator } from '../../../lib/i18n'

/** Besides the line of names. */
const MOST_ROWS = 100

type Row = readonly string[]

/** A field with what ends it. Quotes count at its start alone; what follows them belongs to it. */
const FIELD = /(?:"([^"]*(?:""[^"]*)*)(?:"|$))?([^,\r\n]*)(,|\r?\n|\r|$)/y

function* fieldsOf(text: string): Generator<{ readonly value: string; readonly endsRow: boolean }> {
  const field = new RegExp(FIELD)
  field.lastIndex = text.startsWith('\uFEFF') ? 1 : 0
  let wasSeparated = false
  while (field.lastIndex < text.length || wasSeparated) {
    const [, quoted = '', rest = '', end] = field.exec(text) ?? []
    wasSeparated = end === ','
    yield { value: quoted.replaceAll('""', '"') + rest, endsRow: !wasSeparated }
  }
}

/** The records of a comma-separated text, with quotes as spreadsheets write them. */
export function parseCsv(text: string, maxRows = Number.POSITIVE_INFINITY): readonly Row[] {
  const rows: Row[] = []
  let row: string[] = []
  for (const { value, endsRow } of fieldsOf(text)) {
    row.push(value)
    if (!endsRow) continue
    rows.push(row)
    row = []
    if (rows.length > maxRows) break
  }
  return rows
}

export function countCsvRecords(text: string): number {
  let records = 0
  for (const { endsRow } of fieldsOf(text)) if (endsRow) records += 1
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
  const rows = parseCsv(whole, MOST_ROWS)
  if (rows.length === 0) return null
  const shownRows = rows.length - 1
  const counted = truncated
    ? told > shownRows
      ? told
      : null
    : Math.max(0, countCsvRecords(whole) - 1)
  return {
    table: toMarkdownTable(rows),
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
