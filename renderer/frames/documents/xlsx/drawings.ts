import type { Parts } from '../archive'
import { drawChart } from '../charts/draw-chart'
import { readChart } from '../charts/read-chart'
import type { ThemeColours } from '../colours'
import { PictureSource } from '../picture-source'
import { ON_SLIDE } from '../pptx/frame'
import { looseSurroundings, themeOf } from '../pptx/loose-shapes'
import { drawShapes } from '../pptx/shapes'
import { relationsOf } from '../relations'
import { attribute, childOf, childrenOf, numberOf, parseXml, within } from '../xml'
import { readAddress } from './addresses'
import type { Grid } from './grid'

const UNITS_A_PIXEL = 9525
const MOST = 500

/** A picture or chart that lies on the cells. */
export interface Drawing {
  /** Of the cell that it hangs from, counted from 1 and from 0. */
  readonly row: number
  readonly column: number
  /** The cell that it ends in, if it grows with the cells. */
  readonly end: { readonly row: number; readonly column: number } | null
  readonly width: number
  readonly height: number
  readonly draw: (width: number, height: number) => Element | null
}

export interface DrawingSource {
  readonly parts: Parts
  readonly colours: ThemeColours
  readonly maxPicturePixels: number
  /** Programs may leave out what a chart shows, since it stands in the cells. */
  readonly readRange: (sheet: string, from: string, to: string) => readonly string[]
}

const placeOf = (anchor: Element, end: string) => {
  const cell = childOf(anchor, end)
  return cell
    ? {
        row: Number(childOf(cell, 'row')?.textContent) + 1,
        column: Number(childOf(cell, 'col')?.textContent),
      }
    : null
}

function readCells(range: string, { readRange }: DrawingSource): readonly string[] {
  const [, sheet = '', from = '', to = from] =
    /^(.*)!(\$?[A-Z]+\$?\d+)(?::(\$?[A-Z]+\$?\d+))?$/i.exec(range) ?? []
  return from ? readRange(sheet.replaceAll(/^'|'$/g, '').replaceAll("''", "'"), from, to) : []
}

/** Where the file says that it lies. Of what newer programs add, only its stand-in has a size. */
function extentOf(anchor: Element): Element | undefined {
  const all = within(anchor, 'xfrm')
  return all.find((xfrm) => (numberOf(childOf(xfrm, 'ext'), 'cx') || 0) > 0) ?? all[0]
}

/** Text boxes, arrows and groups. What they lie on stays as light as on paper. */
function drawLoose(anchor: Element, path: string, { parts, maxPicturePixels }: DrawingSource) {
  const pictures = new PictureSource(parts, [], maxPicturePixels)
  const around = looseSurroundings(anchor, path, themeOf(parts), { parts, pictures })
  const offset = childOf(extentOf(anchor), 'off')
  const pixels = (name: string) => -(numberOf(offset, name) || 0) / UNITS_A_PIXEL
  const shapes = drawShapes(anchor, { ...ON_SLIDE, x: pixels('x'), y: pixels('y') }, around)
  if (shapes.length === 0) return null
  const drawn = document.createElement('div')
  drawn.className = 'loose'
  drawn.append(...shapes)
  return (width: number, height: number) => {
    drawn.style.width = `${width}px`
    drawn.style.height = `${height}px`
    return drawn
  }
}

function drawingOf(anchor: Element, path: string, source: DrawingSource) {
  const relations = relationsOf(source.parts, path)
  const { parts, colours, maxPicturePixels } = source
  const [chart] = within(anchor, 'chart')
  if (chart) {
    const id = attribute(chart, 'id')
    const bytes = parts.get(relations.find((relation) => relation.id === id)?.target ?? '')
    if (!bytes) return null
    const read = readChart(parseXml(bytes), { colours, names: new Map() }, (range) =>
      readCells(range, source),
    )
    return (width: number, height: number) => drawChart(read, width, height)
  }
  if (!childOf(anchor, 'pic')) return drawLoose(anchor, path, source)
  // Of two ways to write it the older comes last.
  const blip = within(anchor, 'blip').at(-1)
  const description = attribute(within(anchor, 'cNvPr')[0], 'descr')
  const picture = new PictureSource(parts, relations, maxPicturePixels).draw(blip, description)
  if (!picture) return null
  return (width: number, height: number) => {
    picture.style.width = `${width}px`
    picture.style.height = `${height}px`
    return picture
  }
}

/** @param path of the sheet that they lie on */
export function readDrawings(path: string, source: DrawingSource): readonly Drawing[] {
  const target =
    relationsOf(source.parts, path).find(({ type }) => type === 'drawing')?.target ?? ''
  const bytes = source.parts.get(target)
  if (!bytes) return []
  return childrenOf(parseXml(bytes))
    .slice(0, MOST)
    .flatMap((anchor): readonly Drawing[] => {
      const from = placeOf(anchor, 'from')
      const draw = drawingOf(anchor, target, source)
      if (!from || !draw) return []
      const size = childOf(anchor, 'ext') ?? childOf(extentOf(anchor), 'ext')
      const pixels = (name: string) => (numberOf(size, name) || 0) / UNITS_A_PIXEL
      return [
        { ...from, end: placeOf(anchor, 'to'), width: pixels('cx'), height: pixels('cy'), draw },
      ]
    })
}

/** What a range of cells holds, row by row. */
export function valuesIn({ rows }: Grid, from: string, to: string): readonly string[] {
  const [first, last] = [readAddress(from), readAddress(to)]
  const known = new Map(rows.map((row) => [row.number, row.cells]))
  const values: string[] = []
  for (let row = first.row; row <= Math.min(last.row, rows.at(-1)?.number ?? 0); row += 1) {
    for (let column = first.column; column <= Math.min(last.column, MOST); column += 1) {
      const cell = known.get(row)?.find((each) => each.column === column)
      values.push(String(cell?.value ?? cell?.text ?? ''))
    }
  }
  return values
}
