import { columnOf } from './columns'

/** Answers the value of the cell at a column and a row, both counted from 0. */
type CellValue = (column: number, row: number) => number | null

type Value = number | readonly number[]

const FUNCTIONS: Readonly<Record<string, (values: readonly number[]) => number>> = {
  SUM: (values) => values.reduce((sum, value) => sum + value, 0),
  AVERAGE: (values) => values.reduce((sum, value) => sum + value, 0) / values.length,
  MIN: (values) => Math.min(...values),
  MAX: (values) => Math.max(...values),
  COUNT: (values) => values.length,
  ABS: ([value = 0]) => Math.abs(value),
  ROUND: ([value = 0, digits = 0]) => Math.round(value * 10 ** digits) / 10 ** digits,
}

const TOKEN = /\s*(\d+(?:\.\d+)?|\$?[A-Z]{1,3}\$?\d+|[A-Z]+(?=\()|[-+*/^():,;%])/gy

const MOST_CELLS = 200_000

/**
 * Works out what a formula comes to, so that a program which only shows a sheet has a figure to show.
 *
 * @returns null for a formula that holds more than sums need; a spreadsheet program knows it
 */
export function valueOf(formula: string, cell: CellValue): number | null {
  const tokens = [...formula.toUpperCase().matchAll(TOKEN)]
  const read = tokens.reduce((length, [token]) => length + token.length, 0)
  if (read !== formula.trimEnd().length) return null
  const reader = readFormula(
    tokens.map(([, token = '']) => token),
    cell,
  )
  try {
    const value = reader.sum()
    return reader.isAtEnd() && typeof value === 'number' && Number.isFinite(value) ? value : null
  } catch {
    // Nested, or built on one another, more deeply than can be followed.
    return null
  }
}

function readFormula(tokens: readonly string[], cell: CellValue) {
  let at = 0
  const takeIf = (...wanted: readonly string[]) =>
    wanted.includes(tokens[at] ?? '') ? tokens[at++] : undefined
  /** What is no single number, such as a range outside a function, spoils all that it is part of. */
  const number = (value: Value) => (typeof value === 'number' ? value : Number.NaN)

  function chain(
    next: () => Value,
    steps: Readonly<Record<string, (a: number, b: number) => number>>,
  ) {
    return () => {
      let value = next()
      for (let sign = takeIf(...Object.keys(steps)); sign; sign = takeIf(...Object.keys(steps))) {
        value = steps[sign]?.(number(value), number(next())) ?? Number.NaN
      }
      return value
    }
  }
  const power = chain(signed, { '^': (a, b) => a ** b })
  const product = chain(power, { '*': (a, b) => a * b, '/': (a, b) => a / b })
  const sum: () => Value = chain(product, { '+': (a, b) => a + b, '-': (a, b) => a - b })

  function signed(): Value {
    if (takeIf('-')) return -number(signed())
    if (takeIf('+')) return signed()
    const value = single()
    return takeIf('%') ? number(value) / 100 : value
  }

  function single(): Value {
    const token = tokens[at] ?? ''
    at += 1
    if (/^\d/.test(token)) return Number(token)
    if (token === '(') {
      const inner = sum()
      return takeIf(')') ? inner : Number.NaN
    }
    const apply = FUNCTIONS[token]
    if (apply && takeIf('(')) return apply(list())
    const from = placeOf(token)
    if (!from) return Number.NaN
    const to = takeIf(':') ? placeOf(tokens[at++] ?? '') : null
    return to ? range(from, to) : (cell(...from) ?? 0)
  }

  function list(): readonly number[] {
    const values: number[] = []
    do values.push(...[sum()].flat())
    while (takeIf(',', ';'))
    return takeIf(')') ? values : [Number.NaN]
  }

  function range([left, top]: Place, [right, bottom]: Place) {
    const values: number[] = []
    if ((right - left + 1) * (bottom - top + 1) > MOST_CELLS) return [Number.NaN]
    for (let row = top; row <= bottom; row += 1) {
      for (let column = left; column <= right; column += 1) {
        const value = cell(column, row)
        if (value !== null) values.push(value)
      }
    }
    return values
  }

  return { sum, isAtEnd: () => at === tokens.length }
}

type Place = readonly [column: number, row: number]

function placeOf(token: string): Place | null {
  const [, letters = '', row] = /^\$?([A-Z]{1,3})\$?(\d+)$/.exec(token) ?? []
  if (letters === '') return null
  return [columnOf(letters), Number(row) - 1]
}
