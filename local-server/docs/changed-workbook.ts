import { strFromU8 } from 'fflate'
import { columnName, columnOf } from '../office/columns'
import { movesBetween, newRow, placesAfter } from '../office/formulas/following'
import type { Move } from '../office/formulas/following'
import { sheetsOf, writtenSheets } from '../office/sheets-from-text'
import { cellXml, spreadsheet } from '../office/spreadsheet'
import type { Cell, Sheet } from '../office/spreadsheet'
import { zip } from '../office/zip'
import { readPackage, unpack } from '../reading/office'
import { readSheets, sheetsIn, sheetsText } from '../reading/sheets'
import { decodeEntities, elements, piecesIn, without } from '../reading/xml'
import { openCellStyles } from './cell-styles'
import { openKeptResults } from './kept-results'
import type { CellStyles } from './cell-styles'
import { escape } from '../office/parts'

const BOOK = 'xl/workbook.xml'
const STYLES = 'xl/styles.xml'
const CHAIN = 'xl/calcChain.xml'

/**
 * A workbook that a person has laid out in an office program, with other words and figures. Its looks,
 * charts and rules stay, and move along with their cells. Null where it has other sheets than before.
 *
 * @param before the text of which only parts were replaced
 * @throws for a damaged file
 */
export function changedWorkbook(bytes: Uint8Array, text: string, before?: string): Buffer | null {
  const parts = unpack(bytes, () => true)
  const part = (name: string) => (parts[name] ? strFromU8(parts[name]) : '')
  const places = sheetsIn(part)
  const old = writtenSheets(sheetsText(readSheets(part)))
  const sheets = sheetsOf(text, before)
  const shown = writtenSheets(readPackage(spreadsheet(sheets)) ?? '')
  const moves = movesBetween(old, writtenSheets(text))
  const isSame = places.length === sheets.length && moves.length === sheets.length
  if (!isSame || places.some(({ name }, at) => name !== sheets[at]?.name)) return null

  const styles = openCellStyles(part(STYLES), part(BOOK))
  const holds = openKeptResults(
    moves,
    shown.map(({ rows }) => rows),
  )
  const written: Record<string, string> = {}
  for (const [at, { path }] of places.entries()) {
    const [sheet, own, texts] = [sheets[at], moves[at], shown[at]?.rows]
    if (!sheet || !own || !texts || !part(path).includes('<sheetData>')) return null
    written[path] = withCells(part(path), {
      sheet,
      own,
      moves,
      texts,
      styles,
      holds: (column, row) => holds(at, column, row),
    })
    for (const linked of linkedTo(path, part)) {
      const moved = movedPart(linked, part(linked), own, moves)
      if (moved === null) return null
      written[linked] = moved
    }
  }
  for (const name of Object.keys(parts).filter((one) => /^xl\/charts\/chart\d*\.xml$/.test(one))) {
    written[name] = movedChart(part(name), moves)
  }
  // Programs note in which order they worked formulas out, and trust that.
  const { [CHAIN]: _chain, ...others } = parts
  return zip({
    ...others,
    ...written,
    [BOOK]: movedNames(part(BOOK), moves),
    [STYLES]: styles.xml(),
    ...Object.fromEntries(
      ['[Content_Types].xml', 'xl/_rels/workbook.xml.rels'].map((name) => [
        name,
        part(name).replaceAll(/<(?:Override|Relationship) [^<>]*calcChain[^<>]*>/g, ''),
      ]),
    ),
  })
}

interface Change {
  readonly sheet: Sheet
  readonly own: Move
  readonly moves: readonly Move[]
  /** What each cell shows in the end. */
  readonly texts: readonly (readonly string[])[]
  readonly styles: CellStyles
  /** Whether what a cell came to before still holds. */
  readonly holds: (column: number, row: number) => boolean
}

interface OldRow {
  readonly start: string
  readonly cells: ReadonlyMap<number, string>
}

