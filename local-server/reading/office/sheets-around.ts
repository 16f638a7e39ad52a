import { beside } from '../document-text'
import type { DocumentText, Part } from '../document-text'
import { linesIn } from './drawn-text'
import { linksOf } from './links'
import { plainText, readSheets, sheetsText } from './sheets'
import type { ReadSheet } from './sheets'
import { decodeEntities, elements } from '../xml'

/** What programs leave for those that don't know answers to comments. */
const LEFT_FOR_OLDER = '[Threaded comment]'

function commentsIn(xml: string, sheet: string): readonly string[] {
  const older = elements(xml, 'comment').map(({ attribute, content }) => ({
    cell: attribute('ref'),
    text: plainText(content),
  }))
  const newer = elements(xml, 'threadedComment').map(({ attribute, content }) => ({
    cell: attribute('ref'),
    text: decodeEntities(elements(content, 'text')[0]?.content ?? ''),
  }))
  return [...older, ...newer]
    .filter(({ text }) => !text.startsWith(LEFT_FOR_OLDER))
    .flatMap(({ cell, text }) => beside(`Comment at ${sheet}!${cell}`, text))
}

function aroundSheet(part: Part, { name, path, isHidden, isCut, rows }: ReadSheet) {
  const linked = linksOf(part, path).flatMap(({ kind, target }): readonly string[] => {
    if (kind !== 'drawing') return /omment/.test(kind) ? commentsIn(part(target), name) : []
    return beside(`Drawn on the sheet ${name}`, linesIn(part(target)))
  })
  return [
    ...(isHidden ? [`[The sheet ${name} is hidden]`] : []),
    ...(isCut ? [`[The sheet ${name} is longer or wider: only ${rows.length} rows are here]`] : []),
    ...linked,
  ]
}

/** The cells of a workbook, and what a person sees beside them. */
export function workbookText(part: Part): DocumentText {
  const sheets = readSheets(part)
  return {
    text: sheetsText(sheets),
    around: sheets.flatMap((sheet) => aroundSheet(part, sheet)).join('\n'),
    isCut: sheets.some(({ isCut }) => isCut),
  }
}
