import { useLayoutEffect, useReducer } from 'react'
import { isTextBlock, type DocBlock } from '../../../../shared/documents/document'
import { blockPlainText } from '../model/block-text'
import { escapeHtml } from '../text/inline'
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

const textOf = (block: DocBlock): string =>
  `<p data-block-id="${escapeHtml(block.id)}">${escapeHtml(blockPlainText(block))}</p>`

interface RestingBlocksProps {
  readonly group: Group
  readonly rows: RowStore
  readonly height?: number
}

/**
 * Blocks far from the window, as their bare words: whoever searches the page, selects in it or has it
 * read out finds them there.
 */
export function RestingBlocks({ group, rows, height }: RestingBlocksProps) {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  useLayoutEffect(() => rows.followGroup(group, drawAgain), [rows, group])
  const blocks = group.ids.flatMap((id) => rows.get(id)?.block ?? [])
  return (
    <div
      className="doc-resting"
      style={{ height: height ?? blocks.reduce((sum, block) => sum + heightOf(block), 0) }}
      dangerouslySetInnerHTML={{ __html: blocks.map(textOf).join('') }}
    />
  )
}
