import type { CellStyle } from './cell-styles'
import type { Grid, Row } from './grid'

/** What one digit takes up, and the room on both sides of a cell's text. */
const DIGIT = 8.2
const BOLD_DIGIT = 8.7
export const CELL_PADDING = 25
/** The widest text is one of the longest: only those are worth measuring. */
const NEARLY = 0.8
export const USUAL_WIDTH = 84
/** Columns without a width of their own grow with their text, up to here. */
const WIDEST = 360
const WIDEST_OF_FILE = 2000

export type MeasureText = (text: string, style: CellStyle | undefined) => number

export function textMeasure(): MeasureText {
  const context = document.createElement('canvas').getContext('2d')
  const { fontFamily } = getComputedStyle(document.body)
  return (text, style) => {
    if (!context) return text.length * DIGIT
    context.font = `${style?.isBold ? 600 : 400} ${style?.size ?? 13}px ${fontFamily}`
    return context.measureText(text).width
  }
}

/**
 * The width of each column in pixels. Figures are never cut, since a part of one looks like another
 * figure.
 */
export function columnWidths(grid: Grid, count: number, measure: MeasureText): readonly number[] {
  const longest = Array.from({ length: count }, () => ({ text: 0, characters: 0, figures: 0 }))
  const countTexts = ({ cells }: Row) => cells.filter(({ text }) => text !== '').length
  const isTable = grid.rows.some((row) => countTexts(row) > 1)
  for (const row of grid.rows) {
    const { number, cells } = row
    // A title runs on over the columns beside it.
    const isTitle = isTable && countTexts(row) === 1
    for (const { column, kind, text, style } of cells) {
      const most = longest[column]
      if (!most || !text || style?.wraps || grid.spans.has(`${number}:${column}`)) continue
      if (kind === 'number') {
        // All figures are equally wide.
        const digit = ((style?.isBold ? BOLD_DIGIT : DIGIT) * (style?.size ?? 13)) / 13
        most.figures = Math.max(most.figures, text.length * digit)
      } else if (!isTitle && text.length > most.characters * NEARLY) {
        most.characters = Math.max(most.characters, text.length)
        most.text = Math.max(most.text, measure(text, style))
      }
    }
  }
  return longest.map(({ text, figures }, index) => {
    const own = grid.columns[index]?.width
    const wanted = own
      ? own * DIGIT + 12
      : Math.max(USUAL_WIDTH, Math.min(WIDEST, text + CELL_PADDING))
    return Math.ceil(Math.min(WIDEST_OF_FILE, Math.max(wanted, figures + CELL_PADDING)))
  })
}
