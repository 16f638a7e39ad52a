/*
 * Gives the plain text of a block by its type, and an empty string for no block, an image or a
 * divider. The words put around tables and charts are fixed English and do not pass through the
 * translator.
 */
import type { DocBlock } from '../../../../shared/documents/document'
import { isTextBlock, unknownBlock } from '../../../../shared/documents/document'
import { inlinePlainText } from '../text/inline'

/** A block in one line, for its name and for notices. */
export function blockPlainText(block: DocBlock | null | undefined): string {
  if (!block) return ''
  if (isTextBlock(block)) return inlinePlainText(block.text)
  switch (block.type) {
    case 'code':
      // Code comes back as it is, with its line breaks.
      return block.code
    case 'table':
      // Columns Name and Age with 3 rows give "Table: Name, Age (3 rows)".
      return `Table: ${block.columns.map(({ name }) => name).join(', ')} (${block.rows.length} rows)`
    case 'chart':
      return `Chart: ${block.title}`
    case 'metrics':
      return block.items.map(({ label, value }) => `${label} ${value}`).join(' · ')
    case 'pending':
      return block.intent
    case 'image':
    case 'divider':
      return ''
    default:
      return unknownBlock(block, '')
  }
}
