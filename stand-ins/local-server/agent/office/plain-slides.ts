import { COLOURS } from './slide'
import type { Slide, Words } from './slide'

const { flour, harbour, crust, mist } = COLOURS

/** Measured in its own size. Letters of other scripts are as wide as they are high. */
const widthOf = (text: string) => {
  const wide = text.match(/[\u2E80-\u{10FFFF}]/gu)?.length ?? 0
  return wide + (text.length - wide) * 0.5
}

const LEAST_SIZE = 14
const SMALLER = 0.94

/** As large as planned, or smaller where there is more to say than the box holds. */
function fitted(words: Words): Words {
  const [, , width, height] = words.place
  const { lines, gap = 0, leading = 1 } = words
  const widths = lines.map(widthOf)
  /** How high the lines stand, where each breaks as often as it must. */
  const heightAt = (scale: number) => {
    const size = words.size * scale
    const rows = widths.reduce((sum, ems) => sum + Math.max(1, Math.ceil((ems * size) / width)), 0)
    return rows * size * 1.2 * leading + lines.length * gap * scale
  }
  let scale = 1
  while (heightAt(scale) > height && words.size * scale > LEAST_SIZE) scale *= SMALLER
  return { ...words, size: words.size * scale, gap: gap * scale }
}

const title = (text: string, words: Pick<Words, 'place' | 'size' | 'colour'>): Words =>
  fitted({ name: 'Title', kind: 'words', lines: [text], font: 'serif', leading: 0.92, ...words })

/** What stands under the title of an opening is a line, and no list. */
const MOST_OPENING_LINES = 2

/** A title with points under it. The first slide opens the talk, and so does one without any. */
export function slideOfPoints(text: string, lines: readonly string[], at: number): Slide {
  const opens = lines.length === 0 || (at === 0 && lines.length <= MOST_OPENING_LINES)
  return opens ? opening(text, lines) : list(text, lines)
}

const opening = (text: string, lines: readonly string[]): Slide => ({
  ground: harbour,
  shapes: [
    title(text, { place: [80, 84, 1040, 372], size: 104, colour: flour }),
    ...(lines.length > 0 ? [underTitle(lines)] : []),
    { name: 'Sun', kind: 'ellipse', place: [860, 470, 520, 520], fill: crust },
  ],
})

const underTitle = (lines: readonly string[]) =>
  fitted({
    name: 'Line',
    kind: 'words',
    lines,
    place: [82, 540, 700, 116],
    font: 'sans',
    size: 28,
    colour: mist,
    gap: 8,
  })

const list = (text: string, lines: readonly string[]): Slide => ({
  ground: flour,
  shapes: [
    title(text, { place: [80, 64, 1120, 160], size: 64, colour: harbour }),
    fitted({
      name: 'Points',
      kind: 'words',
      lines,
      place: [80, 256, 960, 400],
      font: 'sans',
      size: 32,
      colour: harbour,
      gap: 24,
    }),
  ],
})
