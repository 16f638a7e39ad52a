import { asSheet, isCell, sheetNamed, tokensOf } from './formula-tokens'
import { matchRows } from './matched-rows'
import type { NewRows } from './matched-rows'

/** A sheet as its text has it, with formulas as they are written. */
export interface WrittenSheet {
  readonly given: string
  readonly rows: readonly (readonly string[])[]
}

interface Move {
  readonly before: WrittenSheet
  readonly after: WrittenSheet
  readonly newRows: NewRows
}

/**
 * Lets formulas follow the cells that they name, as in a spreadsheet program, when rows were added above
 * these or sheets got another name. What was written anew means the cells as they are now.
 */
export function withFollowingFormulas(
  before: readonly WrittenSheet[],
  after: readonly WrittenSheet[],
): readonly WrittenSheet[] {
  const moves = before.flatMap((sheet, at): readonly Move[] => {
    const isRenamed = !after.some(({ given }) => given === sheet.given)
    const now = after.find(({ given }) => given === sheet.given)
    const found = isRenamed && before.length === after.length ? after[at] : now
    return found
      ? [{ before: sheet, after: found, newRows: matchRows(sheet.rows, found.rows) }]
      : []
  })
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
function newRow({ before, after, newRows }: Move, row: number): number | null {
  return row < before.rows.length
    ? (newRows[row] ?? null)
    : row + after.rows.length - before.rows.length
}

function cellAfter(cell: string, target: Move): string {
  const row = newRow(target, rowOf(cell))
  return row === null ? GONE : inRow(cell, row)
}

function rangeAfter(first: string, last: string, target: Move, place: Place): string {
  const old = Array.from(
    { length: Math.min(rowOf(last), target.before.rows.length) - rowOf(first) + 1 },
    (_, at) => rowOf(first) + at,
  )
  const rows = old.map((row) => newRow(target, row)).filter((row) => row !== null)
  const [top, bottom] = [rows[0], rows.at(-1)]
  if (top === undefined || bottom === undefined) return GONE
  const end = bottom + (endsBlock(rowOf(last), target, place) ? addedBelow(bottom, target) : 0)
  return `${inRow(first, top)}:${inRow(last, end)}`
}

const isEmpty = (row: readonly string[] | undefined) => !row?.some((cell) => cell !== '')
const sumsUp = (row: readonly string[] | undefined) =>
  row?.some((cell) => cell.startsWith('=') && cell.includes(':')) === true

/** Whether a range went down to the last entry: to the sum below it, a gap or the end of the sheet. */
function endsBlock(last: number, { before }: Move, { own, old }: Place): boolean {
  const next = before.rows[last + 1]
  return isEmpty(next) || sumsUp(next) || (own.before === before && old === last + 1)
}

/** How many new entries follow the last one of a range. They belong to it. */
function addedBelow(bottom: number, { after, newRows }: Move): number {
  const known = new Set(newRows)
  let count = 0
  for (let row = bottom + 1; row < after.rows.length; row += 1) {
    const cells = after.rows[row]
    if (known.has(row) || isEmpty(cells) || sumsUp(cells)) break
    count += 1
  }
  return count
}
