import { colourIn } from '../drawing-colours'
import { drawChart } from '../charts/draw-chart'
import { readChart } from '../charts/read-chart'
import { notShown } from '../language'
import { relationsOf } from '../relations'
import { attribute, childOf, childrenOf, numberOf, parseXml, within } from '../xml'
import { toPixels, type Slide } from './deck'
import { ON_SLIDE, place, placementIn, readFrame, type Frame, type Placement } from './frame'
import { drawOutline, fillOf, pathOf } from './outline'
import { type Paints } from './paint'
import { inheritedBy, isPlaceholder, type Inherited } from './placeholders'
import { drawTable } from './tables'
import { drawText, hasText } from './text'

export interface Surroundings {
  readonly slide: Slide
  readonly paints: Paints
  /** Placeholders of layouts and masters only say where things go. */
  readonly isBehind: boolean
  /** The words of a shape, where something else than this has set them. */
  readonly wordsOf?: (shape: Element) => readonly Node[]
}

const element = (className: string): HTMLElement => {
  const made = document.createElement('div')
  made.className = className
  return made
}

const ANCHORS: Readonly<Record<string, string>> = { ctr: 'center', b: 'flex-end' }
const INSETS = [
  ['tIns', 45_720],
  ['rIns', 91_440],
  ['bIns', 45_720],
  ['lIns', 91_440],
] as const

function drawBody(shape: Element, inherited: Inherited, { paints, wordsOf }: Surroundings) {
  const body = childOf(shape, 'txBody')
  const words = wordsOf?.(shape) ?? []
  if (!hasText(body) && words.length === 0) return null
  const chain = [shape, ...inherited.shapes].map(
    (each) => childOf(each, 'txBody', 'bodyPr') ?? childOf(each, 'bodyPr'),
  )
  const value = (name: string) => {
    for (const each of chain) {
      const found = attribute(each, name)
      if (found) return found
    }
    return ''
  }
  const box = element('text')
  const { style } = box
  style.padding = INSETS.map(([name, usual]) => {
    return `${toPixels(Number(value(name) || usual))}px`
  }).join(' ')
  style.justifyContent = ANCHORS[value('anchor')] ?? ''
  if (value('wrap') === 'none') style.whiteSpace = 'pre'
  const direction = value('vert')
  if (/^(?:vert|eaVert|vert270|wordArtVert)/.test(direction)) style.writingMode = 'vertical-rl'
  if (direction === 'vert270') style.rotate = '180deg'
  if (words.length > 0) {
    box.append(...words)
    return box
  }
  const fit = chain.map((each) => childOf(each, 'normAutofit')).find(Boolean)
  const scale = (numberOf(fit, 'fontScale') || 100_000) / 100_000
  // Programs that did not lay the text out leave it to whoever shows it.
  if (fit && scale === 1) box.dataset['fit'] = ''
  const font = childOf(shape, 'style', 'fontRef')
  const shapeColour = colourIn(font, paints.theme)
  box.append(...drawText(body, { styles: inherited.textStyles, shapeColour, scale, paints }))
  return box
}

function drawShape(shape: Element, placement: Placement, around: Surroundings) {
  const inherited = inheritedBy(shape, around.slide)
  const chain = [shape, ...inherited.shapes].map((each) => childOf(each, 'spPr'))
  const xfrm = chain.map((each) => childOf(each, 'xfrm')).find(Boolean)
  const frame = readFrame(xfrm, placement)
  if (!frame) return null
  const properties = chain.find((each) =>
    childrenOf(each).some(({ localName }) => localName !== 'xfrm'),
  )
  const drawn = element('shape')
  place(drawn, frame)
  const path = pathOf(properties, frame)
  const look = { properties, style: childOf(shape, 'style'), frame, path }
  const body = element('body')
  const background = shape.localName === 'cxnSp' ? '' : fillOf(look, around.paints)
  const outline = drawOutline(look, around.paints)
  if (background) {
    const fill = element('fill')
    fill.style.background = background
    if (path) fill.style.clipPath = `path("${path}")`
    body.append(fill)
  }
  if (outline) body.append(outline)
  // Words are never mirrored.
  if (frame.isMirrored || frame.isUpsideDown) {
    body.style.scale = `${frame.isMirrored ? -1 : 1} ${frame.isUpsideDown ? -1 : 1}`
  }
  if (background || outline) drawn.append(body)
  const text = drawBody(shape, inherited, around)
  if (text) drawn.append(text)
  // In diagrams the words have a place of their own.
  const own = text && readFrame(childOf(shape, 'txXfrm'), placement)
  if (own) {
    text.style.inset = 'auto'
    place(text, { ...own, x: own.x - frame.x, y: own.y - frame.y })
  }
  return drawn
}

const partsOf = (crop: Element | undefined) =>
  ['l', 't', 'r', 'b'].map((side) => (numberOf(crop, side) || 0) / 100_000)

/** Shows the part of a picture that the file has cut out. */
function crop({ style }: HTMLElement, source: Element | undefined, frame: Frame): void {
  const [left = 0, top = 0, right = 0, bottom = 0] = partsOf(childOf(source, 'srcRect'))
  const [width, height] = [1 / (1 - left - right), 1 / (1 - top - bottom)]
  style.cssText = `width:${width * 100}%;height:${height * 100}%;left:${-left * width * 100}%;top:${-top * height * 100}%`
  if (frame.isMirrored || frame.isUpsideDown) {
    style.scale = `${frame.isMirrored ? -1 : 1} ${frame.isUpsideDown ? -1 : 1}`
  }
}

