import { defaultOptions, parseAsync, renderDocument } from 'docx-preview'
import { zipSync } from 'fflate'
import { unpack, type Parts } from '../archive'
import { nextTurn, servePreview, type PreviewHost } from '../connection'
import { layGround } from '../papers'
import { isPictureTooLarge } from '../pictures'
import { Refusal } from '../refusal'
import shapesCss from '../pptx/shapes.css?inline'
import css from './docx.css?inline'
import { putDrawings, type Drawing } from './drawings'
import { coverBrokenPictures } from './pictures'
import { mendParts, missingStyles } from './prepare'
import { applyTabStops } from './tab-stops'
import './docx.css'

type Limits = PreviewHost['limits']

/** Fonts become addresses of four letters for three bytes. */
const LETTERS_A_BYTE = 4 / 3

/** What the library gets has been unpacked and counted. */
function packAgain(parts: Parts, limits: Limits): Uint8Array<ArrayBuffer> {
  const kept = [...parts].filter(([name, bytes]) => {
    if (name.startsWith('word/fonts/')) {
      return bytes.length * LETTERS_A_BYTE < limits.maxDocxFontUrlCharacters
    }
    return !isPictureTooLarge(bytes, limits.maxPicturePixels)
  })
  return zipSync(Object.fromEntries(kept), { level: 0 })
}

/** Makes elements as the library does, up to a limit. */
function countedElements({ maxDocxNodes }: Limits): typeof defaultOptions.h {
  let nodes = 0
  return (element) => {
    nodes += 1
    if (nodes > maxDocxNodes) throw new Refusal('too-large', 'maxDocxNodes')
    return defaultOptions.h(element)
  }
}

servePreview('docx', async (file, host) => {
  const { limits } = host
  const parts = await unpack(file, limits, (unpacked) => host.progress(unpacked, null))
  const options = {
    className: 'docx',
    inWrapper: false,
    ignoreLastRenderedPageBreak: false,
    useBase64URL: true,
    renderAltChunks: false,
    h: countedElements(limits),
  }
  const drawings: Drawing[] = []
  const nodes = await draw(mendParts(parts, drawings), options, host)
  const ground = layGround(shapesCss + css + missingStyles(parts))
  for (const node of nodes) (node.nodeName === 'STYLE' ? document.head : ground).append(node)
  const pages = [...ground.querySelectorAll<HTMLElement>(':scope > section')]
  for (const [index, page] of pages.entries()) {
    page.classList.add('paper')
    page.dataset['number'] = String(index + 1)
  }
  putDrawings(ground, drawings, parts, limits.maxPicturePixels)
  coverBrokenPictures(ground)
  applyTabStops(ground)
  new ResizeObserver(() => fit(pages, ground)).observe(ground)
  return { units: pages.length, truncated: false }
})

async function draw(parts: Parts, options: object, host: PreviewHost): Promise<readonly Node[]> {
  try {
    const parsed: unknown = await parseAsync(packAgain(parts, host.limits), options)
    host.progress(1, 2)
    await nextTurn()
    return await renderDocument(parsed, options)
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal('parse-failed', undefined, String(error))
  }
}

/** Pages are as wide as on paper, or as the frame. */
function fit(pages: readonly HTMLElement[], { clientWidth }: HTMLElement): void {
  const room = clientWidth - (clientWidth > 640 ? 96 : 24)
  for (const { style } of pages) {
    const width = Number.parseFloat(style.width) * (96 / 72)
    style.zoom = String(Math.min(1, room / width) || 1)
  }
}
