import type { AnswerBlock } from './answer-blocks'

/** So many blocks of a long answer are left out together while they are off the screen. */
const BLOCKS_A_GROUP = 12

export type AnswerGroup = readonly AnswerBlock[]

/** Parts the blocks of an answer. A group in which nothing changed stays the same object. */
export function groupBlocks(
  blocks: readonly AnswerBlock[],
  before: readonly AnswerGroup[],
): readonly AnswerGroup[] {
  return Array.from({ length: Math.ceil(blocks.length / BLOCKS_A_GROUP) }, (_, index) => {
    const group = blocks.slice(index * BLOCKS_A_GROUP, (index + 1) * BLOCKS_A_GROUP)
    const known = before[index]
    const isSame = known?.length === group.length && group.every((block, at) => block === known[at])
    return isSame ? known : group
  })
}

const isHeading = (block: AnswerBlock | undefined): boolean =>
  block?.kind === 'text' && /^#{1,6}\s/.test(block.text)

/** A group begins with the space that its first block asks for: a heading needs more, and what
    stands under one less. */
export function groupClass(group: AnswerGroup, before: AnswerGroup | undefined): string {
  if (isHeading(before?.at(-1))) return 'markdown-group is-under-heading'
  return isHeading(group[0]) ? 'markdown-group is-chapter' : 'markdown-group'
}

const linesIn = (text: string): number => text.split('\n').length

/** How high a block will be, more or less: enough for a steady scroll bar. */
function guessHeight(block: AnswerBlock): number {
  switch (block.kind) {
    case 'code':
      return 60 + linesIn(block.code) * 20
    case 'table':
      return 42 + block.parts.reduce((rows, part) => rows + linesIn(part), 0) * 33
    case 'list':
      return 8 + block.parts.reduce((height, part) => height + 6 + guessLines(part) * 22, 0)
    case 'text':
      return 14 + guessLines(block.text) * 22
  }
}
const guessLines = (text: string): number => Math.max(1, Math.ceil(text.trim().length / 96))

export const guessGroupHeight = (group: AnswerGroup): number =>
  group.reduce((height, block) => height + guessHeight(block), 0)
