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
  const timeKind = timeStyles(part('xl/styles.xml'))
  const firstDay = /date1904="(1|true)"/.test(workbook) ? DAYS_TO_1904 : DAYS_TO_1900
  const show = (cell: Element): string => {
    const value = decodeEntities(elements(cell.content, 'v')[0]?.content ?? '')
    const formula = value === '' ? elements(cell.content, 'f')[0]?.content : ''
    // Programs that only write files leave the result to those that show them.
    if (formula) return `=${decodeEntities(formula)}`
    switch (cell.attribute('t')) {
      case 's':
        return strings[Number(value)] ?? ''
      case 'inlineStr':
        return plainText(cell.content)
      case 'b':
        return value === '1' ? 'TRUE' : 'FALSE'
      case '':
      case 'n':
        return value === '' ? '' : timeText(value, timeKind(Number(cell.attribute('s'))), firstDay)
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

type TimeKind = 'day' | 'clock' | 'duration' | null

/** Formats that every program has, and no file describes. */
function builtInKind(id: number): TimeKind {
  if (id === 46) return 'duration'
  if ((id >= 18 && id <= 21) || id === 45 || id === 47) return 'clock'
  return (id >= 14 && id <= 17) || id === 22 ? 'day' : null
}

function timeStyles(styles: string): (style: number) => TimeKind {
  const own = new Map(
    elements(styles, 'numFmt').map(({ attribute }) => [
      Number(attribute('numFmtId')),
      kindOfFormat(attribute('formatCode')),
    ]),
  )
  const formats = elements(elements(styles, 'cellXfs')[0]?.content ?? '', 'xf').map(
    ({ attribute }) => Number(attribute('numFmtId')),
  )
  return (style) => {
    const id = formats[style] ?? 0
    return builtInKind(id) ?? own.get(id) ?? null
  }
}

function kindOfFormat(code: string): TimeKind {
  const unquoted = code.replaceAll(/"[^"]*"|\\.|General/gi, '')
  if (/\[[hms]+\]/i.test(unquoted)) return 'duration'
  const signs = unquoted.replaceAll(/\[[^[\]]*\]/g, '')
  if (/[hs]/i.test(signs) && !/[yd]/i.test(signs)) return 'clock'
  return /[ymdhs]/i.test(signs) ? 'day' : null
}

function timeText(value: string, kind: TimeKind, firstDay: number): string {
  const days = Number(value)
  if (kind === null || !Number.isFinite(days)) return value
  // Less than a day since the beginning of all days is a time of any day.
  if (kind === 'duration' || (kind === 'clock' && days < 1)) return clockText(days)
  const date = new Date(Math.round((days - firstDay) * DAY_MS))
  if (Number.isNaN(date.getTime())) return value
  const [day = '', time = ''] = date.toISOString().split(/[T.]/)
  return Number.isInteger(days) ? day : `${day} ${time}`
}

function clockText(days: number): string {
  const all = Math.round(Math.abs(days) * 86_400)
  const [hours, minutes, seconds] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60]
  const parts = seconds === 0 ? [hours, minutes] : [hours, minutes, seconds]
  const clock = parts.map((part) => String(part).padStart(2, '0')).join(':')
  return days < 0 ? `-${clock}` : clock
}
