import { columnOf } from '../columns'
import { FUNCTIONS } from './functions'
import {
  areaOf,
  combined,
  one,
  FormulaFault,
  inDigits,
  isAlike,
  numberOf,
  textOf,
  NotKnown,
} from './values'
import type { Area, Lazy, Result, Value } from './values'
import { isRows, sheetNamed, tokensOf } from './tokens'

/** The cells that a formula can look at. Columns and rows are counted from 0. */
export interface Cells {
  /** @param sheet the formula's own where it names none */
  readonly at: (sheet: string | null, column: number, row: number) => Result
  readonly height: (sheet: string | null) => number
  /** Asked before each area: whether so many cells more can be read. */
  readonly hasTimeFor: (count: number) => boolean
}

export type Outcome =
  | ({ readonly kind: 'value' } & Result)
  /** As spreadsheet programs name it, such as #DIV/0! */
  | { readonly kind: 'fault'; readonly code: string }
  /** It holds more than is known here. A spreadsheet program knows it. */
  | { readonly kind: 'unknown' }

/** Works out what a formula comes to, so that a program which only shows a sheet has something to show. */
export function outcomeOf(formula: string, cells: Cells): Outcome {
  try {
    const tokens = tokensOf(formula)
    if (!tokens) return { kind: 'unknown' }
    const { value, format } = one(readFormula(tokens, cells)())
    return { kind: 'value', value: typeof value === 'number' ? rounded(value) : value, format }
  } catch (error) {
    if (error instanceof FormulaFault) return { kind: 'fault', code: error.message }
    // Also where it is nested, or built on others, more deeply than can be followed.
    if (error instanceof NotKnown || error instanceof RangeError) return { kind: 'unknown' }
    throw error
  }
}

function rounded(value: number): number {
  if (!Number.isFinite(value)) throw new FormulaFault('#NUM!')
  return inDigits(value)
}

type Sign = (a: Result, b: Result) => Result

const arithmetic =
  (sign: '+' | '-' | '*' | '/' | '^', count: (a: number, b: number) => number): Sign =>
  (a, b) => ({ value: count(numberOf(a), numberOf(b)), format: combined(sign, a, b) })

/** What balances leaves nothing over, whether it is shown or asked for. */
const difference = (a: number, b: number) => (isAlike(a, b) ? 0 : a - b)

/** Texts are alike whatever their case. */
function order({ value: a }: Result, { value: b }: Result): number {
  if (typeof a === 'string' || typeof b === 'string') {
    const [first, second] = [textOf({ value: a }), textOf({ value: b })].map((text) =>
      text.toLowerCase(),
    )
    if (typeof a === 'number' || typeof b === 'number') return typeof a === 'number' ? -1 : 1
    return first === second ? 0 : (first ?? '') < (second ?? '') ? -1 : 1
  }
  return difference(Number(a), Number(b))
}
const comparison =
  (holds: (order: number) => boolean): Sign =>
  (a, b) => ({ value: holds(order(a, b)) })

const divided = (a: number, b: number) => {
  if (b === 0) throw new FormulaFault('#DIV/0!')
  return a / b
}

/** Those of the last line hold their sides together most firmly. */
const SIGNS: readonly ReadonlyMap<string, Sign>[] = [
  new Map([
    ['=', comparison((sign) => sign === 0)],
    ['<>', comparison((sign) => sign !== 0)],
    ['<', comparison((sign) => sign < 0)],
    ['>', comparison((sign) => sign > 0)],
    ['<=', comparison((sign) => sign <= 0)],
    ['>=', comparison((sign) => sign >= 0)],
  ]),
  new Map([['&', (a, b) => ({ value: textOf(a) + textOf(b) })]]),
  new Map([
    ['+', arithmetic('+', (a, b) => difference(a, -b))],
    ['-', arithmetic('-', difference)],
  ]),
  new Map([
    ['*', arithmetic('*', (a, b) => a * b)],
    ['/', arithmetic('/', divided)],
  ]),
  new Map([['^', arithmetic('^', (a, b) => a ** b)]]),
]

const NEGATED: Sign = (result) => ({ ...result, value: -numberOf(result) })

/** Cell by cell, where a single one goes with each of the others. */
function each(apply: Sign, left: Value, right: Value): Value {
  const [a, b] = [areaOf(left), areaOf(right)]
  const [longer, shorter] = a.results.length < b.results.length ? [b, a] : [a, b]
  const isSingle = shorter.results.length === 1
  if (!isSingle && longer.results.length !== shorter.results.length) throw new NotKnown()
  const at = ({ results }: Area, place: number): Result =>
    results[results.length === 1 ? 0 : place] ?? { value: null }
  const results = longer.results.map((_, place) => apply(at(a, place), at(b, place)))
  return { width: longer.width, results }
}

