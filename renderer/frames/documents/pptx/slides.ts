import { colourIn } from '../drawing-colours'
import { attribute, childOf, numberOf } from '../xml'
import type { Sheet, Slide } from './deck'
import { backgroundOf, fillIn, themeFormat, type Paints } from './paint'
import type { PictureSource } from '../picture-source'
import { drawShapes, ON_SLIDE } from './shapes'

/** The theme's grounds are numbered after its fills. */
const FIRST_GROUND = 1000

function groundOf(sheet: Sheet | undefined, paints: Paints): string {
  const ground = childOf(sheet?.root, 'cSld', 'bg')
  const own = childOf(ground, 'bgPr')
  if (own) return backgroundOf(fillIn(own), paints)
  const reference = childOf(ground, 'bgRef')
  const index = numberOf(reference, 'idx')
  const format = themeFormat(paints.theme, 'bgFillStyleLst', index - FIRST_GROUND)
  return backgroundOf(format, paints, reference) || colourIn(reference, paints.theme)
}

const showsWhatIsBehind = ({ root }: Sheet): boolean =>
  !/^(?:0|false)$/.test(attribute(root, 'showMasterSp'))

/** A slide at its own size in pixels, with what its layout and master draw behind it. */
export function drawSlide(slide: Slide, pictures: PictureSource): HTMLElement {
  const drawn = document.createElement('div')
  drawn.className = 'slide'
  const { layout, master, theme, deck } = slide
  drawn.style.width = `${deck.width}px`
  drawn.style.height = `${deck.height}px`
  const paintsFor = (sheet: Sheet): Paints => ({ theme, pictures: pictures.for(sheet.relations) })
  for (const sheet of [slide, layout, master]) {
    const ground = sheet && groundOf(sheet, paintsFor(sheet))
    if (!ground) continue
    drawn.style.background = ground
    break
  }
  const behind = showsWhatIsBehind(slide)
    ? [layout && showsWhatIsBehind(layout) ? master : undefined, layout]
    : []
  for (const sheet of [...behind, slide]) {
    if (!sheet) continue
    const around = { slide, paints: paintsFor(sheet), isBehind: sheet !== slide }
    drawn.append(...drawShapes(childOf(sheet.root, 'cSld', 'spTree'), ON_SLIDE, around))
  }
  return drawn
}

const SMALLEST = 0.4

/** Makes letters smaller until they fit their shape, where the file asks for it. */
export function fitTexts(slide: HTMLElement): void {
  for (const text of slide.querySelectorAll<HTMLElement>('[data-fit]')) {
    for (let scale = 1; scale > SMALLEST && text.scrollHeight > text.clientHeight + 1;) {
      scale -= 0.1
      text.style.zoom = String(scale)
    }
  }
}
