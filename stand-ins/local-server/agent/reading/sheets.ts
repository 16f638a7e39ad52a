import { columnOf } from '../office/columns'
import { writeCsv } from '../office/csv'
import { decodeEntities, elements, without } from './xml'

const MOST_ROWS = 20_000
const MOST_COLUMNS = 500

/** Each sheet of a workbook as comma-separated values. */
export function sheetsText(part: (path: string) => string): string {
  const workbook = part('xl/workbook.xml')
  const links = new Map(
    elements(part('xl/_rels/workbook.xml.rels'), 'Relationship').map(({ attribute }) => [
      attribute('Id'),
      attribute('Target').replace(/^\/?(xl\/)?/, 'xl/'),
    ]),
  )
  const strings = elements(part('xl/sharedStrings.xml'), 'si').map(({ content }) =>
    plainText(content),
  )
  const isDate = dateStyles(part('xl/styles.xml'))
  const firstDay = /date1904="(1|true)"/.test(workbook) ? DAYS_TO_1904 : DAYS_TO_1900
  const show = (cell: Element): string => {
    const value = decodeEntities(elements(cell.content, 'v')[0]?.content ?? '')
    switch (cell.attribute('t')) {
      case 's':
        return strings[Number(value)] ?? ''
      case 'inlineStr':
        return plainText(cell.content)
      case 'b':
        return value === '1' ? 'TRUE' : 'FALSE'
      case '':
      case 'n':
        return value !== '' && isDate(Number(cell.attribute('s')))
          ? dateText(Number(value) - firstDay)
          : value
      default:
        return value
    }
  }
  return elements(workbook, 'sheet')
    .map(({ attribute }) => {
      const rows = elements(part(links.get(attribute('r:id')) ?? ''), 'row')
      const cells = rows.slice(0, MOST_ROWS).map(({ content }) => rowOf(content, show))
      const filled = cells.filter((row) => row.some((value) => value !== ''))
      return `[Sheet ${attribute('name')}]\n${writeCsv(filled)}`
    })
    .join('\n')
}

type Element = ReturnType<typeof elements>[number]

/** Cells name their column, since empty ones are left out. */
function rowOf(content: string, show: (cell: Element) => string): readonly string[] {
  const row: string[] = []
  for (const cell of elements(content, 'c')) {
    const [letters = ''] = /^[A-Z]+/.exec(cell.attribute('r')) ?? []
    const column = letters === '' ? row.length : columnOf(letters)
    if (column >= MOST_COLUMNS) break
    while (row.length < column) row.push('')
    row[column] = show(cell)
  }
  return row
}

/** Without the readings that stand above Japanese names. */
const plainText = (xml: string) =>
  elements(without(xml, 'rPh'), 't')
    .map(({ content }) => decodeEntities(content))
    .join('')

/** Numbers count days from different beginnings; a date's format alone tells that it is one. */
const DAYS_TO_1900 = 25_569
const DAYS_TO_1904 = 24_107
const DAY_MS = 86_400_000

function dateStyles(styles: string): (style: number) => boolean {
  const ownDates = new Set(
    elements(styles, 'numFmt')
      .filter(({ attribute }) => showsTime(attribute('formatCode')))
      .map(({ attribute }) => Number(attribute('numFmtId'))),
  )
  const formats = elements(elements(styles, 'cellXfs')[0]?.content ?? '', 'xf').map(
    ({ attribute }) => Number(attribute('numFmtId')),
  )
  return (style) => {
    const id = formats[style] ?? 0
    return (id >= 14 && id <= 22) || (id >= 45 && id <= 47) || ownDates.has(id)
  }
}

const showsTime = (code: string) =>
  /[ymdhs]/i.test(code.replaceAll(/"[^"]*"|\[[^[\]]*\]|\\.|General/gi, ''))

function dateText(days: number) {
  const date = new Date(Math.round(days * DAY_MS))
  if (Number.isNaN(date.getTime())) return String(days)
  const [day = '', time = ''] = date.toISOString().split(/[T.]/)
  return Number.isInteger(days) ? day : `${day} ${time}`
}
