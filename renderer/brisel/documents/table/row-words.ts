import { cellText } from '../../../../shared/documents/cells'
import type { DocTable } from '../../../../shared/documents/document'

/** The bare words of rows, a line each, where the browser's search finds them. */
export const rowWords = ({ columns, rows }: Pick<DocTable, 'columns' | 'rows'>): string =>
  rows.map(({ cells }) => columns.map(({ id }) => cellText(cells, id)).join('  ')).join('\n')
