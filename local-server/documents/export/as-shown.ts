import { cellText, normalizeDocDate } from '../../../shared/documents/cells'
import { isTextBlock, type DocBlock, type DocRecord } from '../../../shared/documents/document'
import { escapeInlineText } from '../../../shared/documents/inline/escape'
import type { ChipText } from '../../../shared/documents/inline/render'
import { readRuns } from '../../../shared/documents/inline/runs'
import type { ChipKind } from '../../../shared/documents/inline/tokenize'
import { writeInline } from '../../../shared/documents/inline/write'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import { chipTextIn } from './chip-text'

export function docAsShown(doc: DocRecord, locale: SupportedLocale): DocRecord {
  const chipText = chipTextIn(locale)
  const tabs = doc.tabs.map((tab) => ({
    ...tab,
    blocks: tab.blocks.map((block) => asShown(block, chipText)),
  }))
  return { ...doc, tabs }
}

/** A block as it is read on the screen: its chips are words, and its days written as people write them. */
export function asShown(block: DocBlock, chipText: ChipText): DocBlock {
  const worded = (source: string): string =>
    source.includes('{{')
      ? writeInline(
          readRuns(source).map((run) => {
            const at = run.text.indexOf(':')
            const [kind, value] = [run.text.slice(0, at) as ChipKind, run.text.slice(at + 1)]
            return run.kind === 'chip' ? { ...run, kind: 'text', text: chipText(kind, value) } : run
          }),
        )
      : source
  if (isTextBlock(block)) {
    const { text, title } = block
    return { ...block, text: worded(text), ...(title && { title: worded(title) }) }
  }
  if (block.type === 'image' && block.caption) return { ...block, caption: worded(block.caption) }
  if (block.type !== 'table') return block
  const shown = (kind: string, text: string) => {
    const day = kind === 'date' ? normalizeDocDate(text) : null
    return day ? escapeInlineText(chipText('date', day)) : worded(text)
  }
  const rows = block.rows.map((row) => ({
    ...row,
    cells: Object.fromEntries(
      block.columns.map(({ id, kind }) => [id, shown(kind, cellText(row.cells, id))]),
    ),
  }))
  return { ...block, rows }
}
