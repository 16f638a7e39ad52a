import { columnName, columnOf } from '../columns'

const SHEET_NAME = String.raw`(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\d_.]*)!`
const CELL = String.raw`\$?[A-Z]{1,3}\$?\d{1,7}(?![\p{L}\d_(.])`
const COLUMNS = String.raw`\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\d_(.])`
const ROWS = String.raw`\$?\d{1,7}:\$?\d{1,7}(?![\p{L}\d_(.])`
const NAME = String.raw`[\p{L}_][\p{L}\d_.]*`
const NUMBER = String.raw`\d+(?:\.\d+)?(?:E[+-]?\d+)?|\.\d+`

const FAULT = String.raw`#(?:REF!|N/A|VALUE!|DIV/0!|NAME\?|NUM!|NULL!)`

const TOKEN = new RegExp(
  String.raw`\s*("(?:[^"]|"")*"|${SHEET_NAME}|${COLUMNS}|${ROWS}|${CELL}|${NUMBER}|${NAME}|${FAULT}|<=|>=|<>|[-+*/^&=<>(),;:%{}])`,
  'giuy',
)

/** The signs and words of a formula, or null where something in it has no meaning. */
export function tokensOf(formula: string): readonly string[] | null {
  const found = [...formula.matchAll(TOKEN)]
  const read = found.reduce((length, [token]) => length + token.length, 0)
  return read === formula.trimEnd().length ? found.map(([, token = '']) => token) : null
}

/** Up to the first arrow that stands in none of its texts. */
const BEFORE_ARROW = /^(?:"[^"]*"|[^"→])*/

/** Programs put brackets that are missing at the end, but a file without them is damaged to them. */
function closed(formula: string): string {
  const signs = formula.replaceAll(/"[^"]*"|'[^']*'/g, '')
  const open = signs.split('(').length - signs.split(')').length
  return formula + ')'.repeat(Math.max(0, open))
}

/** Where a formula is read, what it comes to stands behind an arrow. Nobody has to write that. */
export function partsOfFormula(cell: string): { readonly formula: string; readonly shown: string } {
  const formula = cell.slice(1)
  const [start = ''] = BEFORE_ARROW.exec(formula) ?? []
  return formula.charAt(start.length) === '→'
    ? { formula: closed(start.trim()), shown: formula.slice(start.length + 1).trim() }
    : { formula: closed(formula.trim()), shown: '' }
}

/** "=== Costs ===" and "=> by Anna" are texts: no spreadsheet program could read them, and some refuse the file. */
const NO_FORMULA = /^(?:$|[=><*/])|[-+*/^&=<>]\)*$/

export const isFormula = (cell: unknown): cell is string =>
  typeof cell === 'string' && cell.startsWith('=') && !NO_FORMULA.test(partsOfFormula(cell).formula)

const WHOLE_COLUMNS = new RegExp(`^${COLUMNS}$`, 'iu')
const WHOLE_ROWS = new RegExp(`^${ROWS}$`, 'u')
const WHOLE_CELL = new RegExp(`^${CELL}$`, 'iu')
export const isCell = (token: string) => WHOLE_CELL.test(token)
/** Whole ones, such as B:C. */
export const isColumns = (token: string) => WHOLE_COLUMNS.test(token)
export const isRows = (token: string) => WHOLE_ROWS.test(token)

/** The name in front of a cell on another sheet. */
export const sheetNamed = (token: string): string | null => {
  if (!token.endsWith('!') || token.startsWith('#')) return null
  const name = token.slice(0, -1)
  return name.startsWith("'") ? name.slice(1, -1).replaceAll("''", "'") : name
}

export const asSheet = (name: string) =>
  /^[\p{L}_][\p{L}\d_]*$/u.test(name) && !/^[A-Z]{1,3}\d+$/i.test(name)
    ? `${name}!`
    : `'${name.replaceAll("'", "''")}'!`

/** Files name functions that came later in a way that older programs skip. */
const LATER =
  /^(?:AGGREGATE|CONCAT|DAYS|FILTER|FORECAST\.LINEAR|IFNA|IFS|ISOWEEKNUM|LET|MAXIFS|MINIFS|MODE\.SNGL|NUMBERVALUE|SEQUENCE|SORT|SORTBY|SWITCH|TEXTJOIN|UNIQUE|XLOOKUP|XMATCH|XOR|(?:CEILING|FLOOR)\.MATH|(?:PERCENTILE|PERCENTRANK|QUARTILE)\.(?:EXC|INC)|RANK\.(?:AVG|EQ)|(?:STDEV|VAR)\.[PS])$/i
const LATEST = /^(?:FILTER|SORT)$/i

/**
 * A formula as files hold it: with commas wherever it was written, and its sheets by the names that they
 * got there.
 */
export function formulaInFile(formula: string, nameOf: (sheet: string) => string): string {
  const tokens = tokensOf(formula)
  if (!tokens || tokens.includes('{')) return formula
  return tokens
    .map((token, at) => {
      if (token === ';') return ','
      const sheet = sheetNamed(token)
      if (sheet !== null) return asSheet(nameOf(sheet))
      if (tokens[at + 1] !== '(' || !LATER.test(token)) return token
      return `_xlfn.${LATEST.test(token) ? '_xlws.' : ''}${token.toUpperCase()}`
    })
    .join('')
}

/** A formula as people know it. */
export const formulaFromFile = (formula: string) => formula.replaceAll(/\b_xlfn\.(?:_xlws\.)?/g, '')

/** Cells that continue a formula name the first alone: theirs has moved along with them. */
export function movedFormula(formula: string, columns: number, rows: number): string {
  const moved = (token: string) =>
    token
      .replaceAll(/(?<![$A-Z])[A-Z]{1,3}/gi, (name) =>
        columnName(columnOf(name.toUpperCase()) + columns),
      )
      .replaceAll(/(?<![$\d])\d+/g, (row) => String(Number(row) + rows))
  return (tokensOf(formula) ?? [formula])
    .map((token) => (isCell(token) || isColumns(token) || isRows(token) ? moved(token) : token))
    .join('')
}