function rowsIn(xml: string): ReadonlyMap<number, OldRow> {
  return new Map(
    piecesIn(xml, 'sheetData').map((row, at) => {
      const number = Number(/^<row[^<>]* r="(\d+)"/.exec(row)?.[1] ?? at + 1)
      const cells = piecesIn(row, 'row').map((cell, column): [number, string] => {
        const name = /^<c[^<>]* r="([A-Z]+)/.exec(cell)?.[1]
        return [name ? columnOf(name) : column, cell]
      })
      const start = /^<row[^<>]*>/.exec(row)?.[0].replace(/\s*\/?>$/, '') ?? '<row'
      return [
        number - 1,
        { start: start.replaceAll(/ (?:r|spans)="[^"]*"/g, ''), cells: new Map(cells) },
      ]
    }),
  )
}

function withCells(xml: string, change: Change): string {
  const { sheet, own } = change
  const rows = rowsIn(xml)
  const oldRows = new Map(own.newRows.map((now, old) => [now, old]))
  let model: OldRow | undefined
  const written = sheet.rows.map(({ cells }, at) => {
    const old = oldRows.get(at)
    // A new row looks like the one above it.
    if (old !== undefined) model = rows.get(old)
    return rowXml(at, cells, { ...change, model, old })
  })
  // Rows below the last entry can have a look as well.
  const below = [...rows].flatMap(([row, { start, cells }]) => {
    if (row < own.before.rows.length) return []
    const now = newRow(own, row) ?? row
    const moved = [...cells].map(([column, cell]) => placed(cell, column, now))
    return [`${start} r="${now + 1}">${moved.join('')}</row>`]
  })
  const head = xml.slice(0, xml.indexOf('<sheetData>'))
  const tail = xml.slice(xml.indexOf('</sheetData>'))
  const moved = movedPlaces(tail, own, change.moves)
  return `${without(head, 'dimension')}<sheetData>${[...written, ...below].join('')}${moved}`
}

const placed = (cell: string, column: number, row: number) =>
  cell.replace(/^(<c[^<>]* r=")[^"]*/, (_, start: string) => start + columnName(column) + (row + 1))

interface RowChange extends Change {
  readonly model: OldRow | undefined
  /** Where the row stood. */
  readonly old: number | undefined
}

function rowXml(row: number, cells: readonly Cell[], change: RowChange): string {
  const { model, old, own, texts, styles } = change
  const columns = Math.max(cells.length, ...[...(model?.cells.keys() ?? [])].map((at) => at + 1))
  const written = Array.from({ length: columns }, (_, column) => {
    const before = model?.cells.get(column) ?? ''
    const cell = cells[column] ?? ''
    const text = texts[row]?.[column] ?? ''
    const isFormula = /<f[ >/]/.test(before)
    const isKept =
      old !== undefined && own.before.rows[old]?.[column] === own.after.rows[row]?.[column]
    if (isKept && !isFormula) return placed(before, column, row)
    const style = Number(/^<c[^<>]* s="(\d+)"/.exec(before)?.[1] ?? 0)
    const at = `${columnName(column)}${row + 1}`
    if (cell === '') return style === 0 ? '' : `<c r="${at}" s="${style}"/>`
    const isStyled = old !== undefined && isFormula && typeof cell === 'object' && 'formula' in cell
    const changed = cellXml(at, cell, isStyled ? style : styles.styleFor(style, cell, text))
    const isUnknown = isStyled && cell.value === null && !cell.fault
    const shown =
      isUnknown && isKept && change.holds(column, row) ? withResult(changed, before) : changed
    // Some formulas count with whole areas at once, and say so.
    return isKept && before.includes('t="array"')
      ? shown.replace('<f>', `<f t="array" ref="${at}">`)
      : shown
  })
  return `${model?.start ?? '<row'} r="${row + 1}">${written.join('')}</row>`
}

/** What only an office program can work out stays as it has left it. */
function withResult(cell: string, before: string): string {
  const [type = ''] = / t="(?:str|b|e|n)"/.exec(/^<c[^<>]*/.exec(before)?.[0] ?? '') ?? []
  const [value = ''] = /<v>[^<]*<\/v>/.exec(before) ?? []
  return cell.replace(/^<c/, () => `<c${type}`).replace('</c>', () => `${value}</c>`)
}

/** What was for cells that are gone, and lists that hold nothing then: programs refuse both. */
const FOR_NOTHING = /<(\w+)\b[^<>]* (?:ref|sqref)=""[^<>]*(?:\/>|>[^]*?<\/\1>)/g
const EMPTY_LIST = /<(mergeCells|hyperlinks|dataValidations)\b[^<>]*><\/\1>/g

/** Merged cells, filters and rules name the cells that they are for. */
const movedPlaces = (xml: string, own: Move, moves: readonly Move[]): string =>
  xml
    // One cell at a time, since merged cells take in no others.
    .replaceAll(/(<mergeCell ref=")([^"]*)/g, (_, start: string, cells: string) => {
      const ends = cells.split(':').map((cell) => placesAfter(cell, own, moves))
      return start + (ends.some((cell) => cell.includes('#')) ? '' : ends.join(':'))
    })
    .replaceAll(/((?<!<mergeCell) (?:ref|sqref)=")([^"]*)/g, (_, start: string, cells: string) => {
      const moved = cells.split(' ').map((area) => placesAfter(area, own, moves))
      return start + moved.filter((area) => !area.includes('#')).join(' ')
    })
    .replaceAll(/(<(?:formula\d?|xm:f|xm:sqref)>)([^<]*)/g, (_, start: string, formula: string) => {
      return start + escape(placesAfter(decodeEntities(formula), own, moves))
    })
    .replaceAll(/(<(?:mergeCells|dataValidations)\b[^<>]*) count="\d+"/g, '$1')
    .replaceAll(FOR_NOTHING, '')
    .replaceAll(EMPTY_LIST, '')

