import { typedCells } from './amounts'
import { columnName } from './columns'
import type { RowLook } from './cell-styles'
import { isTotal, withFollowingFormulas } from './formulas/following'
import { formulaInFile, isFormula, partsOfFormula } from './formulas/tokens'
import { FormulaFault, isDateFormat, NotKnown } from './formulas/values'
import type { Result } from './formulas/values'
import { outcomeOf } from './formulas/outcome'
import type { Cells, Outcome } from './formulas/outcome'
import { roomFor } from '../../shared/text/text-room'
import type { Cell, Formula, Sheet } from './spreadsheet'
import { writtenSheets } from './written-sheets'
import type { WrittenSheet } from './written-sheets'

const WIDEST = 60

interface Part {
  /** What the text calls it, and its formulas. */
  readonly given: string
  /** What the file calls it. */
  readonly name: string
  readonly rows: readonly (readonly Typed[])[]
}

type Typed = ReturnType<typeof typedCells>[number][number]

/**
 * The sheets of a workbook, written out one after the other.
 * @param before what the file held until now, as a model reads it
 */
export function sheetsOf(text: string, before?: string): readonly Sheet[] {
  const given = writtenSheets(text)
  const parts = partsOf(
    before === undefined ? given : withFollowingFormulas(writtenSheets(before), given),
  )
  const valuesOf = openFormulas(parts)
  return parts.map((part, sheet) => {
    const looks = looksOf(part.rows)
    const rows = part.rows.map((cells, row) =>
      cells.map((cell, column): Cell => {
        if (!isFormula(cell)) return cell
        return written(cell, valuesOf(sheet, column, row), parts)
      }),
    )
    const columns = rows.reduce((most, row) => Math.max(most, row.length), 0)
    // A title runs on over the empty cells beside it.
    const inColumns = rows.filter((row) => row.slice(1).some((cell) => cell !== ''))
    const measured = inColumns.length > 0 ? inColumns : rows
    return {
      name: part.name,
      rows: rows.map((cells, row) => ({ look: looks[row] ?? 'plain', cells })),
      widths: Array.from({ length: columns }, (_, column) => widthOf(measured, column)),
    }
  })
}

const LOWEST_HEADING = 8
const isYear = (number: number) => Number.isInteger(number) && number > 1900 && number < 2100

/** A title above the table is none of its headings, and sums stand out. */
function looksOf(rows: Part['rows']): readonly RowLook[] {
  const filled = (row: Part['rows'][number]) => row.filter((cell) => cell !== '').length
  const isName = (cell: Typed) =>
    typeof cell === 'string' ? !isFormula(cell) : typeof cell === 'number' && isYear(cell)
  const isHeading = (row: Part['rows'][number]) => filled(row) > 1 && row.every(isName)
  // All rows down to it stay in sight.
  const heading = rows.slice(0, LOWEST_HEADING).findIndex(isHeading)
  const isTitled = rows[0] !== undefined && filled(rows[0]) === 1 && heading > 0
  return rows.map((_, row) => {
    if (row === heading) return 'heading'
    if (row === 0 && isTitled) return 'caption'
    return isTotal(rows, row) ? 'sum' : 'plain'
  })
}

/** The formulas that show nothing before a spreadsheet program has worked them out, by their places. */
export const unknownIn = (sheets: readonly Sheet[]): readonly string[] =>
  sheets.flatMap(({ name, rows }) =>
    rows.flatMap(({ cells }, row) =>
      cells.flatMap((cell, column) => {
        if (typeof cell !== 'object' || !('formula' in cell)) return []
        if (cell.value !== null) return []
        const place = `${sheets.length > 1 ? `${name}!` : ''}${columnName(column)}${row + 1}`
        return [`${place} (${cell.fault ?? `=${cell.formula}`})`]
      }),
    ),
  )

function partsOf(sheets: readonly WrittenSheet[]): readonly Part[] {
  const names: string[] = []
  for (const { given } of sheets) names.push(sheetName(given, names))
  return sheets.map(({ given, rows }, at) => ({
    given,
    name: names[at] ?? given,
    rows: typedCells(rows),
  }))
}

const LONGEST_NAME = 31

