/*
 * Rewrites old `pict` elements as `drawing` elements, so that the code for newer drawings can take
 * them. For each one, the first group or filled box is picked, rebuilt with its size, colours,
 * picture or words, and wrapped in a place that says whether it stands in the line or lies freely.
 * Groups are rebuilt from the inside by recursion. Lengths from the style text are turned into the
 * whole units that newer files use.
 */
import { attribute, childOf, childrenOf, within } from '../xml'

/**
 * Shapes as older programs write them, told as newer ones do. The library draws nothing of a group, and no
 * words in boxes.
 */

const UNITS: Readonly<Record<string, number>> = { pt: 12_700, in: 914_400, cm: 360_000, mm: 36_000 }
/**
 * An inch has 914,400 units and 96 pixels, which makes 9525 for each pixel.
 */
const UNITS_A_PIXEL = 9525

/**
 * `width:72pt` gives 72 × 12,700 = 914,400. A figure without a known unit counts as pixels, and a
 * missing one as 0. The name has to follow the start or a semicolon, or `left` would also match
 * within `margin-left`.
 */
const lengthIn = (style: string, name: string): number => {
  const pattern = new RegExp(String.raw`(?:^|;)\s*${name}:\s*(-?[\d.]+)([a-z]*)`, 'i')
  const [, figure = '0', unit = ''] = pattern.exec(style) ?? []
  return Math.round(Number(figure) * (UNITS[unit.toLowerCase()] ?? UNITS_A_PIXEL))
}

/**
 * Scaled like pixels because the bare figures of a group's children are scaled so by `lengthIn`.
 * Both sides have to agree: a child at 100 in a group of 1000 becomes 952,500 of 9,525,000, still
 * a tenth.
 */
const pairOf = (element: Element, name: string, usual: string): readonly number[] =>
  (attribute(element, name) || usual).split(',').map((part) => Number(part) * UNITS_A_PIXEL)

const FORMS: Readonly<Record<string, string>> = {
  oval: 'ellipse',
  roundrect: 'roundRect',
  line: 'line',
}

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/main'

function make(
  beside: Element,
  name: string,
  attributes: Readonly<Record<string, string | number>> = {},
  ...children: readonly Element[]
): Element {
  const made = beside.ownerDocument.createElementNS(DRAWING, name)
  for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, String(value))
  made.append(...children)
  return made
}

/**
 * For a group, `inside` adds the coordinates that its children are measured in.
 */
function placeOf(shape: Element, ...inside: readonly Element[]): Element {
  const style = attribute(shape, 'style')
  const of = (name: string) => lengthIn(style, name)
  const offset = make(shape, 'off', { x: of('left'), y: of('top') })
  const size = make(shape, 'ext', { cx: of('width'), cy: of('height') })
  return make(shape, 'xfrm', {}, offset, size, ...inside)
}

/**
 * Takes six digits after `#`, and ignores what follows them. Named or short colours give no fill
 * element at all.
 */
const colour = (shape: Element, name: string): readonly Element[] => {
  const [, hex] = /^#([\da-f]{6})/i.exec(attribute(shape, name)) ?? []
  return hex ? [make(shape, 'solidFill', {}, make(shape, 'srgbClr', { val: hex }))] : []
}

function renewShape(shape: Element): Element {
  // A picture inside comes first: form, colours and words are then left out.
  const [picture] = within(shape, 'imagedata')
  if (picture) {
    const blip = make(shape, 'blip', { embed: attribute(picture, 'id') })
    const properties = make(shape, 'spPr', {}, placeOf(shape))
    return make(shape, 'pic', {}, make(shape, 'blipFill', {}, blip), properties)
  }
  const form = make(shape, 'prstGeom', { prst: FORMS[shape.localName] ?? 'rect' })
  const line = make(shape, 'ln', {}, ...colour(shape, 'strokecolor'))
  const look = [placeOf(shape), form, ...colour(shape, 'fillcolor'), line]
  const words = childOf(shape, 'textbox', 'txbxContent')
  // Appending moves the words out of the old shape instead of copying them, so a shape can be
  // renewed just once.
  const text = words ? [make(shape, 'txbx', {}, words)] : []
  return make(shape, 'wsp', {}, make(shape, 'spPr', {}, ...look), ...text)
}

const SHAPES = ['shape', 'rect', 'roundrect', 'oval', 'line']

function renewGroup(group: Element): Element {
  const [x = 0, y = 0] = pairOf(group, 'coordorigin', '0,0')
  const [cx = 0, cy = 0] = pairOf(group, 'coordsize', '1000,1000')
  const inside = [make(group, 'chOff', { x, y }), make(group, 'chExt', { cx, cy })]
  const shapes = childrenOf(group).flatMap((shape) => {
    if (shape.localName === 'group') return [renewGroup(shape)]
    // Children of other names are dropped from the group.
    return SHAPES.includes(shape.localName) ? [renewShape(shape)] : []
  })
  const properties = make(group, 'grpSpPr', {}, placeOf(group, ...inside))
  return make(group, 'grpSp', {}, properties, ...shapes)
}

/** Where it lies, if not in the line. */
function offsetOf(shape: Element, style: string): readonly Element[] {
  if (!/position:\s*absolute/i.test(style)) return []
  const position = (name: string, way: string, edge: string, usual: string) => {
    // The style says whether the offset counts from the page; otherwise it counts from the column
    // across and from the paragraph down.
    const isOfPage = new RegExp(String.raw`mso-position-${way}-relative:\s*page`).test(style)
    const offset = make(shape, 'posOffset')
    offset.textContent = String(lengthIn(style, edge))
    return make(shape, name, { relativeFrom: isOfPage ? 'page' : usual }, offset)
  }
  return [
    position('positionH', 'horizontal', 'margin-left', 'column'),
    position('positionV', 'vertical', 'margin-top', 'paragraph'),
    make(shape, 'wrapNone'),
  ]
}

/**
 * On their own, these are renewed if they have something inside. Empty ones, and a lone `shape` or
 * `line`, keep their old form; within a group they are renewed too.
 */
const BOXES = ['rect', 'roundrect', 'oval']

export function renewOldShapes(root: Element): void {
  for (const picture of within(root, 'pict')) {
    const shape = childrenOf(picture).find(
      ({ localName, children }) =>
        localName === 'group' || (BOXES.includes(localName) && children.length > 0),
    )
    if (!shape) continue
    const style = attribute(shape, 'style')
    const extent = { cx: lengthIn(style, 'width'), cy: lengthIn(style, 'height') }
    const renewed = shape.localName === 'group' ? renewGroup(shape) : renewShape(shape)
    const graphic = make(shape, 'graphic', {}, make(shape, 'graphicData', {}, renewed))
    const offset = offsetOf(shape, style)
    // Without an offset the shape stands in the line like a letter. With one it becomes an anchor,
    // which also carries `wrapNone` so that it lies over the page and no text flows around it.
    const way = offset.length > 0 ? 'anchor' : 'inline'
    const place = make(shape, way, {}, make(shape, 'extent', extent), ...offset, graphic)
    picture.replaceWith(make(picture, 'drawing', {}, place))
  }
}
