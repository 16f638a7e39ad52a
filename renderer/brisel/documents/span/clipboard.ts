import type { DocBlock } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import { readBlocks } from '../../../../shared/documents/read-document'
import { blocksHtml } from '../../../../shared/documents/written/html'
import { blocksMarkdown } from '../../../../shared/documents/written/markdown'
import { parseJson } from '../../../../shared/json'
import { chipText, renderInline } from '../text/inline'
import { serializeInline } from '../text/serialize'

/** Blocks as they are, for a document that takes them in again. */
const BLOCKS = 'application/x-brisel-blocks'

/**
 * Copies blocks so that documents, mail programs and plain text editors each get what they read.
 * @param around all of their tab: a chart that is copied alone follows a table there
 */
export function copyBlocks(
  clipboard: DataTransfer,
  blocks: readonly DocBlock[],
  around: readonly DocBlock[],
): void {
  clipboard.setData('text/plain', blocksMarkdown({ blocks }, around))
  clipboard.setData('text/html', blocksHtml({ blocks }, chipText, around))
  clipboard.setData(BLOCKS, JSON.stringify(blocks))
}

/** Copies some words with their marks, and without the looks of this page. */
export function copyWords(clipboard: DataTransfer, selection: Selection): void {
  clipboard.setData('text/plain', selection.toString())
  const source = serializeInline(selection.getRangeAt(0).cloneContents())
  clipboard.setData('text/html', renderInline(source))
}

/** Copied blocks, under ids of their own. */
export const copiedBlocks = (clipboard: DataTransfer): readonly DocBlock[] =>
  readBlocks(parseJson(clipboard.getData(BLOCKS))).map((block) => {
    const { by: _author, v: _mark, ...content } = block
    return { ...content, id: newDocId() } as DocBlock
  })
