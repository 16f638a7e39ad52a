import { columnName, columnOf } from '../columns'
import { asSheet, isCell, isColumns, isFormula, isRows, sheetNamed, tokensOf } from './tokens'
import { matchColumns, widthOf } from './matched-columns'
import { matchRows, outOfOrder, withJumped, withRewritten } from './matched-rows'
import type { NewPlaces } from './matched-rows'
import type { WrittenSheet } from '../written-sheets'

/** What became of the rows, or the columns, of a sheet. */
export interface Line {
  /** How many there were, and by how many there are more now. */
  readonly count: number
  readonly added: number
  readonly places: NewPlaces
  /** Those that no longer stand between their neighbours, by where they stood. */
  readonly jumped: ReadonlySet<number>
}

/** Where each of them stood, by where it stands now. */
export const oldPlaces = ({ places }: Line): ReadonlyMap<number | null, number> =>
  new Map(places.map((now, old) => [now, old]))

/** A sheet before and after a change. */
export interface Move {
  readonly before: WrittenSheet
  readonly after: WrittenSheet
  readonly rows: Line
  readonly columns: Line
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
    return found ? [moveBetween(sheet, found)] : []
  })

function moveBetween(before: WrittenSheet, after: WrittenSheet): Move {
  const [width, newWidth] = [widthOf(before.rows), widthOf(after.rows)]
  const columns = matchColumns(before.rows, after.rows)
  const haveStayed = width === newWidth && columns.every((now, old) => now === old)
  // Rows are known by the columns that are in both.
  const shared = columns.flatMap((now, old) => (now === null ? [] : [[old, now] as const]))
  const [olds, news] = haveStayed
    ? [before.rows, after.rows]
    : [
        before.rows.map((row) => shared.map(([old]) => row[old] ?? '')),
        after.rows.map((row) => shared.map(([, now]) => row[now] ?? '')),
      ]
  const steady = matchRows(olds, news)
  const rows = withJumped(olds, news, steady)
  const jumped = rows.flatMap((now, old) => (now !== null && steady[old] === null ? [old] : []))
  const places = withRewritten(rows, news.length)
  return {
    before,
    after,
    rows: {
      count: before.rows.length,
      added: after.rows.length - before.rows.length,
      places,
      jumped: new Set(jumped),
    },
    columns: {
      count: width,
      added: newWidth - width,
      places: columns,
      jumped: outOfOrder(columns),
    },
    known: new Set(places.filter((_, old) => !jumped.includes(old))),
  }
}

/**
 * Lets formulas follow the cells that they name, as in a spreadsheet program, when rows or columns were added
 * before these or sheets got another name. What was written anew means the cells as they are now.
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
    own.rows.places.forEach((now, old) => {
      const cells = now === null ? undefined : rows[now]
      own.before.rows[old]?.forEach((cell, oldColumn) => {
        const column = own.columns.places[oldColumn] ?? -1
        if (!cells || !cell.startsWith('=') || cells[column] !== cell) return
        cells[column] = `=${following(cell.slice(1), { own, old, oldColumn, moves })}`
      })
    })
    return { ...sheet, rows }
  })
}

/** Where the cells of a chart, a filter or a name are now. They take in new entries, as sums do. */
export const placesAfter = (cells: string, own: Move, moves: readonly Move[]): string =>
  following(cells, { own, old: -1, oldColumn: -1, moves })

interface Place {
  readonly own: Move
  /** The row and column in which the formula stood. */
  readonly old: number
  readonly oldColumn: number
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
    if (target && isColumns(token)) parts.push(columnsAfter(token, target))
    else if (target && isRows(token)) parts.push(rowsAfter(token, target))
    else if (!target || !isCell(token)) parts.push(token)
    else if (isCell(last)) {
      parts.push(rangeAfter(token, last, target, place))
      at += 2
    } else parts.push(cellAfter(token, target))
    target = place.own
  }
  return [parts.join(''), ...result].join(' → ')
}

const rowOf = (cell: string) => Number(/\d+$/.exec(cell)?.[0]) - 1
const columnIn = (cell: string) => columnOf((/[A-Z]+/i.exec(cell)?.[0] ?? '').toUpperCase())
const inColumn = (cell: string, column: number) => cell.replace(/[A-Z]+/i, columnName(column))
const inRow = (cell: string, row: number) => cell.replace(/\d+$/, String(row + 1))
const inPlace = (cell: string, column: number, row: number) => inRow(inColumn(cell, column), row)

/** Programs name the last row or column of all where they mean the whole sheet. */
const LAST_ROW = 1_048_575
const LAST_COLUMNS: ReadonlySet<number> = new Set([1023, 16_383])

/** Beyond the last one nothing is known, and all of it moves along. */
const newPlace = ({ count, added, places }: Line, at: number): number | null =>
  at < count ? (places[at] ?? null) : at + added

