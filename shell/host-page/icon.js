// An image as the desktop wants a window's icon.

/** As taskbars, switchers and docks show it. */
const SIZES = [16, 32, 48, 128]

/**
 * For each size its width, its height, and then each point as one number.
 * @param {string} image an address with the data in it
 */
export async function iconPixels(image) {
  const drawn = await createImageBitmap(await (await fetch(image)).blob())
  return SIZES.flatMap((size) => {
    const canvas = new OffscreenCanvas(size, size).getContext('2d')
    if (!canvas) return []
    const scale = size / Math.max(drawn.width, drawn.height)
    const [width, height] = [drawn.width * scale, drawn.height * scale]
    canvas.imageSmoothingQuality = 'high'
    canvas.drawImage(drawn, (size - width) / 2, (size - height) / 2, width, height)
    const points = canvas.getImageData(0, 0, size, size).data
    const colours = Array.from({ length: size * size }, (_, point) => {
      const [red = 0, green = 0, blue = 0, opacity = 0] = points.subarray(point * 4)
      return ((opacity << 24) | (red << 16) | (green << 8) | blue) >>> 0
    })
    return [size, size, ...colours]
  })
}
