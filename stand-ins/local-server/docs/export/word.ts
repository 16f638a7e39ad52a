import { cellText } from '../../../../shared/documents/cells'
import {
  isListBlock,
  isTextBlock,
  type DocBlock,
  type DocRecord,
  type DocTab,
} from '../../../../shared/documents/document'
import { inlineText } from '../../../../shared/documents/inline/render'
import { textDocument, type Block } from '../../agent/office/document'
import { chartRows } from '../../../../shared/documents/written/chart-rows'
import { chipText } from './chip-text'

const plain = (source: string) => inlineText(source, chipText)

/** The document as a word processor opens it: its words, points and tables. */
export const wordOf = ({ title, tabs }: DocRecord): Buffer =>
  textDocument([
    { kind: 'title', text: title },
    ...tabs.flatMap((tab): readonly Block[] => [
      ...(tabs.length > 1 ? [{ kind: 'heading', text: tab.title } as const] : []),
      ...tab.blocks.flatMap((block) => wordBlocks(block, tab)),
    ]),
  ])

function wordBlocks(block: DocBlock, tab: DocTab): readonly Block[] {
  if (isTextBlock(block)) {
    const kind = block.type === 'heading' ? 'heading' : isListBlock(block) ? 'point' : 'text'
    return [{ kind, text: plain(block.text) }]
  }
  switch (block.type) {
    case 'table':
      return [
        {
          kind: 'table',
          rows: [
            block.columns.map(({ name }) => name),
            ...block.rows.map(({ cells }) =>
              block.columns.map(({ id }) => plain(cellText(cells, id))),
            ),
          ],
        },
      ]
    case 'chart':
      return [
        { kind: 'text', text: block.title },
        { kind: 'table', rows: chartRows(block, tab) },
      ]
    case 'metrics':
      return block.items.map(({ label, value }) => ({ kind: 'point', text: `${label}: ${value}` }))
    case 'code':
      return block.code.split('\n').map((text) => ({ kind: 'text', text }))
    case 'image':
      return [{ kind: 'text', text: block.caption ?? block.alt }]
    case 'divider':
    case 'pending':
      return []
  }
}
