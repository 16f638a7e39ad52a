import type { PreviewLimits } from '../../../../shared/document-preview'
import type { Parts } from '../archive'
import { readThemeColours, type ThemeColours } from '../colours'
import { Refusal } from '../refusal'
import { mainPart, relationsOf } from '../relations'
import { attribute, childOf, childrenOf, decodeXml, parseXml } from '../xml'
import { readTexts } from './cell-markup'
import { readCellStyles, type CellStyle } from './cell-styles'

export interface Workbook {
  readonly sheets: readonly { readonly name: string; readonly path: string }[]
  readonly styles: readonly CellStyle[]
  readonly colours: ThemeColours
  /** Texts that cells name by number. */
  readonly texts: readonly string[]
  /** Whether days are counted from 1904, as some programs on one system did. */
  readonly isFrom1904: boolean
}

export function readWorkbook(parts: Parts, limits: PreviewLimits): Workbook {
  const path = mainPart(parts, 'xl/workbook.xml')
  const bytes = parts.get(path)
  if (!bytes) throw new Refusal('parse-failed', undefined, 'no workbook')
  const root = parseXml(bytes)
  const relations = relationsOf(parts, path)
  const partOf = (type: string) =>
    parts.get(relations.find((relation) => relation.type === type)?.target ?? '')
  const rootOf = (type: string) => {
    const part = partOf(type)
    return part && parseXml(part)
  }
  const sheets = childrenOf(childOf(root, 'sheets')).flatMap((sheet) => {
    const relation = relations.find(({ id }) => id === attribute(sheet, 'id'))
    const isShown = !/hidden/i.test(attribute(sheet, 'state'))
    if (!isShown || relation?.type !== 'worksheet' || !parts.has(relation.target)) return []
    return [{ name: attribute(sheet, 'name'), path: relation.target }]
  })
  if (sheets.length === 0) throw new Refusal('unsupported', undefined, 'no sheet with cells')
  const colours = readThemeColours(rootOf('theme'))
  return {
    sheets,
    colours,
    styles: readCellStyles(rootOf('styles'), colours, limits.maxNumberFormatLength),
    texts: readTexts(decodeXml(partOf('sharedStrings') ?? new Uint8Array())),
    isFrom1904: /^(?:1|true)$/.test(attribute(childOf(root, 'workbookPr'), 'date1904')),
  }
}

/** A sheet's rows as text, and everything else that it says. */
export interface SheetMarkup {
  readonly rows: string
  readonly root: Element
}

export function readSheetMarkup(bytes: Uint8Array): SheetMarkup {
  const text = decodeXml(bytes)
  const [start] = /<(?:\w+:)?sheetData(?:\s[^>]*)?(?<!\/)>/.exec(text) ?? []
  if (!start) return { rows: '', root: parseXml(text) }
  const from = text.indexOf(start) + start.length
  const end = text.search(/<\/(?:\w+:)?sheetData\s*>/)
  if (end < from) throw new Refusal('parse-failed', undefined, 'a sheet without an end')
  return { rows: text.slice(from, end), root: parseXml(text.slice(0, from) + text.slice(end)) }
}
