import { MAX_SCREENSHOT_WIDTH } from '../../shared/browser/contract'
import type { View } from '../../shell/types'
import type { ElementBox } from './page-script/types'
import { drawLabels } from './screenshot-labels'
import type { Screenshot } from './tab-types'

/** How wide a picture of so wide a view is. */
export const screenshotWidth = (viewportWidth: number): number =>
  Math.max(1, Math.min(MAX_SCREENSHOT_WIDTH, Math.round(viewportWidth)))

/** The page's pixels in one of the picture's. */
export const screenshotScale = (viewportWidth: number): number =>
  viewportWidth / screenshotWidth(viewportWidth)

/**
 * Takes a picture of what a view shows, with the numbers of these elements drawn in. The browser scales it;
 * a library is loaded only for the numbers.
 */
export async function takeScreenshot(
  view: Pick<View, 'capture'>,
  viewportWidth: number,
  boxes: readonly ElementBox[],
  quality: number,
): Promise<Screenshot> {
  const width = screenshotWidth(viewportWidth)
  if (boxes.length === 0) {
    const jpeg = await view.capture({ jpeg: quality, width })
    return { jpeg, ...jpegSize(jpeg) }
  }
  const { default: sharp } = await import('sharp')
  const picture = sharp(await view.capture({ width })).ensureAlpha()
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  const scale = info.width / viewportWidth
  const scaled = boxes.map((box) => ({
    id: box.id,
    x: box.x * scale,
    y: box.y * scale,
    width: box.width * scale,
    height: box.height * scale,
  }))
  drawLabels({ width: info.width, height: info.height, data }, scaled)
  const raw = { width: info.width, height: info.height, channels: 4 } as const
  const jpeg = await sharp(data, { raw }).jpeg({ quality }).toBuffer()
  return { jpeg, width: info.width, height: info.height }
}

/** Reads the size from the picture itself: a view may draw a pixel more or less than it was asked for. */
function jpegSize(jpeg: Buffer): { readonly width: number; readonly height: number } {
  for (let at = 2; at + 9 < jpeg.length; at += 2 + jpeg.readUInt16BE(at + 2)) {
    const marker = jpeg.readUInt8(at + 1)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { width: jpeg.readUInt16BE(at + 7), height: jpeg.readUInt16BE(at + 5) }
  }
  throw new Error('The browser drew no picture')
}
