import { asSheet, isCell, sheetNamed, tokensOf } from './tokens'
import { matchRows } from './matched-rows'
import type { NewRows } from './matched-rows'

/** A sheet as its text has it, with formulas as they are written. */
export interface WrittenSheet {
  readonly given: string
  readonly rows: readonly (readonly string[])[]
}

/** A sheet before and after a change. */
export interface Move {
  readonly before: WrittenSheet
  readonly after: WrittenSheet
  readonly newRows: NewRows
  /** Those of the rows after it that were there before. */
  readonly known: ReadonlySet<number | null>
}

export const movesBetween = (
  before: readonly WrittenSheet[],
  after: readonly WrittenSheet[],
): readonly Move[] =>
  before.flatMap((sheet, at): readonly Move[] => {
    const isRenamed = !after.some(({ given }) => given === sheet.given)
    const now = after.find(({ given }) => given === sheet.given)
    const found = isRenamed && before.length === after.length ? after[at] : now
    if (!found) return []
    const newRows = matchRows(sheet.rows, found.rows)
    return [{ before: sheet, after: found, newRows, known: new Set(newRows) }]
  })

/**
 * Lets formulas follow the cells that they name, as in a spreadsheet program, when rows were added above
 * these or sheets got another name. What was written anew means the cells as they are now.
 */
export function withFollowingFormulas(
  before: readonly WrittenSheet[],
  after: readonly WrittenSheet[],
): readonly WrittenSheet[] {
  const moves = movesBetween(before, after)
  return after.map((sheet) => {
    const own = moves.find((move) => move.after === sheet)
    if (!own) return sheet
    const rows = sheet.rows.map((row) => [...row])
    own.newRows.forEach((now, old) => {
      const cells = now === null ? undefined : rows[now]
      own.before.rows[old]?.forEach((cell, column) => {
        if (!cells || !cell.startsWith('=') || cells[column] !== cell) return
        cells[column] = `=${following(cell.slice(1), { own, old, moves })}`
      })
    })
    return { ...sheet, rows }
  })
}

/** Where the cells of a chart, a filter or a name are now. They take in new entries, as sums do. */
export const placesAfter = (cells: string, own: Move, moves: readonly Move[]): string =>
  following(cells, { own, old: -1, moves })

interface Place {
  readonly own: Move
  /** The row in which the formula stood. */
  readonly old: number
  readonly moves: readonly Move[]
}

const GONE = '#REF!'

function following(formula: string, place: Place): string {
  const [written = '', ...result] = formula.split(' → ')
  const tokens = tokensOf(written)
  if (!tokens) return formula
  let target: Move | undefined = place.own
  const parts: string[] = []
  for (let at = 0; at < tokens.length; at += 1) {
    const token = tokens[at] ?? ''
    const sheet = sheetNamed(token)
    if (sheet !== null) {
      target = place.moves.find(({ before }) => before.given.toLowerCase() === sheet.toLowerCase())
      parts.push(target ? asSheet(target.after.given) : token)
      continue
    }
    const last = tokens[at + 1] === ':' ? (tokens[at + 2] ?? '') : ''
    if (!target || !isCell(token)) parts.push(token)
    else if (isCell(last)) {
      parts.push(rangeAfter(token, last, target, place))
      at += 2
    } else parts.push(cellAfter(token, target))
    target = place.own
  }
  return [parts.join(''), ...result].join(' → ')
}

const rowOf = (cell: string) => Number(/\d+$/.exec(cell)?.[0]) - 1
const inRow = (cell: string, row: number) => cell.replace(/\d+$/, String(row + 1))

/** Below the last row nothing is known, and all of it moves along. */
export function newRow({ before, after, newRows }: Move, row: number): number | null {
  return row < before.rows.length
    ? (newRows[row] ?? null)
    : row + after.rows.length - before.rows.length
}

function cellAfter(cell: string, target: Move): string {
  const row = newRow(target, rowOf(cell))
  return row === null ? GONE : inRow(cell, row)
}

function rangeAfter(first: string, last: string, target: Move, place: Place): string {
  const [from, to] = [rowOf(first), rowOf(last)]
  let [top, bottom] = [newRow(target, from), newRow(target, to)]
  // What is left of it still counts.
  for (let row = from + 1; top === null && row <= to; row += 1) top = newRow(target, row)
  for (let row = to - 1; bottom === null && row >= from; row -= 1) bottom = newRow(target, row)
  if (top === null || bottom === null) return GONE
  const end = bottom + (endsBlock(from, to, target, place) ? addedBelow(bottom, target) : 0)
  return `${inRow(first, top)}:${inRow(last, end)}`
}

const isEmpty = (row: readonly string[] | undefined) => !row?.some((cell) => cell !== '')

/** Whether a row sums up what stands above it. Programs count rows from 1, so its place is the name of that. */
export const isTotal = (rows: readonly (readonly unknown[])[], row: number): boolean =>
  rows[row]?.some(
    (cell) => typeof cell === 'string' && cell.startsWith('=') && lastRowsIn(cell).includes(row),
  ) === true

const lastRowsIn = (formula: string) =>
  [...formula.matchAll(/:\$?[A-Z]{1,3}\$?(\d+)/gi)].map(([, row]) => Number(row))

/** Whether a column of entries was meant down to its last one: to a total, a gap or the end of the sheet. */
function endsBlock(first: number, last: number, { before }: Move, { own, old }: Place): boolean {
  const isOwn = own.before === before
  // A row that sums up itself, or all up to itself, goes on doing so.
  if (first === last || (isOwn && old >= first && old <= last)) return false
  return isEmpty(before.rows[last + 1]) || isTotal(before.rows, last + 1)
}

/** How many new entries follow the last one of a range. They belong to it. */
function addedBelow(bottom: number, { after, known }: Move): number {
  let row = bottom + 1
  while (!known.has(row) && !isEmpty(after.rows[row]) && !isTotal(after.rows, row)) row += 1
  return row - bottom - 1
}
