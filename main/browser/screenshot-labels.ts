import type { ElementBox } from './page-script/types'

/** Four bytes a pixel, row by row from the top. */
export interface Bitmap {
  readonly width: number
  readonly height: number
  readonly data: Uint8Array
}

/** The same whether red or blue comes first. */
const INK = [0xc0, 0x1a, 0xc0, 0xff]
const WHITE = [0xff, 0xff, 0xff, 0xff]

const SCALE = 2
const PAD = 2
const GAP = 2
const DIGIT = { width: 3 * SCALE, height: 5 * SCALE }
export const LABEL_HEIGHT = DIGIT.height + 2 * PAD

/** Three by five points each, rows from the top. */
const DIGITS = [
  '111101101101111',
  '010110010010111',
  '111001111100111',
  '111001111001111',
  '101101111001001',
  '111100111001111',
  '111100111101111',
  '111001001001001',
  '111101111101111',
  '111101111001111',
]

export const labelWidth = (id: number): number => {
  const { length } = String(id)
  return length * DIGIT.width + (length - 1) * GAP + 2 * PAD
}

/** Frames each box and writes its number at its corner. The page never sees it. */
export function drawLabels(bitmap: Bitmap, boxes: readonly ElementBox[]): void {
  for (const box of boxes) drawLabel(bitmap, box)
}

function drawLabel(bitmap: Bitmap, box: ElementBox): void {
  const [x, y, width, height] = [box.x, box.y, box.width, box.height].map(Math.round) as [
    number,
    number,
    number,
    number,
  ]
  fill(bitmap, x, y, width, 1, INK)
  fill(bitmap, x, y + height - 1, width, 1, INK)
  fill(bitmap, x, y, 1, height, INK)
  fill(bitmap, x + width - 1, y, 1, height, INK)

  const tag = labelWidth(box.id)
  const left = Math.max(0, Math.min(x, bitmap.width - tag))
  const top = Math.max(0, Math.min(y, bitmap.height - LABEL_HEIGHT))
  fill(bitmap, left, top, tag, LABEL_HEIGHT, INK)
  for (const [at, digit] of Array.from(String(box.id)).entries()) {
    const pen = left + PAD + at * (DIGIT.width + GAP)
    for (const [point, isLit] of Array.from(DIGITS[Number(digit)] ?? '').entries())
      if (isLit === '1')
        fill(
          bitmap,
          pen + (point % 3) * SCALE,
          top + PAD + Math.floor(point / 3) * SCALE,
          SCALE,
          SCALE,
          WHITE,
        )
  }
}

/** Only what lies in the picture costs anything: a page may have boxes of any size. */
function fill(
  { width, height, data }: Bitmap,
  left: number,
  top: number,
  across: number,
  down: number,
  colour: readonly number[],
): void {
  if (![left, top, across, down].every(Number.isFinite)) return
  const right = Math.min(width, left + across)
  const bottom = Math.min(height, top + down)
  for (let y = Math.max(0, top); y < bottom; y += 1)
    for (let x = Math.max(0, left); x < right; x += 1) data.set(colour, (y * width + x) * 4)
}
