/** The rows of a comma-separated text, with quotes as spreadsheets write them. */
export function readCsv(text: string): readonly (readonly string[])[] {
  const rows: string[][] = [[]]
  const field = /("(?:[^"]|"")*(?:"|$)|[^,\r\n]*)(,|\r?\n|\r|$)/y
  while (field.lastIndex < text.length) {
    const [, value = '', end] = field.exec(text) ?? []
    const isQuoted = value.startsWith('"')
    rows.at(-1)?.push(isQuoted ? value.slice(1).replace(/"$/, '').replaceAll('""', '"') : value)
    if (end !== ',' && field.lastIndex < text.length) rows.push([])
  }
  return rows.filter((row) => row.some((value) => value !== ''))
}

/** Only words and figures stay as they are: whatever means something in Markdown is spelt out. */
const asCell = (value: string): string =>
  value
    .replaceAll(/\s+/g, ' ')
    .trim()
    .replaceAll(/[^\p{L}\p{M}\p{N} .,;:%()+\-'"]/gu, (sign) => `&#${sign.codePointAt(0)};`)

/** A table that an answer could hold, so that it is drawn as those are. */
export function csvAsMarkdown(text: string): string {
  const rows = readCsv(text)
  const columns = Math.max(0, ...rows.map(({ length }) => length))
  const lines = rows.map(
    (row) => `| ${Array.from({ length: columns }, (_, at) => asCell(row[at] ?? '')).join(' | ')} |`,
  )
  const [head = '', ...rest] = lines
  return [head, `|${' --- |'.repeat(columns)}`, ...rest].join('\n')
}
