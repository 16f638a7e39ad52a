import { roomFor } from '../../shared/text/text-room'
import { COLOURS, rowHeight } from './slide'
import type { Place, Slide, Table, Words } from './slide'

const { flour, harbour, crust, mist } = COLOURS

/** Measured in its own size. */
const widthOf = (text: string) => roomFor(text) / 2

const LEAST_SIZE = 14
const SMALLER = 0.94

/** How high the lines of a text stand at a part of its size, where each breaks as often as it must. */
function heightOf({ lines, place: [, , width], size, gap = 0, leading = 1 }: Words, scale = 1) {
  const rows = lines.map((line) => Math.max(1, Math.ceil((widthOf(line) * size * scale) / width)))
  const height = rows.reduce((sum, row) => sum + row, 0) * size * 1.2 * leading
  return (height + lines.length * gap) * scale
}

/** As large as planned, or smaller where there is more to say than the box holds. */
function fitted(words: Words): Words {
  let scale = 1
  while (heightOf(words, scale) > words.place[3] && words.size * scale > LEAST_SIZE) {
    scale *= SMALLER
  }
  return { ...words, size: words.size * scale, gap: (words.gap ?? 0) * scale }
}

const title = (text: string, words: Pick<Words, 'place' | 'size' | 'colour'>): Words =>
  fitted({ name: 'Title', kind: 'words', lines: [text], font: 'serif', leading: 0.92, ...words })

/** What stands under the title of an opening is a line, and no list. */
const MOST_OPENING_LINES = 2

interface Content {
  readonly title: string
  readonly points: readonly string[]
  /** Of a table under them. */
  readonly rows: readonly (readonly string[])[]
}

/** A title with what stands under it. The first slide opens the talk, and so does one without any. */
export function slideOfPoints({ title: text, points, rows }: Content, at: number): Slide {
  if (rows.length > 0) return withTable(text, points, rows)
  const opens = points.length === 0 || (at === 0 && points.length <= MOST_OPENING_LINES)
  return opens ? opening(text, points) : list(text, points)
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

const [LEFT, BOTTOM, WIDE, COLUMN] = [80, 656, 1120, 530]
const MOST_IN_A_COLUMN = 5

function list(text: string, lines: readonly string[]): Slide {
  const heading = title(text, { place: [LEFT, 64, WIDE, 160], size: 64, colour: harbour })
  const top = 64 + heightOf(heading) + 56
  const points = (part: readonly string[], x: number, width: number) =>
    fitted({
      name: 'Points',
      kind: 'words',
      lines: part,
      place: [x, top, width, BOTTOM - top],
      font: 'sans',
      size: 32,
      colour: harbour,
      gap: 24,
    })
  const areShort = lines.every((line) => widthOf(line) * 32 < COLUMN)
  if (lines.length <= MOST_IN_A_COLUMN || !areShort) {
    return { ground: flour, shapes: [heading, points(lines, LEFT, WIDE - 120)] }
  }
  const half = Math.ceil(lines.length / 2)
  const columns = [
    points(lines.slice(0, half), LEFT, COLUMN),
    points(lines.slice(half), LEFT + WIDE - COLUMN, COLUMN),
  ]
  return { ground: flour, shapes: [heading, ...columns] }
}

const LARGEST_IN_TABLE = 28
const LEAST_IN_TABLE = 10
const SPACE_UNDER_POINTS = 28

function withTable(
  text: string,
  lines: readonly string[],
  rows: readonly (readonly string[])[],
): Slide {
  const heading = title(text, { place: [LEFT, 64, WIDE, 130], size: 56, colour: harbour })
  const top = 64 + heightOf(heading) + 44
  const above = fitted({
    name: 'Points',
    kind: 'words',
    lines,
    place: [LEFT, top, WIDE, (BOTTOM - top) / 3],
    font: 'sans',
    size: 26,
    colour: harbour,
    gap: 10,
  })
  const under = lines.length > 0 ? top + heightOf(above) + SPACE_UNDER_POINTS : top
  const table = tableIn([LEFT, under, WIDE, BOTTOM - under], rows)
  return { ground: flour, shapes: [heading, ...(lines.length > 0 ? [above] : []), table] }
}

/** Columns are as wide as their longest words need, and the words as large as all rows allow. */
function tableIn(place: Place, rows: readonly (readonly string[])[]): Table {
  const [x, y, width, height] = place
  const count = Math.max(...rows.map((row) => row.length))
  const needs = Array.from({ length: count }, (_, column) =>
    Math.min(30, Math.max(3, ...rows.map((row) => widthOf(row[column] ?? '') + 1.5))),
  )
  const need = needs.reduce((sum, one) => sum + one, 0)
  const columns = needs.map((one) => (one / need) * width)
  const linesAt = (size: number, row: readonly string[]) =>
    Math.max(
      ...columns.map((wide, at) => Math.ceil((widthOf(row[at] ?? '') * size) / (wide - size))),
    )
  const heightAt = (size: number) =>
    rows.reduce((sum, row) => sum + rowHeight(size, Math.max(1, linesAt(size, row))), 0)
  let size = LARGEST_IN_TABLE
  while (heightAt(size) > height && size > LEAST_IN_TABLE) size *= SMALLER
  return { name: 'Table', kind: 'table', place: [x, y, width, heightAt(size)], rows, columns, size }
}
