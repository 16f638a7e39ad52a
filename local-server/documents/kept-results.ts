import { columnOf } from '../office/columns'
import { oldPlaces } from '../office/formulas/following'
import type { Move } from '../office/formulas/following'
import { isCell, isRows, sheetNamed, tokensOf } from '../office/formulas/tokens'

type Place = readonly [column: number, row: number]

/** What such formulas come to can't be told from the cells that they name. */
const LOOKS_ELSEWHERE = /^(?:INDIRECT|OFFSET|NOW|TODAY|RAND\w*|CELL|INFO)$/i
/** These ask where cells lie, whatever they show. */
const ASKS_FOR_PLACES = /^(?:ROW|COLUMN)S?$/i
const MOST_CELLS = 100_000

const placeOf = (cell: string): Place => [
  columnOf(cell.replaceAll(/[^A-Z]/gi, '').toUpperCase()),
  Number(/\d+$/.exec(cell)?.[0]) - 1,
]

/** What a cell comes to, or its formula where that isn't known. */
const valueOf = (cell: string): string =>
  cell.startsWith('=') ? (cell.split(' → ').at(-1) ?? cell) : cell

/**
 * Tells of a formula that only office programs can work out whether its last result still holds: all that it names
 * shows what it did before the change.
 * @param shown what each cell of each sheet comes to now, without a result where that isn't known here
 */
export function openKeptResults(
  moves: readonly Move[],
  shown: readonly (readonly (readonly string[])[])[],
) {
  const olds = moves.map(({ rows, columns }) => ({
    rows: oldPlaces(rows),
    columns: oldPlaces(columns),
  }))
  const lines = moves.flatMap(({ rows, columns }) => [rows, columns])
  const haveMoved = lines.some(({ places }) => places.some((now, old) => now !== old))
  const cannotBeTold = (token: string, next: string | undefined) =>
    next === ':' ||
    isRows(token) ||
    LOOKS_ELSEWHERE.test(token) ||
    (haveMoved && ASKS_FOR_PLACES.test(token)) ||
    isOtherName(token, next)
  const known = new Map<string, boolean>()
  let left = MOST_CELLS

  function holds(sheet: number, column: number, row: number): boolean {
    const id = `${sheet} ${column} ${row}`
    const before = known.get(id)
    if (before !== undefined) return before
    // One that needs itself has no result to keep.
    known.set(id, false)
    const isHeld = isSame(sheet, column, row)
    known.set(id, isHeld)
    return isHeld
  }

  function isSame(sheet: number, column: number, row: number): boolean {
    left -= 1
    const [old, oldColumn] = [olds[sheet]?.rows.get(row), olds[sheet]?.columns.get(column)]
    const was = moves[sheet]?.before.rows[old ?? -1]?.[oldColumn ?? -1] ?? ''
    const is = shown[sheet]?.[row]?.[column] ?? ''
    if (valueOf(was) === valueOf(is)) return true
    const isKept = was === moves[sheet]?.after.rows[row]?.[column]
    return isKept && left > 0 && is.startsWith('=') && namesNothingNew(sheet, is)
  }

  function namesNothingNew(own: number, formula: string): boolean {
    const tokens = tokensOf(formula.slice(1))
    if (!tokens || lines.some(({ places }) => places.includes(null))) return false
    let sheet = own
    for (let at = 0; at < tokens.length; at += 1) {
      const token = tokens[at] ?? ''
      const name = sheetNamed(token)
      if (name !== null) {
        sheet = moves.findIndex(({ after }) => after.given.toLowerCase() === name.toLowerCase())
        continue
      }
      const isRange = tokens[at + 1] === ':'
      if (isCell(token)) {
        if (!areHeld(sheet, placeOf(token), placeOf(isRange ? (tokens[at + 2] ?? '') : token)))
          return false
        if (isRange) at += 2
      } else if (cannotBeTold(token, tokens[at + 1])) return false
      sheet = own
    }
    return true
  }

  function areHeld(sheet: number, from: Place, to: Place): boolean {
    if (sheet < 0 || from[0] > to[0] || from[1] > to[1]) return false
    for (let row = from[1]; row <= to[1]; row += 1) {
      for (let column = from[0]; column <= to[0]; column += 1) {
        if (left <= 0 || !holds(sheet, column, row)) return false
      }
    }
    return true
  }
  return holds
}

/** Whole columns, or a name that somebody gave to some cells. */
const isOtherName = (token: string, next: string | undefined): boolean =>
  /^[$\p{L}_]/u.test(token) && next !== '(' && !/^(?:TRUE|FALSE)$/i.test(token)
