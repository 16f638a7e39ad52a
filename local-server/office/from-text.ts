import { extname } from 'node:path'
import { readRuns } from '../../shared/documents/inline/runs'
import { typedCells } from './amounts'
import { readCsv } from './csv'
import { textDocument } from './document'
import type { Block } from './document'
import { valueOf } from './formulas'
import { presentation } from './presentation'
import { slideOfPoints } from './plain-slides'
import type { Slide } from './slide'
import { spreadsheet } from './spreadsheet'
import type { Cell, Sheet } from './spreadsheet'

/** What a model writes is text. This says how it becomes the kind of file that a name asks for. */
export const HOW_TO_WRITE_OFFICE_FILES =
  'For .xlsx write comma-separated values; formulas begin with "=" and have English names, and a line such as [Sheet Costs] begins another sheet. For .docx write Markdown. For .pptx write a "# title" for each slide and its points under it.'

type Writer = (text: string) => Buffer

const WRITERS: Readonly<Record<string, Writer>> = {
  '.xlsx': (text) => spreadsheet(sheetsOf(text)),
  '.docx': (text) => textDocument(blocksOf(text)),
  '.pptx': (text) => presentation(slidesOf(text)),
}

/** Files of these kinds hold bytes that nobody can write down as text. */
const NO_TEXT =
  /^\.(pdf|xlsm?|docm?|pptm?|ppsx?|od[tsp]|numbers|pages|key|png|jpe?g|gif|webp|bmp|ico|heic|tiff?|mp[34]|m4a|wav|ogg|mov|avi|webm|zip|gz|tar|7z|rar|exe|dll|db|sqlite3?|parquet|woff2?|ttf|otf|epub|psd)$/

export type Written =
  | { readonly ok: true; readonly content: string | Buffer }
  /** Why not, for the model that asked for it. */
  | { readonly ok: false; readonly reason: string }

export function contentFor(name: string, text: string): Written {
  const ending = extname(name).toLowerCase()
  if (NO_TEXT.test(ending)) {
    const instead =
      'Nothing was saved. Write .html, .md, .csv, .svg, .xlsx, .docx or .pptx instead.'
    return { ok: false, reason: `A ${ending} file cannot be written as text. ${instead}` }
  }
  const write = WRITERS[ending]
  if (!write) return { ok: true, content: text }
  if (/^\s*(UEsDB|PK\W)/.test(text)) {
    const reason = `Nothing was saved: don't write the bytes of ${name}. ${HOW_TO_WRITE_OFFICE_FILES}`
    return { ok: false, reason }
  }
  if (ending === '.xlsx' && cellsIn(text) > MOST_CELLS) {
    return { ok: false, reason: 'Nothing was saved: this sheet is too large. Write smaller ones.' }
  }
  return { ok: true, content: write(text) }
}

const MOST_CELLS = 3_000_000

/** One long line makes every row as wide, and a short text a sheet that takes minutes. */
function cellsIn(text: string): number {
  const widths = text.split('\n').map((line) => line.split(/[,;\t|]/).length)
  return widths.length * widths.reduce((widest, width) => Math.max(widest, width), 0)
}

const SHEET_MARK = /^\[Sheet (.+)\][ \t]*$/m
const WIDEST = 60

function sheetsOf(text: string): readonly Sheet[] {
  const [first = '', ...others] = text.split(SHEET_MARK)
  const named = others.flatMap((name, at) =>
    at % 2 === 0 ? [{ name, text: others[at + 1] ?? '' }] : [],
  )
  const parts =
    first.trim() === '' && named.length > 0 ? named : [{ name: 'Sheet 1', text: first }, ...named]
  return parts.map(({ name, text: values }, at) => {
    const rows = withValues(rowsOf(values))
    const columns = Math.max(0, ...rows.map((row) => row.length))
    return {
      name: sheetName(name, parts.slice(0, at)),
      rows: rows.map((cells, row) => ({ look: row === 0 ? 'heading' : 'plain', cells })),
      widths: Array.from({ length: columns }, (_, column) => widthOf(rows, column)),
    }
  })
}

/** Spreadsheet programs refuse a file with names that are longer, hold such marks, or come twice. */
function sheetName(name: string, before: readonly { readonly name: string }[]) {
  const plain =
    name
      .replaceAll(/[[\]*?:/\\]/g, ' ')
      .trim()
      .slice(0, 28) || 'Sheet'
  const number = before.filter((other) => other.name === name).length
  return number === 0 ? plain : `${plain} ${number + 1}`
}

function rowsOf(text: string): readonly (readonly string[])[] {
  const lines = text.trim().split('\n')
  if (lines.every((line) => line.trim().startsWith('|'))) return tableRows(lines)
  return readCsv(lines.map(quoteFormulas).join('\n'))
}

