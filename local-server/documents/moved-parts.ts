import { columnOf } from '../office/columns'
import { newColumn, newRow, oldPlaces, placesAfter } from '../office/formulas/following'
import type { Move } from '../office/formulas/following'
import { escape } from '../office/parts'
import { decodeEntities, elements, piecesIn } from '../reading/xml'

/** What was for cells that are gone, and lists that hold nothing then: programs refuse both. */
const FOR_NOTHING = /<(\w+)\b[^<>]* (?:ref|sqref)=""[^<>]*(?:\/>|>[^]*?<\/\1>)/g
const EMPTY_LIST = /<(mergeCells|hyperlinks|dataValidations)\b[^<>]*><\/\1>/g

/** Merged cells, filters, rules and comments name the cells that they are for. */
export const movedPlaces = (xml: string, own: Move, moves: readonly Move[]): string =>
  movedFilters(xml, own, moves)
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

const firstColumn = (cells: string): number => columnOf(/^\$?([A-Z]+)/.exec(cells)?.[1] ?? '')

/** A filter counts its columns from its own first one. */
const movedFilters = (xml: string, own: Move, moves: readonly Move[]): string =>
  xml.replaceAll(
    /<autoFilter\b[^<>]* ref="([^"]*)"[^]*?<\/autoFilter>/g,
    (filter, cells: string) => {
      const [old, now] = [cells, placesAfter(cells, own, moves)].map(firstColumn)
      return filter.replaceAll(
        /(<filterColumn\b[^<>]* colId=")(\d+)([^<>]*(?:\/>|>[^]*?<\/filterColumn>))/g,
        (_, start: string, at: string, end: string) => {
          const column = newColumn(own, (old ?? 0) + Number(at))
          return column === null ? '' : start + String(column - (now ?? 0)) + end
        },
      )
    },
  )

/** The widths of the columns. A new one is as wide as the one before it. */
export function movedColumns(xml: string, own: Move): string {
  const { columns } = own
  const haveStayed = columns.added === 0 && columns.places.every((now, old) => now === old)
  if (haveStayed || !xml.includes('<cols>')) return xml
  const widths = piecesIn(xml, 'cols').map((piece) => {
    const [first, last] = ['min', 'max'].map((name) =>
      Number(new RegExp(` ${name}="(\\d+)"`).exec(piece)?.[1]),
    )
    return { first: (first ?? 1) - 1, last: (last ?? 1) - 1, piece }
  })
  const olds = oldPlaces(columns)
  const withEnds = (piece: string, first: number, last: number) =>
    piece.replace(/ min="\d+"/, ` min="${first + 1}"`).replace(/ max="\d+"/, ` max="${last + 1}"`)
  let model = 0
  const known = Array.from({ length: columns.count + columns.added }, (_, at) => {
    model = olds.get(at) ?? model
    const width = widths.find(({ first, last }) => first <= model && model <= last)
    return width ? withEnds(width.piece, at, at) : ''
  })
  const beyond = widths.flatMap(({ first, last, piece }) => {
    if (last < columns.count) return []
    const end = newColumn(own, last) ?? last
    return withEnds(piece, Math.max(first, columns.count) + columns.added, end)
  })
  return xml.replace(/<cols>[^]*<\/cols>/, () => `<cols>${[...known, ...beyond].join('')}</cols>`)
}

