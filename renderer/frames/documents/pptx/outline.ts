/*
 * Turns the properties of a shape into a path, a value for its background and an SVG of the line
 * around it. The path is worked out first, as it is part of the Shape that the outline is drawn
 * from. Fills and lines are sought in the shape itself, then in the theme's format that its style
 * names by number. The count of arrow heads is shared by the whole module.
 */
import { colourIn } from '../drawing-colours'
import { attribute, childOf, childrenOf, numberOf } from '../xml'
import { toPixels } from './deck'
import type { Frame } from './frame'
import { outlineOf } from './geometry'
import { ownOutline } from './own-geometry'
import { backgroundOf, fillIn, themeFormat, type Paints } from './paint'

const SVG = 'http://www.w3.org/2000/svg'

const svg = (name: string, attributes: Readonly<Record<string, string>>): SVGElement => {
  const element = document.createElementNS(SVG, name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
  return element
}

/** The path of a shape. Nothing for a plain box. */
export function pathOf(properties: Element | undefined, { width, height }: Frame) {
  // Geometry of its own goes before a ready-made one. If it gives an empty path, the shape counts
  // as a plain box.
  const own = childOf(properties, 'custGeom')
  if (own) return ownOutline(own, width, height) || undefined
  const ready = childOf(properties, 'prstGeom')
  // A formula such as "val 25000" is kept as 25000. Settings that the shape does not list fall
  // back to the usual value of the outline.
  const adjusted = new Map(
    childrenOf(childOf(ready, 'avLst')).map((guide) => [
      attribute(guide, 'name'),
      Number(attribute(guide, 'fmla').replace(/^val\s+/, '')),
    ]),
  )
  return outlineOf(attribute(ready, 'prst'), width, height, (name, usual) => {
    return adjusted.get(name) ?? usual
  })
}

const DASHES: Readonly<Record<string, readonly number[]>> = {
  dot: [1, 3],
  sysDot: [1, 1],
  dash: [4, 3],
  sysDash: [3, 1],
  lgDash: [8, 3],
  dashDot: [4, 3, 1, 3],
  lgDashDot: [8, 3, 1, 3],
  sysDashDot: [3, 1, 1, 1],
}

/**
 * Ids are looked up in the whole document, so this count goes on from shape to shape. If it began
 * again, a line could pick up the head of another, in the wrong colour.
 */
let markers = 0

function arrowHead(end: Element | undefined, colour: string, isStart: boolean): SVGElement | null {
  const type = attribute(end, 'type')
  if (!type || type === 'none') return null
  markers += 1
  // The reference point sits on the end of the line: the middle of an oval, or a place just behind
  // the tip of an arrow. One drawing serves both ends, since auto-start-reverse turns it round at
  // the start.
  const head = svg('marker', {
    id: `head${markers}`,
    viewBox: '0 0 10 10',
    refX: type === 'oval' ? '5' : '8',
    refY: '5',
    markerWidth: '4',
    markerHeight: '4',
    orient: isStart ? 'auto-start-reverse' : 'auto',
  })
  const shape = type === 'oval' ? 'M5 1a4 4 0 1 0 .01 0Z' : 'M0 0L10 5L0 10L3 5Z'
  head.append(svg('path', { d: shape, fill: colour }))
  return head
}

interface Shape {
  readonly properties: Element | undefined
  readonly style: Element | undefined
  readonly frame: Frame
  readonly path: string | undefined
}

/** What a shape is filled with, by itself or by the theme's format that it names. */
export function fillOf({ properties, style }: Shape, paints: Paints): string {
  // A noFill counts as a fill of its own here. It gives an empty string and so keeps the theme's
  // fill from showing.
  const own = fillIn(properties)
  if (own) return backgroundOf(own, paints)
  const reference = childOf(style, 'fillRef')
  const index = numberOf(reference, 'idx')
  return index > 0
    ? backgroundOf(themeFormat(paints.theme, 'fillStyleLst', index), paints, reference)
    : ''
}

/** The line around a shape. Nothing where there is none. */
export function drawOutline({ properties, style, frame, path }: Shape, { theme }: Paints) {
  const line = childOf(properties, 'ln')
  const reference = childOf(style, 'lnRef')
  const format = themeFormat(theme, 'lnStyleLst', numberOf(reference, 'idx') || 0)
  // What the line says itself goes before the theme's format, even if it is noFill.
  const fill = fillIn(line) ?? fillIn(format)
  const colour = fill && colourIn(fill, theme, reference)
  if (!colour) return null
  // A width of 0 counts as not given, and the theme's is tried next. The last resort of 9525 units
  // is one pixel.
  const width = toPixels(numberOf(line, 'w') || numberOf(format, 'w') || 9525)
  const box = svg('svg', {
    // A level line has no height, and would not be drawn at all.
    width: String(frame.width || 1),
    height: String(frame.height || 1),
  })
  const drawn = svg('path', {
    d: path ?? `M0 0H${frame.width}V${frame.height}H0Z`,
    fill: 'none',
    stroke: colour,
    'stroke-width': String(width),
  })
  const dashes = DASHES[attribute(childOf(line, 'prstDash'), 'val')]
  if (dashes) drawn.setAttribute('stroke-dasharray', dashes.map((part) => part * width).join(' '))
  for (const [end, place] of [
    ['headEnd', 'start'],
    ['tailEnd', 'end'],
  ] as const) {
    const head = arrowHead(childOf(line, end), colour, place === 'start')
    if (!head) continue
    box.append(head)
    drawn.setAttribute(`marker-${place}`, `url(#${head.id})`)
  }
  box.append(drawn)
  return box
}
