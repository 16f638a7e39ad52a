/** Reads the size of a picture from its first bytes, so that nothing huge is ever unpacked. */
export function pictureSize(
  bytes: Uint8Array,
): { readonly width: number; readonly height: number } | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  try {
    switch (view.getUint16(0)) {
      case 0x8950: // PNG
        return { width: view.getUint32(16), height: view.getUint32(20) }
      case 0x4749: // GIF
        return { width: view.getUint16(6, true), height: view.getUint16(8, true) }
      case 0x424d: // BMP
        return { width: view.getInt32(18, true), height: Math.abs(view.getInt32(22, true)) }
      case 0xffd8:
        return jpegSize(view)
      default:
        return null
    }
  } catch {
    // It ends before it has said.
    return null
  }
}

function jpegSize(view: DataView): { readonly width: number; readonly height: number } | null {
  for (let at = 2; at < view.byteLength;) {
    const marker = view.getUint16(at)
    const isFrame =
      marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker)
    if (isFrame) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
    at += 2 + view.getUint16(at + 2)
  }
  return null
}

export function isPictureTooLarge(bytes: Uint8Array, maxPixels: number): boolean {
  const size = pictureSize(bytes)
  return size !== null && size.width * size.height > maxPixels
}