/** Spreadsheet programs refuse a file with names that are longer, hold such marks, or come twice. */
function sheetName(given: string, before: readonly string[]): string {
  const plain = given.replaceAll(/[[\]*?:/\\\s']+/g, ' ').trim() || 'Sheet'
  const isTaken = (name: string) =>
    before.some((other) => other.toLowerCase() === name.toLowerCase())
  let name = plain.slice(0, LONGEST_NAME).trim()
  for (let number = 2; isTaken(name); number += 1) {
    const end = ` ${number}`
    name = plain.slice(0, LONGEST_NAME - end.length).trim() + end
  }
  return name
}

/** How a result is to be shown that has no unit of its own: a share, as "→ 12%". */
function formatWanted(cell: string): string | undefined {
  const [[shown = ''] = []] = typedCells([[partsOfFormula(cell).shown]])
  return typeof shown === 'object' ? shown.format : undefined
}

/** What the formulas of one workbook may look at together. */
const MOST_CELLS_READ = 10_000_000

/** Works each formula out once, when it is first asked for. */
function openFormulas(parts: readonly Part[]) {
  const known = parts.map(({ rows }) => rows.map((): Outcome[] => []))
  let read = 0

  const outcomeAt = (sheet: number, column: number, row: number): Outcome => {
    const outcomes = known[sheet]?.[row]
    if (!outcomes) return NOTHING
    const before = outcomes[column]
    if (before) return before
    const cell = parts[sheet]?.rows[row]?.[column] ?? ''
    // A formula that needs itself has no value, and nor has one that needs such a formula.
    outcomes[column] = { kind: 'unknown' }
    const outcome = isFormula(cell)
      ? outcomeOf(partsOfFormula(cell).formula, cellsFrom(sheet))
      : ({ kind: 'value', ...plainResult(cell) } as const)
    outcomes[column] = outcome
    return outcome
  }
  const cellsFrom = (own: number): Cells => ({
    at(sheet, column, row) {
      const outcome = outcomeAt(sheetAt(parts, sheet, own), column, row)
      if (outcome.kind === 'value') return outcome
      throw outcome.kind === 'fault' ? new FormulaFault(outcome.code) : new NotKnown()
    },
    height: (sheet) => parts[sheetAt(parts, sheet, own)]?.rows.length ?? 0,
    hasTimeFor(count) {
      const isEnough = read + count <= MOST_CELLS_READ
      if (isEnough) read += count
      return isEnough
    },
  })
  return outcomeAt
}

const NOTHING: Outcome = { kind: 'value', value: null }

function sheetAt(parts: readonly Part[], name: string | null, own: number): number {
  if (name === null) return own
  const wanted = name.toLowerCase()
  const at = parts.findIndex(({ given }) => given.toLowerCase() === wanted)
  const found = at < 0 ? parts.findIndex((part) => part.name.toLowerCase() === wanted) : at
  if (found < 0) throw new FormulaFault('#REF!')
  return found
}

function plainResult(cell: Typed): Result {
  if (typeof cell === 'object') return { value: cell.amount, format: cell.format }
  return { value: cell === '' ? null : cell }
}

function written(cell: string, outcome: Outcome, parts: readonly Part[]): Formula {
  const nameOf = (sheet: string) =>
    parts.find(({ given }) => given.toLowerCase() === sheet.toLowerCase())?.name ?? sheet
  const formula = formulaInFile(partsOfFormula(cell).formula, nameOf)
  if (outcome.kind === 'unknown') return { formula, value: null }
  if (outcome.kind === 'fault') return { formula, value: null, fault: outcome.code }
  const wanted = formatWanted(cell)
  // Two prices come to a price, unless their share was asked for.
  const { value, format = wanted } = wanted?.endsWith('%')
    ? { ...outcome, format: wanted }
    : outcome
  // Whole euros by three are seldom whole.
  const isPart = typeof value === 'number' && !Number.isInteger(value)
  const shown = isPart && !format?.includes('.') ? format?.replace('#,##0', '#,##0.00') : format
  return { formula, value: value ?? 0, format: shown }
}

const widthOf = (rows: readonly (readonly Cell[])[], column: number) =>
  rows.reduce((widest, row) => Math.min(WIDEST, Math.max(widest, 4 + lengthOf(row[column]))), 0)

/** Numbers without a format are shown with as many digits as there is room for. */
const LONGEST_PLAIN = 11

function lengthOf(cell: Cell = ''): number {
  if (typeof cell === 'string') return roomFor(cell)
  if (typeof cell === 'number') return Math.min(LONGEST_PLAIN, String(cell).length)
  const { format = '' } = cell
  const value = 'amount' in cell ? cell.amount : (cell.value ?? cell.fault ?? '')
  if (typeof value !== 'number') return roomFor(String(value))
  if (format === '') return lengthOf(value)
  if (isDateFormat(format)) return format.length
  const whole = String(Math.trunc(value)).length
  // Thousands are set apart, and the format adds the rest.
  return whole + Math.floor((whole - 1) / 3) + format.replaceAll(/#,##0|"/g, '').length
}
