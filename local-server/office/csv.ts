const SEPARATORS = [',', ';', '\t'] as const

/** The rows of comma-separated values. Semicolons and tabs do as well, where the first line has more of them. */
export function readCsv(text: string): readonly (readonly string[])[] {
  const [first = ''] = text.split('\n', 1)
  const separator = SEPARATORS.reduce((most, next) =>
    first.split(next).length > first.split(most).length ? next : most,
  )
  const value = new RegExp(
    `("(?:[^"]|"")*"|[^${separator}\\r\\n]*)(${separator}|\\r\\n?|\\n|$)`,
    'g',
  )
  const rows: string[][] = [[]]
  for (const [, written = '', end] of text.trimEnd().matchAll(value)) {
    const isQuoted = written.startsWith('"')
    rows.at(-1)?.push(isQuoted ? written.slice(1, -1).replaceAll('""', '"') : written.trim())
    if (end === '') break
    if (end !== separator) rows.push([])
  }
  return rows
}

export const writeCsv = (rows: readonly (readonly string[])[]) =>
  rows.map((row) => row.map(quoted).join(',')).join('\n')

const quoted = (value: string) =>
  /[",\n]/.test(value) ? `"${value.replaceAll('"', '""')}"` : value
