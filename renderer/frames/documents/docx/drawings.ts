/*
 * Brings drawings around a library that leaves them out, in two passes. Before the library runs,
 * `takeDrawings` moves them out of the XML into a list and leaves numbered bookmarks. Once the
 * page stands, `putDrawings` finds the elements with those names, draws what the list holds under
 * that number and puts it there. Both passes need the same list in the same order, and the words
 * of text boxes have to follow their mark directly.
 */
import type { Parts } from '../archive'
import { notShown } from '../language'
import { PictureSource } from '../picture-source'
import { toPixels } from '../pptx/deck'
import { ON_SLIDE } from '../pptx/frame'
import { looseSurroundings, themeOf } from '../pptx/loose-shapes'
import { drawChartOf, drawDiagram, drawShapes, type Surroundings } from '../pptx/shapes'
import { attribute, childOf, childrenOf, numberOf, within } from '../xml'

/** A drawing that the library leaves out. */
export interface Drawing {
  /** Says how it stands in the text, and holds what it is. */
  readonly place: Element
  /** Of the part that it stands in. */
  readonly path: string
}

/**
 * The number after this is the drawing's index in the list.
 */
const MARK = 'drawing-of-the-file-'

const make = (beside: Element, name: string, ...children: readonly Element[]): Element => {
  const made = beside.ownerDocument.createElementNS(beside.namespaceURI, name)
  made.append(...children)
  return made
}

/**
 * Takes out what the library would skip, and leaves a mark there. The words in it stay behind the mark,
 * since the library sets them as it does all others.
 */
export function takeDrawings(root: Element, path: string, drawings: Drawing[]): void {
  for (const drawing of within(root, 'drawing')) {
    const [place] = childrenOf(drawing)
    const run = drawing.parentElement
    // Plain pictures stay where they are and are left to the library.
    if (!place || !run || childOf(place, 'graphic', 'graphicData', 'pic')) continue
    const mark = make(run, 'w:bookmarkStart')
    // The length is read before the push, so it equals the index that the drawing is about to get.
    mark.setAttributeNS(run.namespaceURI, 'w:name', `${MARK}${drawings.length}`)
    drawings.push({ place, path })
    // Copies, since the originals stay in `place`: `putDrawings` goes through them in the same
    // order to match each with its set words.
    const words = within(place, 'txbxContent').map((text) =>
      make(
        run,
        'w:r',
        make(run, 'w:pict', make(run, 'w:textbox', text.cloneNode(true) as Element)),
      ),
    )
    // Within a link, mark and words go before the whole link instead of into it.
    const before = run.parentElement?.localName === 'hyperlink' ? run.parentElement : run
    before.before(mark, ...words)
    drawing.remove()
  }
}

interface Size {
  readonly width: number
  readonly height: number
}

function drawContent({ place }: Drawing, size: Size, around: Surroundings): readonly Element[] {
  const content = childOf(place, 'graphic', 'graphicData')
  // Starts at zero, because the element around it is what gets placed on the page.
  const frame = { ...size, x: 0, y: 0, turn: 0, isMirrored: false, isUpsideDown: false }
  const [first] = childrenOf(content)
  if (first?.localName === 'chart') {
    const chart = drawChartOf(first, around.slide, frame)
    return chart ? [chart] : []
  }
  if (first?.localName === 'relIds') {
    const diagram = drawDiagram(first, frame, around)
    return diagram ? [diagram] : []
  }
  return drawShapes(content, ON_SLIDE, around)
}

/**
 * The share of the free room that lies before the drawing. `left` and `top` are absent: without an
 * offset they end up at the start anyway.
 */
const SIDES: Readonly<Record<string, number>> = { center: 0.5, right: 1, outside: 1, bottom: 1 }

/** Where it lies from the left or the top, counted from the paper's edge. Nothing where the text decides. */
function offsetOf(position: Element | undefined, room: readonly [number, number], length: number) {
  const from = attribute(position, 'relativeFrom')
  if (/paragraph|line|character/.test(from)) return undefined
  // `room` is the margin before the text and the length of the text's area. With 96 and 600, a
  // page counts 792, so a centred drawing of 192 starts at 300.
  const [start, end] = from === 'page' ? [0, room[0] * 2 + room[1]] : [room[0], room[0] + room[1]]
  const side = SIDES[childOf(position, 'align')?.textContent ?? '']
  if (side !== undefined) return start + (end - start - length) * side
  return start + toPixels(Number(childOf(position, 'posOffset')?.textContent ?? 0))
}

