import type { DocBlock, DocRecord } from '../../shared/documents/document'
import { createBlock, newDocId } from '../../shared/documents/new-block'
import type { History } from './history'

const firstTab = (title: string, blocks: readonly DocBlock[]) => ({
  id: newDocId('t_'),
  title,
  blocks: blocks.length > 0 ? blocks : [createBlock('paragraph')],
})

export const emptyDocument = (title: string, blocks: readonly DocBlock[] = []): DocRecord => ({
  title,
  rev: 0,
  updated_at: '',
  tabs: [firstTab(title, blocks)],
})

/** The next state of a document, under a number that none of its versions ever had. */
export const next = (doc: DocRecord, history?: History) => ({
  ...doc,
  rev: history?.nextRev(doc) ?? doc.rev + 1,
  updated_at: new Date().toISOString(),
})
