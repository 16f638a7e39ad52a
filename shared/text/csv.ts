export type CsvRow = readonly string[]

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
): readonly CsvRow[] {
  const rows: CsvRow[] = []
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
export function shapeOf(rows: readonly CsvRow[]): {
  readonly fields: number
  readonly rows: number
} {
  const counts = new Map<number, number>()
  for (const { length } of rows.slice(0, SAMPLE))
    if (length > 1) counts.set(length, (counts.get(length) ?? 0) + 1)
  return [...counts].reduce(
    (most, [fields, count]) => (count > most.rows ? { fields, rows: count } : most),
    { fields: 1, rows: 0 },
  )
}

/**
 * Where a comma stands before the decimals, programs put something else between the fields. So the comma
 * counts only where it parts more rows alike than any other.
 */
export function separatorOf(text: string): Separator {
  const shapes = SEPARATORS.map((separator) => ({
    separator,
    ...shapeOf(parseCsv(text, SAMPLE, separator)),
  }))
  const [first] = shapes.toSorted((a, b) => b.rows - a.rows || b.fields - a.fields)
  return first?.separator ?? ','
}

export function countCsvRecords(text: string, separator: Separator = ','): number {
  let records = 0
  for (const { endsRow } of fieldsOf(text, separator)) if (endsRow) records += 1
  return records
}
