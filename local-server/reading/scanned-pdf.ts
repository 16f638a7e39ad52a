import sharp from 'sharp'
import type { OverlayOptions, Raw } from 'sharp'
import { openPdf, OPS } from './pdf'
import type { PdfPage } from './pdf'

export interface Scan {
  readonly pages: readonly Buffer[]
  /** How many there are in all. */
  readonly count: number
}

/** Pixels as the library hands them over: bits, three colours, or these with transparency. */
interface Pixels {
  readonly width: number
  readonly height: number
  readonly kind?: number
  readonly data: Uint8Array | Uint8ClampedArray
}

/** How a page moves, turns and scales what it shows. */
type Matrix = readonly [number, number, number, number, number, number]

interface Drawn {
  readonly pixels: Pixels
  readonly at: Matrix
  /** Of a stencil: how dark it is filled. */
  readonly shade: number | null
}

/** The first pages are better than none, which is what is left when the reader is ended. */
const MOST_MS = 10_000
/** Scanners lay the writing over the paper, and some a stamp over both. */
const MOST_LAYERS = 10

/** The pages of a scan, as pictures. Nothing for a page that is none. */
export async function scannedPages(bytes: Buffer, most: number, longest: number): Promise<Scan> {
  const loading = openPdf(bytes)
  try {
    const pdf = await loading.promise
    const pages: Buffer[] = []
    const end = performance.now() + MOST_MS
    for (let number = 1; number <= Math.min(pdf.numPages, most); number += 1) {
      if (performance.now() > end) break
      const page = await pdf.getPage(number)
      const picture = await pictureOfPage(page, longest)
      if (picture) pages.push(picture)
      page.cleanup()
    }
    return { pages, count: pdf.numPages }
  } finally {
    await loading.destroy()
  }
}

async function pictureOfPage(page: PdfPage, longest: number): Promise<Buffer | null> {
  const { width, height } = page.getViewport({ scale: 1 })
  const view = page.getViewport({ scale: longest / Math.max(width, height) })
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = view.transform.map(Number)
  const drawn = await picturesOn(page, [a, b, c, d, e, f])
  const covered = drawn.reduce((sum, { at }) => sum + Math.abs(at[0] * at[3] - at[1] * at[2]), 0)
  const layers = covered / (view.width * view.height)
  // A logo is no scan, and neither is what was made to fill the memory.
  if (layers < 0.5 || layers > MOST_LAYERS) return null
  const paper = {
    width: Math.round(view.width),
    height: Math.round(view.height),
    channels: 3,
    background: 'white',
  } as const
  const parts: OverlayOptions[] = []
  // One after the other: each takes as much memory as its picture is large.
  for (const one of drawn) parts.push(...(await placed(one, paper)))
  return sharp({ create: paper }).composite(parts).jpeg({ quality: 85 }).toBuffer()
}

async function picturesOn(page: PdfPage, start: Matrix): Promise<readonly Drawn[]> {
  const { fnArray: steps, argsArray: given } = await page.getOperatorList()
  const drawn: Drawn[] = []
  const before: Matrix[] = []
  let at = start
  let shade = 0
  for (const [index, step] of steps.entries()) {
    const [first, ...more] = given[index] ?? []
    if (step === OPS.save || step === OPS.paintFormXObjectBegin) before.push(at)
    if (step === OPS.restore || step === OPS.paintFormXObjectEnd) at = before.pop() ?? start
    if (step === OPS.transform) at = within(at, [first, ...more])
    if (step === OPS.paintFormXObjectBegin && first) at = within(at, first)
    if (step === OPS.setFillRGBColor) shade = Number.parseInt(String(first).slice(1, 3), 16) || 0
    const isStencil = step === OPS.paintImageMaskXObject
    if (!isStencil && step !== OPS.paintImageXObject && step !== OPS.paintInlineImageXObject)
      continue
    const pixels = await pixelsOf(page, first)
    if (pixels) drawn.push({ pixels, at, shade: isStencil ? shade : null })
  }
  return drawn
}

/** They stand in the page's list themselves, or under a name there. */
async function pixelsOf(page: PdfPage, given: unknown): Promise<Pixels | null> {
  const name = isPixels(given) || typeof given === 'string' ? given : Object(given).data
  if (typeof name !== 'string') return isPixels(name) ? name : null
  const store = name.startsWith('g_') ? page.commonObjs : page.objs
  const found = await new Promise<unknown>((resolve) => store.get(name, resolve))
  return isPixels(found) ? found : null
}

const isPixels = (value: unknown): value is Pixels => ArrayBuffer.isView(Object(value).data)

function within([a, b, c, d, e, f]: Matrix, inner: readonly unknown[]): Matrix {
  const [g = 1, h = 0, i = 0, j = 1, k = 0, l = 0] = inner.map(Number)
  return [
    a * g + c * h,
    b * g + d * h,
    a * i + c * j,
    b * i + d * j,
    a * k + c * l + e,
    b * k + d * l + f,
  ]
}

/** Scanners turn pages by quarters, and cut long ones into strips. */
async function placed(
  { pixels, at, shade }: Drawn,
  paper: { readonly width: number; readonly height: number },
): Promise<readonly OverlayOptions[]> {
  const [a, b, c, d, e, f] = at
  const isUpright = Math.abs(a) >= Math.abs(b)
  const turned = isUpright ? (a < 0 ? 180 : 0) : b > 0 ? 90 : 270
  const left = Math.max(0, Math.round(e + Math.min(0, a) + Math.min(0, c)))
  const top = Math.max(0, Math.round(f + Math.min(0, b) + Math.min(0, d)))
  const width = Math.min(paper.width - left, Math.ceil(Math.abs(a) + Math.abs(c)))
  const height = Math.min(paper.height - top, Math.ceil(Math.abs(b) + Math.abs(d)))
  if (width < 1 || height < 1) return []
  const { data, raw } = spread(pixels, shade)
  const { data: input, info } = await sharp(data, { raw })
    .rotate(turned)
    .resize({ width, height, fit: 'fill' })
    .raw()
    .toBuffer({ resolveWithObject: true })
  return [{ input, raw: info, left, top }]
}

/** Bits become bytes. A stencil is filled where it has none. */
function spread({ width, height, kind, data }: Pixels, shade: number | null) {
  const raw = (channels: Raw['channels']) => ({ width, height, channels })
  if (shade === null && kind !== 1) return { data, raw: raw(kind === 3 ? 4 : 3) }
  const channels = shade === null ? 1 : 2
  const bytes = new Uint8Array(width * height * channels)
  const row = Math.ceil(width / 8)
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const isSet = ((data[y * row + (x >> 3)] ?? 0) & (128 >> (x & 7))) !== 0
      const to = (y * width + x) * channels
      if (shade === null) bytes[to] = isSet ? 255 : 0
      else {
        bytes[to] = shade
        bytes[to + 1] = isSet ? 0 : 255
      }
    }
  }
  return { data: bytes, raw: raw(channels) }
}
