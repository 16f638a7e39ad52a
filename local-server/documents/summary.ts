import type { DocRecord } from '../../shared/documents/document'
import { inlineText } from '../../shared/documents/inline/render'
import type { DocOp } from '../../shared/documents/operations/operation'

const LONGEST_HEADING = 60

/** The heading above the first block that changed tells a version best. */
export function summaryOf(
  document: DocRecord,
  operations: readonly DocOp[],
  touched: Readonly<Record<string, readonly string[]>>,
): string | undefined {
  const renamed = operations.find(({ op }) => op === 'rename_doc')
  if (renamed) return document.title
  for (const { id, title, blocks } of document.tabs) {
    const at = blocks.findIndex((block) => touched[id]?.includes(block.id))
    if (at < 0) continue
    const heading = blocks.slice(0, at + 1).findLast(({ type }) => type === 'heading')
    const text =
      heading?.type === 'heading' ? inlineText(heading.text, (_kind, value) => value) : ''
    return (text || title).slice(0, LONGEST_HEADING) || undefined
  }
  return undefined
}