function drawPicture(shape: Element, placement: Placement, around: Surroundings) {
  const properties = childOf(shape, 'spPr')
  const inherited = inheritedBy(shape, around.slide).shapes.map((each) =>
    childOf(each, 'spPr', 'xfrm'),
  )
  const frame = readFrame(childOf(properties, 'xfrm') ?? inherited.find(Boolean), placement)
  const source =
    childOf(shape, 'blipFill') ?? childOf(shape, 'AlternateContent', 'Fallback', 'blipFill')
  const description = attribute(childOf(shape, 'nvPicPr', 'cNvPr'), 'descr')
  const picture = around.paints.pictures.draw(childOf(source, 'blip'), description)
  if (!frame || !picture) return null
  const drawn = element('shape picture')
  place(drawn, frame)
  const path = pathOf(properties, frame)
  if (path) drawn.style.clipPath = `path("${path}")`
  if (picture instanceof Image) crop(picture, source, frame)
  drawn.append(picture)
  const outline = drawOutline({ properties, style: undefined, frame, path }, around.paints)
  if (outline) drawn.append(outline)
  return drawn
}

function drawGroup(group: Element, placement: Placement, around: Surroundings) {
  const xfrm = childOf(group, 'grpSpPr', 'xfrm')
  const frame: Frame | null = readFrame(xfrm, placement)
  if (!frame) return drawShapes(group, placement, around)
  const drawn = element('group')
  drawn.style.transformOrigin = `${frame.x + frame.width / 2}px ${frame.y + frame.height / 2}px`
  const mirrored = `scale(${frame.isMirrored ? -1 : 1}, ${frame.isUpsideDown ? -1 : 1})`
  drawn.style.transform = `rotate(${frame.turn}deg) ${mirrored}`
  drawn.append(...drawShapes(group, placementIn(xfrm, frame), around))
  return [drawn]
}

export function drawChartOf(
  reference: Element,
  { relations, deck, theme }: Slide,
  { width, height }: Frame,
) {
  const id = attribute(reference, 'id')
  const bytes = deck.parts.get(relations.find((relation) => relation.id === id)?.target ?? '')
  return bytes && drawChart(readChart(parseXml(bytes), theme), width, height)
}

/** Diagrams are kept as what they say, and beside that as the finished shapes. */
export function drawDiagram(reference: Element, frame: Frame, { slide, paints }: Surroundings) {
  const { relations, deck } = slide
  const targetOf = (id: string) => relations.find((relation) => relation.id === id)?.target ?? ''
  const data = deck.parts.get(targetOf(attribute(reference, 'dm')))
  const [link] = data ? within(parseXml(data), 'dataModelExt') : []
  const path = targetOf(attribute(link, 'relId'))
  const bytes = deck.parts.get(path)
  if (!bytes) return null
  const drawn = element('group')
  const around = {
    slide,
    paints: { ...paints, pictures: paints.pictures.for(relationsOf(deck.parts, path)) },
    isBehind: false,
  }
  const inside = { ...ON_SLIDE, x: frame.x, y: frame.y }
  drawn.append(...drawShapes(childOf(parseXml(bytes), 'spTree'), inside, around))
  return drawn
}

function drawGraphic(shape: Element, placement: Placement, around: Surroundings) {
  const frame = readFrame(childOf(shape, 'xfrm'), placement)
  if (!frame) return null
  const [table] = within(shape, 'tbl')
  const [chart] = within(shape, 'chart')
  const [diagram] = within(shape, 'relIds')
  // Of what another program has put there, its picture remains.
  const picture = within(shape, 'pic').at(-1)
  const { slide, paints } = around
  const whole = diagram
    ? drawDiagram(diagram, frame, around)
    : picture && drawPicture(picture, placement, around)
  if (whole) return whole
  const content = table
    ? drawTable(table, slide, paints)
    : chart && drawChartOf(chart, slide, frame)
  const drawn = element('shape')
  place(drawn, frame)
  drawn.append(content || notShown())
  return drawn
}

/** Draws what lies in a group or on a slide, from the back to the front. */
export function drawShapes(
  tree: Element | undefined,
  placement: Placement,
  around: Surroundings,
): readonly HTMLElement[] {
  return childrenOf(tree)
    .flatMap((shape): readonly (HTMLElement | null)[] => {
      if (around.isBehind && isPlaceholder(shape)) return []
      const [names] = childrenOf(shape)
      if (/^(?:1|true)$/.test(attribute(childOf(names, 'cNvPr'), 'hidden'))) return []
      switch (shape.localName) {
        case 'sp':
        case 'wsp':
        case 'cxnSp':
          return [drawShape(shape, placement, around)]
        case 'pic':
          return [drawPicture(shape, placement, around)]
        case 'grpSp':
        case 'wgp':
          return drawGroup(shape, placement, around)
        case 'wpc':
          return drawShapes(shape, placement, around)
        case 'graphicFrame':
          return [drawGraphic(shape, placement, around)]
        case 'AlternateContent':
          return drawShapes(
            childOf(shape, 'Fallback') ?? childOf(shape, 'Choice'),
            placement,
            around,
          )
        default:
          return []
      }
    })
    .filter((drawn) => drawn !== null)
}

export { ON_SLIDE }
