/*
 * Turns the chart canvas or diagram SVG inside a block into a PNG blob. Both kinds are first
 * brought to one shape, an image with its pixel size and scale, so that the margin, background and
 * drawing steps need not know which it was. An SVG takes a detour through a data URL and an image
 * element, which makes the export asynchronous.
 */
import { readChartTheme } from './chart-theme'

const MARGIN = 16

interface Picture {
  readonly image: CanvasImageSource
  readonly width: number
  readonly height: number
  /** Pixels of the picture for each of the page. */
  readonly scale: number
}

/**
 * A canvas 1200 pixels wide shown at 600 gives scale 2. One without layout has a clientWidth of 0
 * and falls back to its own width, so scale 1.
 */
function ofCanvas(canvas: HTMLCanvasElement): Picture {
  const { width, height, clientWidth } = canvas
  return { image: canvas, width, height, scale: width / Math.max(1, clientWidth || width) }
}

async function ofSvg(svg: SVGSVGElement): Promise<Picture> {
  // On a screen of ratio 1.5 the scale is 3, so a diagram 400 wide becomes 1200 pixels.
  const scale = Math.max(1, devicePixelRatio) * 2
  const image = await svgToImage(svg)
  return { image, width: image.width * scale, height: image.height * scale, scale }
}

async function svgToImage(svg: SVGSVGElement): Promise<HTMLImageElement> {
  const box = svg.getBoundingClientRect()
  const width = Math.max(1, Math.round(box.width))
  const height = Math.max(1, Math.round(box.height))
  // Size and style are changed on a copy, so the diagram on the page stays as it is.
  const copy = svg.cloneNode(true) as SVGSVGElement
  copy.setAttribute('xmlns', 'http://www.w3.org/2000/svg')
  copy.setAttribute('width', `${width}`)
  copy.setAttribute('height', `${height}`)
  copy.style.maxWidth = 'none'
  const image = new Image(width, height)
  const markup = new XMLSerializer().serializeToString(copy)
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  // Drawing needs a decoded image; markup that cannot be read rejects here and fails the export.
  await image.decode()
  return image
}

/** Makes a picture of what a chart or diagram block shows. */
export async function exportBlockPng(block: Element): Promise<Blob> {
  const canvas = block.querySelector<HTMLCanvasElement>('.vekko-chart-canvas canvas')
  const svg = block.querySelector<SVGSVGElement>('.vekko-mermaid-svg svg')
  const picture = canvas ? ofCanvas(canvas) : svg && (await ofSvg(svg))
  if (!picture) throw new Error('Nothing is drawn.')

  // At scale 2 the margin is 32 pixels, so a picture 1200 wide gets a sheet of 1264.
  const margin = Math.round(MARGIN * picture.scale)
  const sheet = document.createElement('canvas')
  sheet.width = picture.width + 2 * margin
  sheet.height = picture.height + 2 * margin
  const context = sheet.getContext('2d')
  if (!context) throw new Error('The picture is too large.')
  // The background has to come before the picture, which it would otherwise cover.
  context.fillStyle = readChartTheme().surface2
  context.fillRect(0, 0, sheet.width, sheet.height)
  context.drawImage(picture.image, margin, margin, picture.width, picture.height)
  return new Promise((resolve, reject) => {
    sheet.toBlob((made) => (made ? resolve(made) : reject(new Error('No picture was made.'))))
  })
}
