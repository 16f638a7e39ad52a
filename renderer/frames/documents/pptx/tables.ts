import { colourIn } from '../drawing-colours'
import { attribute, childOf, childrenOf, numberOf } from '../xml'
import { toPixels, type Slide } from './deck'
import { backgroundOf, fillIn, type Paints } from './paint'
import { drawText } from './text'

/** Files name the looks of tables that every program knows, and do not describe them. */
const ACCENTS: Readonly<Record<string, string>> = {
  '{073A0DAA-6AF3-43AB-8588-CEC1D06C72B9}': 'dk1',
  '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}': 'accent1',
  '{21E4AEA4-8DFA-4A89-87EB-49C32662AFE0}': 'accent2',
  '{F5AB1C69-6EDB-4FF4-983F-18BD219EF322}': 'accent3',
  '{00A15C55-8517-42AA-B614-E9B94910E393}': 'accent4',
  '{7DF18680-E054-41AD-8BC1-D1AEF772440D}': 'accent5',
  '{93296810-A885-4BE3-A3E7-6D5BEEA58F35}': 'accent6',
}
const PLAIN_GRID = '{5940675A-B579-460E-94D1-54222C63F5DA}'

const isSet = (element: Element | undefined, name: string): boolean =>
  /^(?:1|true)$/.test(attribute(element, name))

const EDGES = [
  ['lnL', 'border-left'],
  ['lnR', 'border-right'],
  ['lnT', 'border-top'],
  ['lnB', 'border-bottom'],
] as const

function drawCell(cell: Element, slide: Slide, paints: Paints, colour: string): HTMLElement {
  const properties = childOf(cell, 'tcPr')
  const drawn = document.createElement('td')
  drawn.colSpan = numberOf(cell, 'gridSpan') || 1
  drawn.rowSpan = numberOf(cell, 'rowSpan') || 1
  const { style } = drawn
  style.background = backgroundOf(fillIn(properties), paints)
  for (const [name, property] of EDGES) {
    const line = childOf(properties, name)
    const ink = colourIn(fillIn(line), paints.theme)
    if (ink)
      style.setProperty(property, `${toPixels(numberOf(line, 'w') || 12_700)}px solid ${ink}`)
    else if (line) style.setProperty(property, '0')
  }
  const inset = (name: string, usual: number) =>
    `${toPixels(numberOf(properties, name) || usual)}px`
  style.padding = `${inset('marT', 45_720)} ${inset('marR', 91_440)} ${inset('marB', 45_720)} ${inset('marL', 91_440)}`
  style.verticalAlign = { ctr: 'middle', b: 'bottom' }[attribute(properties, 'anchor')] ?? 'top'
  const styles = slide.deck.defaultText ? [slide.deck.defaultText] : []
  drawn.append(
    ...drawText(childOf(cell, 'txBody'), { styles, shapeColour: colour, scale: 1, paints }),
  )
  return drawn
}

export function drawTable(table: Element, slide: Slide, paints: Paints): HTMLElement {
  const properties = childOf(table, 'tblPr')
  const id = childOf(properties, 'tableStyleId')?.textContent ?? ''
  const accent = ACCENTS[id] && paints.theme.colours.get(ACCENTS[id])
  const drawn = document.createElement('table')
  if (id === PLAIN_GRID) drawn.className = 'grid'
  if (accent) {
    drawn.className = ['styled', isSet(properties, 'bandRow') && 'banded'].filter(Boolean).join(' ')
    drawn.style.setProperty('--accent', `#${accent}`)
  }
  const columns = document.createElement('colgroup')
  for (const column of childrenOf(childOf(table, 'tblGrid'))) {
    const drawnColumn = document.createElement('col')
    drawnColumn.style.width = `${toPixels(numberOf(column, 'w') || 0)}px`
    columns.append(drawnColumn)
  }
  const rows = childrenOf(table, 'tr').map((row, index) => {
    const drawnRow = document.createElement('tr')
    const isHead = index === 0 && accent !== undefined && isSet(properties, 'firstRow')
    if (isHead) drawnRow.className = 'first'
    drawnRow.style.height = `${toPixels(numberOf(row, 'h') || 0)}px`
    const cells = childrenOf(row, 'tc').filter(
      (cell) => !isSet(cell, 'hMerge') && !isSet(cell, 'vMerge'),
    )
    drawnRow.append(...cells.map((cell) => drawCell(cell, slide, paints, isHead ? '#fff' : '')))
    return drawnRow
  })
  drawn.append(columns, ...rows)
  return drawn
}
