import { unescape as decoded } from 'node:querystring'

/** A picture in a form that office programs and models read. */
export interface Picture {
  readonly bytes: Buffer
  readonly type: 'image/png' | 'image/jpeg'
  readonly width: number
  readonly height: number
}

/** Drawings have no pixels of their own. This is as sharp as print needs. */
const DRAWN_AT_DPI = 192
/** As many as the largest cameras of phones have. */
const MOST_PIXELS = 250_000_000
/** Photos that don't come as such take many times their room, and models take no more than 5 MB in letters. */
const MOST_BYTES = 3_000_000

/** How many pictures a file shows: scans have one for each page. 0 for what is no picture. */
export async function pagesOf(bytes: Uint8Array): Promise<number> {
  const { default: sharp } = await import('sharp')
  const known = await sharp(bytes, { failOn: 'none' })
    .metadata()
    .catch(() => null)
  if (!known) return 0
  return known.format === 'tiff' ? (known.pages ?? 1) : 1
}

/**
 * No side is longer than `longest`. Null for what is no picture, a damaged one, or a drawing: a few lines of
 * one can take hours, which nothing here could end.
 */
export const pictureOf = (bytes: Uint8Array, longest: number): Promise<Picture | null> =>
  read(bytes, longest, {})

/** Many servers of models see black where nothing is, and black writing with it. */
export async function pictureForModel(bytes: Uint8Array, longest: number, page = 0) {
  const picture = await read(bytes, longest, { page, isOnWhite: true })
  return picture && { mime: picture.type, data: picture.bytes.toString('base64') }
}

/** The same for what the app or its agent has made, which may be a drawing. */
export const ownPictureOf = (bytes: Uint8Array, longest: number): Promise<Picture | null> =>
  read(bytes, longest, { isOfOurs: true })

interface Reading {
  readonly page?: number
  readonly isOfOurs?: boolean
  readonly isOnWhite?: boolean
}

async function read(
  bytes: Uint8Array,
  longest: number,
  { page = 0, isOfOurs = false, isOnWhite = false }: Reading,
): Promise<Picture | null> {
  try {
    const { default: sharp } = await import('sharp')
    const image = sharp(bytes, {
      density: DRAWN_AT_DPI,
      limitInputPixels: MOST_PIXELS,
      page,
      // Of a photo that arrived in part, people see that part everywhere.
      failOn: 'none',
    })
    const { format } = await image.metadata()
    if (format === 'svg' && !isOfOurs) return null
    const sized = image
      .rotate()
      .resize({ width: longest, height: longest, fit: 'inside', withoutEnlargement: true })
    if (isOnWhite) sized.flatten({ background: 'white' })
    const written = { resolveWithObject: true } as const
    const exact = format === 'jpeg' ? null : await sized.clone().png().toBuffer(written)
    const isExact = exact !== null && exact.data.length <= MOST_BYTES
    const { data, info } = isExact
      ? exact
      : await sized.flatten({ background: 'white' }).jpeg({ quality: 85 }).toBuffer(written)
    const type = isExact ? 'image/png' : 'image/jpeg'
    return { bytes: data, type, width: info.width, height: info.height }
  } catch {
    return null
  }
}

/** The bytes of an address that holds them itself. Drawings stand there as they are, with a width of 100%. */
export function bytesIn(address: string): Buffer | null {
  const [, isBase64, data = ''] = /^data:[^,]*?(;base64)?,([^]*)$/.exec(address) ?? []
  if (data === '') return null
  return isBase64 ? Buffer.from(data, 'base64') : Buffer.from(decoded(data))
}