/** This one takes whole areas through a calculation, in every program. */
const TAKES_AREAS = 'SUMPRODUCT'

/** Nothing is worked out yet: of "if" only one side counts. */
function readFormula(tokens: readonly string[], cells: Cells): Lazy {
  let at = 0
  let takesAreas = false
  const takeIf = (wanted: string) => tokens[at] === wanted && Boolean((at += 1))
  const expect = (wanted: string) => {
    if (!takeIf(wanted)) throw new NotKnown()
  }

  function chain(level = 0): Lazy {
    const signs = SIGNS[level]
    if (!signs) return signed()
    let value = chain(level + 1)
    for (let sign = signs.get(tokens[at] ?? ''); sign; sign = signs.get(tokens[at] ?? '')) {
      at += 1
      const [apply, left, right] = [sign, value, chain(level + 1)]
      value = takesAreas
        ? () => each(apply, left(), right())
        : () => apply(one(left()), one(right()))
    }
    return value
  }

  function signed(): Lazy {
    if (takeIf('-')) {
      const value = signed()
      if (takesAreas) return () => each(NEGATED, value(), { value: null })
      return () => NEGATED(one(value()), { value: null })
    }
    if (takeIf('+')) return signed()
    let value = single()
    while (takeIf('%')) {
      const whole = value
      value = () => ({ value: numberOf(one(whole())) / 100 })
    }
    return value
  }

  function single(): Lazy {
    const token = tokens[at] ?? ''
    at += 1
    if (token === '(') {
      const inner = chain()
      expect(')')
      return inner
    }
    if (token.startsWith('"')) return () => ({ value: token.slice(1, -1).replaceAll('""', '"') })
    if (token.startsWith('#')) {
      return () => {
        throw new FormulaFault(token)
      }
    }
    if (isRows(token)) throw new NotKnown()
    if (/^[\d.]/.test(token)) return () => ({ value: Number(token) })
    const name = token.toUpperCase()
    if (takeIf('(')) return call(name)
    if (name === 'TRUE' || name === 'FALSE') return () => ({ value: name === 'TRUE' })
    const sheet = sheetNamed(token)
    return place(sheet, sheet === null ? name : (tokens[at++] ?? '').toUpperCase())
  }

  function call(name: string): Lazy {
    const apply = FUNCTIONS.get(name)
    if (!apply) throw new NotKnown()
    const given: Lazy[] = []
    const tookAreas = takesAreas
    takesAreas = name === TAKES_AREAS
    while (!takeIf(')')) {
      const isLeftOut = /^[,;)]$/.test(tokens[at] ?? '')
      given.push(isLeftOut ? () => ({ value: null }) : chain())
      if (tokens[at] !== ')' && !takeIf(',')) expect(';')
    }
    takesAreas = tookAreas
    return () => apply(given)
  }

  function place(sheet: string | null, name: string): Lazy {
    const [first = '', last] = name.split(':')
    if (last !== undefined) {
      const [left, right] = [first, last].map((letters) => columnOf(letters.replace('$', '')))
      return () => area(sheet, [left ?? 0, 0], [right ?? 0, cells.height(sheet) - 1])
    }
    const from = placeOf(name)
    if (!takeIf(':')) return () => ({ width: 1, results: [cells.at(sheet, ...from)] })
    const to = placeOf((tokens[at++] ?? '').toUpperCase())
    return () => area(sheet, from, to)
  }

  function area(sheet: string | null, from: Place, to: Place): Area {
    const [left, right] = [from[0], to[0]].toSorted((a, b) => a - b)
    const [top = 0, last = 0] = [from[1], to[1]].toSorted((a, b) => a - b)
    const bottom = Math.min(last, cells.height(sheet) - 1)
    const [width, height] = [(right ?? 0) - (left ?? 0) + 1, Math.max(0, bottom - top + 1)]
    if (!cells.hasTimeFor(width * height)) throw new NotKnown()
    const results = Array.from({ length: width * height }, (_, index) =>
      cells.at(sheet, (left ?? 0) + (index % width), top + Math.floor(index / width)),
    )
    return { width, results }
  }

  const value: Lazy = chain()
  if (at !== tokens.length) throw new NotKnown()
  return value
}

type Place = readonly [column: number, row: number]

function placeOf(name: string): Place {
  const [, letters = '', row] = /^\$?([A-Z]{1,3})\$?(\d+)$/.exec(name) ?? []
  if (letters === '') throw new NotKnown()
  return [columnOf(letters), Number(row) - 1]
}
