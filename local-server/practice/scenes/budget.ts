import { columnName } from '../../office/columns'
import { spreadsheet } from '../../office/spreadsheet'
import type { Cell, Row } from '../../office/spreadsheet'
import { MONTHS } from './bakery'
import type { SceneTexts } from './texts/scene-texts'

/** The title, the answer, a gap and the headings stand above. */
const FIRST_ROW = 5
const LAST_ROW = FIRST_ROW + MONTHS.length - 1
/** May and June, which the answer names. */
const MARKED = 2

const FIGURES = MONTHS.map(([, sales, goods, wages]) => [
  sales,
  goods,
  wages,
  sales - goods - wages,
])
const LEFT_OVER = 3
const totalOf = (column: number, months: typeof FIGURES = FIGURES) =>
  months.reduce((sum, figures) => sum + (figures[column] ?? 0), 0)

/** Half a year of the bakery: the answer in words, and below it the figures that it comes from. */
export function budget(texts: SceneTexts['spreadsheet'], locale: string) {
  const month = new Intl.DateTimeFormat(locale, { month: 'long', timeZone: 'UTC' })
  const months = FIGURES.map(([sales = 0, goods = 0, wages = 0, left = 0], at): Row => {
    const row = FIRST_ROW + at
    const rest = { formula: `B${row}-C${row}-D${row}`, value: left }
    return {
      look: at >= MONTHS.length - MARKED ? 'marked' : 'figures',
      cells: [month.format(Date.UTC(2026, at)), sales, goods, wages, rest],
    }
  })
  const totals = [0, 1, 2, LEFT_OVER].map((column): Cell => {
    const name = columnName(column + 1)
    return { formula: `SUM(${name}${FIRST_ROW}:${name}${LAST_ROW})`, value: totalOf(column) }
  })
  const answer: Cell = {
    formula: `SUM(E${LAST_ROW - MARKED + 1}:E${LAST_ROW})/E${LAST_ROW + 1}`,
    value: totalOf(LEFT_OVER, FIGURES.slice(-MARKED)) / totalOf(LEFT_OVER),
    format: `0%"${texts.share}"`,
  }
  const rows: readonly Row[] = [
    { look: 'title', cells: [texts.heading] },
    { look: 'answer', cells: [answer] },
    { look: 'gap', cells: [] },
    { look: 'heading', cells: texts.columns },
    ...months,
    { look: 'total', cells: [texts.together, ...totals] },
  ]
  const widths = [18, 13, 13, 13, 15]
  return spreadsheet([{ name: texts.sheet, widths, hasNoGrid: true, rows }], true)
}
