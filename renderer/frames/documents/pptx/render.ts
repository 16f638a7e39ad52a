import { unpack } from '../archive'
import { nextTurn, servePreview, type PreviewHost } from '../connection'
import { layGround, layPaper } from '../papers'
import { readDeck, slideReader, type Deck } from './deck'
import { PictureSource } from '../picture-source'
import shapesCss from './shapes.css?inline'
import css from './slides.css?inline'
import { drawSlide, fitTexts } from './slides'

/** Slides are as wide as people look at them on a screen beside others. */
const WIDEST = 960

const ELEMENT = /<(?:p|a):(?:sp|pic|cxnSp|graphicFrame|tc|r)\b/g

/** How many slides can be shown before they have too many elements. */
function countSlides({ slides, parts }: Deck, limits: PreviewHost['limits']): number {
  const text = new TextDecoder()
  let elements = 0
  let count = 0
  for (const path of slides.slice(0, limits.maxSlides)) {
    for (const _ of text.decode(parts.get(path)).matchAll(ELEMENT)) elements += 1
    if (elements > limits.maxSlideElements) break
    count += 1
  }
  return count
}

servePreview('pptx', async (file, host) => {
  const parts = await unpack(file, host.limits, (unpacked) => host.progress(unpacked, null))
  const deck = readDeck(parts)
  const units = countSlides(deck, host.limits)
  const ground = layGround(shapesCss + css)
  const width = Math.min(WIDEST, Math.max(deck.width, WIDEST / 2))
  const papers = deck.slides.slice(0, units).map((path, index) => {
    return { path, paper: layPaper(index + 1, width, (width * deck.height) / deck.width) }
  })
  ground.append(...papers.map(({ paper }) => paper))
  new ResizeObserver(() => {
    ground.style.setProperty('--scale', String((papers[0]?.paper.clientWidth ?? 0) / deck.width))
  }).observe(ground)

  const read = slideReader(deck)
  const pictures = new PictureSource(parts, [], host.limits.maxPicturePixels)
  const show = ({ path, paper }: (typeof papers)[number]) => {
    const slide = drawSlide(read(path), pictures)
    paper.append(slide)
    fitTexts(slide)
  }
  papers.slice(0, 1).forEach(show)
  void host.draw(async () => {
    for (const paper of papers.slice(1)) {
      await nextTurn()
      show(paper)
    }
  })
  return { units, truncated: units < deck.slides.length }
})
