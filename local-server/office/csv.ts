import { parseCsv, separatorOf } from '../../shared/text/csv'

/** The rows of a table that a model has written, whatever it put between the values. */
export function readCsv(text: string): readonly (readonly string[])[] {
  const whole = text.trimEnd()
  return parseCsv(whole, undefined, separatorOf(whole)).map((row) => row.map((one) => one.trim()))
}

export const writeCsv = (rows: readonly (readonly string[])[]) =>
  rows.map((row) => row.map(quoted).join(',')).join('\n')

const quoted = (value: string) =>
  /[",\n]/.test(value) ? `"${value.replaceAll('"', '""')}"` : value