/** The tables, drawings and comments of a sheet. */
export function linkedTo(path: string, part: (name: string) => string): readonly string[] {
  const links = part(path.replace(/([^/]+)$/, '_rels/$1.rels'))
  return elements(links, 'Relationship')
    .map(({ attribute }) => attribute('Target').replace(/^(?:\.\.|\/xl)\//, 'xl/'))
    .filter((target) =>
      /^xl\/(?:(?:tables|drawings|threadedComments|comments)\/[^/]+|comments\d*)\.(?:xml|vml)$/.test(
        target,
      ),
    )
}

/** Null where no program would read it any more. */
export function movedPart(name: string, xml: string, own: Move, moves: readonly Move[]) {
  if (name.startsWith('xl/tables/')) return movedTable(xml, own, moves)
  if (name.endsWith('.vml')) return movedNotes(xml, own)
  return name.startsWith('xl/drawings/') ? movedDrawing(xml, own) : movedPlaces(xml, own, moves)
}

/** What isn't to grow with its cells ends as far from its beginning as before. */
const movedDrawing = (xml: string, own: Move): string =>
  xml.replaceAll(/<xdr:(\w+Anchor)\b([^<>]*)>[^]*?<\/xdr:\1>/g, (anchor, _, attributes: string) => {
    const keepsSize = attributes.includes('"oneCell"')
    const newPlaces = { row: newRow, col: newColumn }
    return Object.entries(newPlaces).reduce((moved, [name, newPlace]) => {
      let shift: number | null = null
      return moved.replaceAll(
        new RegExp(`(<xdr:${name}>)(\\d+)`, 'g'),
        (__, start: string, written: string) => {
          const at = Number(written)
          const now = keepsSize && shift !== null ? at + shift : (newPlace(own, at) ?? at)
          shift ??= now - at
          return start + String(now)
        },
      )
    }, anchor)
  })

/** The notes in which older programs show comments. Their corners follow their cell. */
const movedNotes = (xml: string, own: Move): string =>
  xml.replaceAll(/<v:shape\b[^]*?<\/v:shape>/g, (shape) => {
    const [row, column] = ['Row', 'Column'].map((name) =>
      Number(new RegExp(`<x:${name}>(\\d+)<`).exec(shape)?.[1] ?? Number.NaN),
    )
    if (row === undefined || column === undefined || Number.isNaN(row + column)) return shape
    const [newAt, newAcross] = [newRow(own, row), newColumn(own, column)]
    if (newAt === null || newAcross === null) return ''
    const [down, across] = [newAt - row, newAcross - column]
    return shape
      .replace(/(<x:Row>)\d+/, `$1${newAt}`)
      .replace(/(<x:Column>)\d+/, `$1${newAcross}`)
      .replace(/(<x:Anchor>)([^<]*)/, (_, start: string, corners: string) => {
        const shifts = [across, 0, down, 0, across, 0, down, 0]
        // What stood beside the first row may be pushed out of the sheet.
        const moved = corners.split(',').map((corner, at) => {
          const shift = shifts[at] ?? 0
          return shift < 0 ? Math.max(0, Number(corner) + shift) : Number(corner) + shift
        })
        return start + moved.join(', ')
      })
  })

const areaOf = (table: string) => {
  const [, first = '', top, last = ''] =
    /<table\b[^<>]* ref="([A-Z]+)(\d+):([A-Z]+)/.exec(table) ?? []
  return { first: columnOf(first), last: columnOf(last), top: Number(top) - 1 }
}

/** Programs refuse a table whose columns are called otherwise than the cells above them, or alike. */
function movedTable(xml: string, own: Move, moves: readonly Move[]): string | null {
  const moved = movedPlaces(xml, own, moves)
  const [old, now] = [areaOf(xml), areaOf(moved)]
  if (now.first < 0) return null
  const columns = piecesIn(xml, 'tableColumns')
  const olds = oldPlaces(own.columns)
  let id = Math.max(0, ...columns.map((column) => Number(/ id="(\d+)"/.exec(column)?.[1])))
  const written = Array.from({ length: now.last - now.first + 1 }, (_, at) => {
    const column = now.first + at
    const oldColumn = olds.get(column) ?? -1
    const known = columns[oldColumn - old.first]
    const name = own.after.rows[now.top]?.[column] ?? ''
    if (known && name === (own.before.rows[old.top]?.[oldColumn] ?? '')) return known
    if (known) return known.replace(/ name="[^"]*"/, () => ` name="${escape(name)}"`)
    id += 1
    return `<tableColumn id="${id}" name="${escape(name || `Column${id}`)}"/>`
  })
  const names = written.map((column) => / name="([^"]*)"/.exec(column)?.[1]?.toLowerCase())
  if (new Set(names).size < names.length || names.includes('')) return null
  return moved.replace(
    /<tableColumns\b[^]*<\/tableColumns>/,
    () => `<tableColumns count="${written.length}">${written.join('')}</tableColumns>`,
  )
}

/** Formulas name a column of a table by its heading: "Costs[Price]". */
export function withRenamedColumns(sheet: string, before: string, after: string): string {
  const [table] = elements(before, 'table')
  const start = `${escape(table?.attribute('displayName') ?? '')}[`
  const names = new Map(
    elements(after, 'tableColumn').map(({ attribute }) => [attribute('id'), attribute('name')]),
  )
  // All at once: one column can get the name that another had.
  const renamed = new Map(
    elements(before, 'tableColumn').flatMap(({ attribute }) => {
      const [old, now = old] = [attribute('name'), names.get(attribute('id'))]
      return old === now ? [] : [[escape(old), escape(now)] as const]
    }),
  )
  if (renamed.size === 0) return sheet
  return sheet.replaceAll(/<f\b[^<>]*>[^<]*/g, (formula) =>
    formula.includes(start)
      ? formula.replaceAll(/(?<=\[)[^[\]]+(?=\])/g, (name) => renamed.get(name) ?? name)
      : formula,
  )
}