/** Puts it where the file has it: in the line, beside the text, or over the page. */
function placeOnPage(drawn: HTMLElement, place: Element, paper: HTMLElement, size: Size): void {
  const { style } = drawn
  style.cssText = `position:relative;display:inline-block;width:${size.width}px;height:${size.height}px;text-indent:0`
  if (place.localName === 'inline') return
  const look = getComputedStyle(paper)
  // Values such as `auto` give NaN, which counts as 0.
  const pixels = (value: string) => Number.parseFloat(value) || 0
  const [left, top] = [pixels(look.paddingLeft), pixels(look.paddingTop)]
  const across = paper.clientWidth - left - pixels(look.paddingRight)
  const horizontal = childOf(place, 'positionH')
  const x = offsetOf(horizontal, [left, across], size.width) ?? left
  if (childOf(place, 'wrapNone')) {
    const vertical = childOf(place, 'positionV')
    const down = paper.clientHeight - top - pixels(look.paddingBottom)
    const y = offsetOf(vertical, [top, down], size.height)
    // Where the text decides, `top` stays unset, so the drawing keeps its place in the flow and
    // the margin moves it from there.
    const shift = toPixels(Number(childOf(vertical, 'posOffset')?.textContent ?? 0))
    style.position = 'absolute'
    style.left = `${x}px`
    if (y === undefined) style.marginTop = `${shift}px`
    else style.top = `${y}px`
    if (attribute(place, 'behindDoc') === '1') style.zIndex = '-1'
  } else if (childOf(place, 'wrapTopAndBottom')) {
    style.display = 'block'
    // `x` is counted from the paper's edge, but the margin from the text's, so the padding comes
    // off.
    style.marginLeft = `${Math.max(0, x - left)}px`
  } else {
    // Text flows around one side only, so the drawing's middle decides: at 400 with a width of
    // 200, it is 500, which is beyond 396 on a page with a margin of 96 and 600 of text.
    const isRight = x + size.width / 2 > left + across / 2
    style.float = isRight ? 'right' : 'left'
    style.margin = isRight ? '0 0 8px 12px' : '0 12px 8px 0'
  }
}

/** Draws what was taken out, where the library has left the marks. */
export function putDrawings(
  ground: HTMLElement,
  drawings: readonly Drawing[],
  parts: Parts,
  maxPixels: number,
): void {
  if (drawings.length === 0) return
  const theme = themeOf(parts)
  // Shared by the drawings of this call.
  const pictures = new PictureSource(parts, [], maxPixels)
  // The list from `querySelectorAll` is fixed, so marks can be replaced while it is gone through.
  for (const mark of ground.querySelectorAll<HTMLElement>(`[id^="${MARK}"]`)) {
    const drawing = drawings[Number(mark.id.slice(MARK.length))]
    const paper = mark.closest<HTMLElement>('.paper')
    if (!drawing || !paper) continue
    const { place, path } = drawing
    const texts = within(place, 'txbxContent')
    const words = new Map(
      texts.map((text) => {
        // Removing each holder makes the next one the mark's neighbour. Thus the second text finds
        // the second holder, and the library's own rendering of the words doesn't show twice.
        const holder = mark.nextElementSibling
        const set = [...(holder?.querySelector('foreignObject')?.childNodes ?? [])]
        holder?.remove()
        return [text, set]
      }),
    )
    const around: Surroundings = {
      ...looseSurroundings(place, path, theme, { parts, pictures }),
      // A shape without a text box looks itself up, which is no key here, and gets no words.
      wordsOf: (shape) => words.get(childOf(shape, 'txbx', 'txbxContent') ?? shape) ?? [],
    }
    const extent = childOf(place, 'extent')
    const size = {
      width: toPixels(numberOf(extent, 'cx') || 0),
      height: toPixels(numberOf(extent, 'cy') || 0),
    }
    const drawn = document.createElement('div')
    const content = drawContent(drawing, size, around)
    // Something that can't be drawn leaves a notice, not a silent gap.
    drawn.append(...(content.length > 0 ? content : [notShown()]))
    placeOnPage(drawn, place, paper, size)
    mark.replaceWith(drawn)
  }
}
