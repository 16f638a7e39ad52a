/** The places of a document that people comment on, as a comment's selector names them. */
import type { DocRecord } from '../../../../shared/documents/document'
import { isRecord, parseJson, textOf } from '../../../../shared/json'
import { isOpenThread, type Thread } from './thread'

const LONGEST = 2000
const MOST_BLOCKS = 20
const BLOCK_ID = /^[\w-]{1,64}$/
/** How comments named a block once. */
const BLOCK_SELECTOR = /^#blk-([\w-]{1,64})(?=$|[\s>])/

export interface DocAnchor {
  readonly tabId: string
  readonly blockIds: readonly string[]
  readonly quote: string
}

/** Writes a place. The server takes only so much: blocks go first, then the words of the quote. */
export function docBlockAnchor(
  tab: string | null,
  blockIds: readonly string[],
  quote = '',
): string {
  const write = (blocks: readonly string[], css: string, words: string) =>
    JSON.stringify({ type: 'doc-block', tab, blocks, ...(css && { css }), quote: words })
  const fits = (anchor: string) => anchor.length <= LONGEST
  let blocks = blockIds.slice(0, MOST_BLOCKS)
  while (blocks.length > 1 && !fits(write(blocks, '', ''))) blocks = blocks.slice(0, -1)
  let css = ''
  for (const id of blocks.filter((one) => BLOCK_ID.test(one))) {
    const longer = `${css}${css && ', '}#blk-${id}`
    if (!fits(write(blocks, longer, ''))) break
    css = longer
  }
  const words = quote.replaceAll(/\s+/g, ' ').trim()
  for (let length = Math.min(words.length, LONGEST); ; length = Math.floor(length * 0.8)) {
    const cut = length < words.length && length > 0 ? `${words.slice(0, length)}…` : ''
    const anchor = write(blocks, css, length === words.length ? words : cut)
    if (length === 0 || fits(anchor)) return anchor
  }
}

function readSelector(selector: string) {
  const anchor = parseJson(selector)
  if (isRecord(anchor) && anchor['type'] === 'doc-block' && Array.isArray(anchor['blocks'])) {
    const blocks = anchor['blocks'].filter((id) => typeof id === 'string')
    return { tab: textOf(anchor['tab']), blocks, quote: textOf(anchor['quote']) }
  }
  const id = BLOCK_SELECTOR.exec(selector)?.[1]
  return id ? { tab: '', blocks: [id], quote: '' } : null
}

/** Where the place is now. Null for one that is gone, or is none of a document. */
export function resolveDocAnchor({ tabs }: DocRecord, selector: string): DocAnchor | null {
  const named = readSelector(selector)
  if (!named) return null
  const inOrder = [...tabs].sort((a, b) => Number(b.id === named.tab) - Number(a.id === named.tab))
  for (const tab of inOrder) {
    const blockIds = tab.blocks.map(({ id }) => id).filter((id) => named.blocks.includes(id))
    if (blockIds.length > 0) return { tabId: tab.id, blockIds, quote: named.quote }
  }
  return null
}

export type DocAnchors = ReadonlyMap<string, DocAnchor>

export const docAnchorMap = (doc: DocRecord, threads: readonly Thread[]): DocAnchors =>
  new Map(
    threads.flatMap(({ id, selector }) => {
      const anchor = selector ? resolveDocAnchor(doc, selector) : null
      return anchor ? [[id, anchor] as const] : []
    }),
  )

/** Why the place of a comment cannot be shown: its blocks are gone, or it lies in no document. */
export const docAnchorStates = (
  threads: readonly Thread[],
  anchors: DocAnchors,
): Readonly<Record<string, 'orphan' | 'hidden'>> =>
  Object.fromEntries(
    threads
      .filter(({ id, selector }) => selector && !anchors.has(id))
      .map(({ id, selector }) => [id, readSelector(selector) ? 'orphan' : 'hidden']),
  )

export const commentedBlockIds = (
  threads: readonly Thread[],
  anchors: DocAnchors,
): ReadonlySet<string> =>
  new Set(threads.filter(isOpenThread).flatMap(({ id }) => anchors.get(id)?.blockIds ?? []))