export const newRow = ({ rows }: Move, row: number): number | null =>
  row >= LAST_ROW ? row : newPlace(rows, row)

export const newColumn = ({ columns }: Move, column: number): number | null =>
  LAST_COLUMNS.has(column) ? column : newPlace(columns, column)

function cellAfter(cell: string, target: Move): string {
  const [column, row] = [newColumn(target, columnIn(cell)), newRow(target, rowOf(cell))]
  return row === null || column === null ? GONE : inPlace(cell, column, row)
}

type Ends = readonly [first: number, last: number]

/** What is left of some rows or columns still counts. One that jumped is among them where it stands beside them. */
function endsAfter(
  { count, places, jumped }: Line,
  [from, to]: Ends,
  newOf: (at: number) => number | null,
): Ends | null {
  if (from === to) {
    const now = newOf(from)
    return now === null ? null : [now, now]
  }
  const isSteady = (at: number) => !jumped.has(at) && newOf(at) !== null
  let [first, last] = [from, to]
  while (first <= to && first < count && !isSteady(first)) first += 1
  while (last >= first && last < count && !isSteady(last)) last -= 1
  const beside = new Set(
    [...jumped].flatMap((old) => (old >= from && old <= to ? (places[old] ?? []) : [])),
  )
  const [start = null] = beside
  let [top, bottom] = first > last ? [start, start] : [newOf(first), newOf(last)]
  if (top === null || bottom === null) return null
  while (beside.has(top - 1)) top -= 1
  while (beside.has(bottom + 1)) bottom += 1
  return [top, bottom]
}

const sorted = (a: number, b: number): Ends => (a > b ? [b, a] : [a, b])

function columnsAfter(columns: string, target: Move): string {
  const [first = '', last = ''] = columns.split(':')
  const ends = endsAfter(target.columns, sorted(columnIn(first), columnIn(last)), (at) =>
    newColumn(target, at),
  )
  return ends ? `${inColumn(first, ends[0])}:${inColumn(last, ends[1])}` : GONE
}

function rowsAfter(rows: string, target: Move): string {
  const [first = '', last = ''] = rows.split(':')
  const ends = endsAfter(target.rows, sorted(rowOf(first), rowOf(last)), (at) => newRow(target, at))
  return ends ? `${inRow(first, ends[0])}:${inRow(last, ends[1])}` : GONE
}

function rangeAfter(first: string, last: string, target: Move, place: Place): string {
  const rows = sorted(rowOf(first), rowOf(last))
  const columns = sorted(columnIn(first), columnIn(last))
  const across = endsAfter(target.columns, columns, (at) => newColumn(target, at))
  const down = endsAfter(target.rows, rows, (at) => newRow(target, at))
  if (!across || !down) return GONE
  const end = down[1] + (endsBlock(...rows, target, place) ? addedBelow(down[1], target) : 0)
  const right = across[1] + addedBeside(across[1], columns, target, place)
  return `${inPlace(first, across[0], down[0])}:${inPlace(last, right, end)}`
}

const DAY = /^(?:\d{4}-\d\d-\d\d|\d\d?\.\d\d?\.\d{4})/

/** What the figures of a column are, such as euros. */
function unitIn({ rows }: WrittenSheet, column: number): string | undefined {
  const figure = rows.findLast((row) => /^[^\p{L}=]{0,3}\d/u.test(row[column] ?? ''))?.[column]
  return figure && DAY.test(figure) ? 'day' : figure?.replaceAll(/[\d.,'’\s+−-]/g, '')
}

/** How many new columns a sum takes in that stands right behind its entries: another month, but no note or date. */
function addedBeside(
  right: number,
  [first, last]: Ends,
  target: Move,
  { own, oldColumn }: Place,
): number {
  if (own !== target || first === last || oldColumn !== last + 1) return 0
  const [sum, unit] = [newColumn(target, oldColumn) ?? 0, unitIn(target.after, right)]
  let column = right + 1
  while (
    column < sum &&
    unit !== undefined &&
    !target.columns.places.includes(column) &&
    unitIn(target.after, column) === unit
  )
    column += 1
  return column - right - 1
}

const isEmpty = (row: readonly string[] | undefined) => !row?.some((cell) => cell !== '')

/** Whether a row sums up what stands above it. Programs count rows from 1, so its place is the name of that. */
export const isTotal = (rows: readonly (readonly unknown[])[], row: number): boolean =>
  rows[row]?.some((cell) => isFormula(cell) && lastRowsIn(cell).includes(row)) === true

/** Of the sheet itself. */
const lastRowsIn = (formula: string): readonly number[] =>
  [...formula.matchAll(/(?<!!\$?[A-Z]{1,3}\$?\d{1,7}):\$?[A-Z]{1,3}\$?(\d+)/gi)].map(([, row]) =>
    Number(row),
  )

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