/** Models forget that a formula with commas needs quotes as any value does. */
const quoteFormulas = (line: string) =>
  line.replaceAll(
    /(?<=^|[,;\t])=(?:[^,;\t("]|"[^"]*"|\((?:[^()]|\([^()]*\))*\))+/g,
    (formula) => `"${formula.replaceAll('"', '""')}"`,
  )

/** The rows of a Markdown table, without the line under its heading. */
const tableRows = (lines: readonly string[]) =>
  lines
    .filter((line) => !/^[\s|:-]+$/.test(line))
    .map((line) =>
      line
        .trim()
        .replaceAll(/^\||\|$/g, '')
        .split(/(?<!\\)\|/)
        .map((cell) => plain(cell.replaceAll('\\|', '|').trim())),
    )

/** What the formulas of one sheet may look at together. */
const MOST_CELLS_READ = 2_000_000

function withValues(written: readonly (readonly string[])[]): readonly (readonly Cell[])[] {
  const rows = typedCells(written)
  const known = new Map<string, number>()
  let read = 0
  const value = (column: number, row: number): number | null => {
    read += 1
    if (read > MOST_CELLS_READ) return Number.NaN
    const cell = rows[row]?.[column] ?? ''
    if (typeof cell === 'object') return cell.amount
    if (typeof cell === 'number') return cell
    if (!cell.startsWith('=')) return null
    const at = `${column}:${row}`
    // A formula that needs itself has no value, and nor has one that needs such a formula.
    if (!known.has(at)) {
      known.set(at, Number.NaN)
      known.set(at, valueOf(cell.slice(1), value) ?? Number.NaN)
    }
    return known.get(at) ?? null
  }
  return rows.map((cells, row) =>
    cells.map((cell, column) => {
      if (typeof cell !== 'string' || !cell.startsWith('=')) return cell
      const result = value(column, row)
      return { formula: cell.slice(1), value: Number.isNaN(result) ? null : result }
    }),
  )
}

const widthOf = (rows: readonly (readonly Cell[])[], column: number) =>
  Math.min(
    WIDEST,
    Math.max(
      ...rows.map((row) => {
        const cell = row[column] ?? ''
        if (typeof cell !== 'object') return 4 + String(cell).length
        return 4 + ('amount' in cell ? cell.format : String(cell.value ?? '')).length
      }),
    ),
  )

/**
 * Markdown's marks inside a line have no place in an office file. No pattern looks past the next mark of
 * its kind, or a long line of unclosed ones would take minutes.
 */
const plain = (line: string) =>
  line
    .replaceAll(/!?\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replaceAll(/(\*\*|__|`)(.+?)\1/g, '$2')
    .replaceAll(/(?<![\w*])\*(?![\s*])([^*]+)(?<!\s)\*(?![\w*])/g, '$1')

const oneLine = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .join(' ')

function blockOf(mark: string, line: string): Block {
  const [, box, task = ''] = /^\[([ xX])\]\s+([^]*)$/.exec(line) ?? []
  if (mark === '#') return { kind: 'title', text: readRuns(line) }
  if (mark.startsWith('#')) return { kind: 'heading', level: mark.length - 1, text: readRuns(line) }
  if (mark === '') return { kind: 'text', text: readRuns(line) }
  if (box !== undefined) return { kind: 'task', isDone: box !== ' ', text: readRuns(task) }
  return { kind: /^\d/.test(mark) ? 'step' : 'point', text: readRuns(line) }
}

/** Tables, then what each other line is. Lines of one paragraph belong together. */
function blocksOf(text: string): readonly Block[] {
  const parts = text.split(/((?:^[ \t]*\|.*(?:\n|$))+)/m)
  return parts.flatMap((part, at): readonly Block[] => {
    if (at % 2 === 1) return [{ kind: 'table', rows: tableRows(part.trim().split('\n')) }]
    return part
      .split(/\n[ \t]*\n|\n(?=[ \t]*(?:#|[-*+][ \t]|\d+[.)][ \t]))|\n(?<=^#.*\n)/m)
      .flatMap((lines): readonly Block[] => {
        const [, mark = '', rest = ''] =
          /^\s*(#{1,6}|[-*+](?=\s)|\d{1,9}[.)](?=\s))?\s*([^]*)$/.exec(lines) ?? []
        const line = oneLine(rest)
        return line === '' || /^-{3,}$/.test(line) ? [] : [blockOf(mark, line)]
      })
  })
}

function slidesOf(text: string): readonly Slide[] {
  const parts = text.split(/^(?:#{1,3}[ \t]+|\[Slide \d+\][ \t]*\n)/m)
  const slides = parts.flatMap((part): readonly (readonly string[])[] => {
    const lines = part
      .split('\n')
      .map((line) => plain(line.replace(/^\s*(?:[-*+]|\d+[.)])\s+/, '').trim()))
      .filter((line) => line !== '' && !/^-{3,}$/.test(line))
    return lines.length > 0 ? [lines] : []
  })
  return (slides.length > 0 ? slides : [['Untitled']]).map(([title = '', ...points], at) =>
    slideOfPoints(title, points, at),
  )
}
