import { memo, useLayoutEffect, useReducer, useRef } from 'react'
import { escapeHtml } from '../../../../shared/text/escape-html'
import { isTextBlock, type DocBlock, type DocTable } from '../../../../shared/documents/document'
import { blockPlainText } from '../model/block-text'
import { isSameSegment, useWatchedSegment, type Segment, type Segments } from '../near/use-segments'
import { rowWords } from '../table/row-words'
import type { RowStore } from './rows'
import type { Group } from './groups'
import './body.css'

const LETTERS_A_LINE = 80
const LINE_PX = 24
const GAP_PX = 14
const ROW_PX = 33
const FIGURE_PX = 320

/** Roughly what a block takes that was never drawn: the bar beside the page goes by it. */
function heightOf(block: DocBlock): number {
  if (isTextBlock(block)) {
    return GAP_PX + LINE_PX * Math.max(1, Math.ceil(block.text.length / LETTERS_A_LINE))
  }
  if (block.type === 'table') return GAP_PX + ROW_PX * (block.rows.length + 2)
  if (block.type === 'code') return GAP_PX + LINE_PX * (block.code.split('\n').length + 2)
  return block.type === 'chart' || block.type === 'image' ? FIGURE_PX : GAP_PX + LINE_PX * 2
}

const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, one) => sum + one, 0)

/** So many rows of a table are laid out together once the window comes near, which takes a moment for thousands. */
const ROWS_TOGETHER = 200

/** Of tables: each stays the same while others around it change. */
const wordsOfTables = new WeakMap<DocTable, string>()

function tableWords(table: DocTable): string {
  const known = wordsOfTables.get(table)
  if (known !== undefined) return known
  const names = table.columns.map(({ name }) => name).join('  ')
  const lines = [names, ...rowWords(table).split('\n')]
  const words = Array.from({ length: Math.ceil(lines.length / ROWS_TOGETHER) }, (_, at) => {
    const part = lines.slice(at * ROWS_TOGETHER, (at + 1) * ROWS_TOGETHER)
    return `<span style="height:${part.length * ROW_PX}px">${escapeHtml(part.join('\n'))}</span>`
  }).join('')
  wordsOfTables.set(table, words)
  return words
}

const textOf = (block: DocBlock): string =>
  block.type === 'table'
    ? `<p data-block-id="${escapeHtml(block.id)}" class="doc-resting-table">${tableWords(block)}</p>`
    : `<p data-block-id="${escapeHtml(block.id)}">${escapeHtml(blockPlainText(block))}</p>`

/** Who hears the page finds the way by it: browsers tell nothing of what is not laid out. */
function nameOf(blocks: readonly DocBlock[]): string {
  const headings = blocks.filter(({ type }) => type === 'heading').map(blockPlainText)
  return headings.join(', ') || blockPlainText(blocks[0]).slice(0, LETTERS_A_LINE)
}

interface RestingBlocksProps extends Pick<Segments<Group>, 'heights' | 'onDraw'> {
  readonly segment: Segment<Group>
  readonly rows: RowStore
}

/**
 * Blocks far from the window, as their bare words: whoever searches the page, selects in it or has it
 * read out finds them there.
 */
export const RestingBlocks = memo(
  function RestingBlocks({ segment, rows, heights, onDraw }: RestingBlocksProps) {
    const { groups } = segment
    const box = useRef<HTMLDivElement>(null)
    const [, drawAgain] = useReducer((count: number) => count + 1, 0)
    useLayoutEffect(() => rows.followGroups(groups, drawAgain), [rows, groups])
    useWatchedSegment(box, segment, onDraw)
    const blocksOf = ({ ids }: Group) => ids.flatMap((id) => rows.get(id)?.block ?? [])
    const height = groups.reduce(
      (sum, group) => sum + (heights.get(group.key) ?? sumOf(blocksOf(group).map(heightOf))),
      0,
    )
    const blocks = groups.flatMap(blocksOf)
    return (
      <div
        ref={box}
        className="doc-resting"
        data-resting
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- no field is in it
        role="group"
        aria-label={nameOf(blocks)}
        style={{ height }}
        dangerouslySetInnerHTML={{ __html: blocks.map(textOf).join('') }}
      />
    )
  },
  (one, other) => isSameSegment(one.segment, other.segment),
)