/** The tables and drawings of a sheet. */
function linkedTo(path: string, part: (name: string) => string): readonly string[] {
  const links = part(path.replace(/([^/]+)$/, '_rels/$1.rels'))
  return elements(links, 'Relationship')
    .map(({ attribute }) => attribute('Target').replace(/^(?:\.\.|\/xl)\//, 'xl/'))
    .filter((target) => /^xl\/(?:tables|drawings)\/[^/]+\.xml$/.test(target))
}

function movedPart(name: string, xml: string, own: Move, moves: readonly Move[]): string | null {
  if (!name.startsWith('xl/tables/')) {
    return xml.replaceAll(/(<xdr:row>)(\d+)/g, (_, start: string, row: string) => {
      return start + String(newRow(own, Number(row)) ?? row)
    })
  }
  const moved = movedPlaces(xml, own, moves)
  // Programs refuse a table whose columns are called otherwise than the cells above them.
  const [, first = '', top] = /<table [^<>]* ref="([A-Z]+)(\d+)/.exec(moved) ?? []
  const heads = own.after.rows[Number(top) - 1]?.slice(columnOf(first)) ?? []
  const names = elements(xml, 'tableColumn').map(({ attribute }) => attribute('name'))
  return names.every((column, at) => column === heads[at]) ? moved : null
}

/** Without the figures that it remembers: they stand in the cells. */
function movedChart(xml: string, moves: readonly Move[]): string {
  const [own] = moves
  const plain = ['numCache', 'strCache'].reduce((rest, name) => without(rest, name), xml)
  if (!own) return plain
  return plain.replaceAll(/(<(?:c:)?f>)([^<]*)/g, (_, start: string, cells: string) => {
    return start + escape(placesAfter(decodeEntities(cells), own, moves))
  })
}

function movedNames(xml: string, moves: readonly Move[]): string {
  const [own] = moves
  const counted = xml
    .replaceAll(/ fullCalcOnLoad="[^"]*"/g, '')
    .replace(/<calcPr\b/, '<calcPr fullCalcOnLoad="1"')
  if (!own) return counted
  return counted.replaceAll(/(<definedName [^<>]*>)([^<]*)/g, (_, start: string, cells: string) => {
    return start + escape(placesAfter(decodeEntities(cells), own, moves))
  })
}
