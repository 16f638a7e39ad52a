/*
 * Compares the blocks that a long paste makes in the renderer with those the local server reads
 * from the same Markdown. Texts put together from awkward lines go through both ways and have to
 * match apart from their ids. A plain log then shows the operations themselves: one insert, one
 * delete of the empty block, and the new focus.
 */
import { expect, test } from 'vitest'
import { pasteLong } from '../../renderer/brisel/documents/paste/long-paste'
import type { DocBlock } from '../../shared/documents/document'
import { createBlock } from '../../shared/documents/new-block'
import { blocksOf } from '../../local-server/documents/markdown'

/**
 * A bar or line break splits unless a space follows, which keeps the table row in one piece. The
 * added empty lines make paragraph breaks frequent.
 */
const LINES =
  `plain words here|and 5 more, of them 3|snake_case name|**bold** start|**a** **b**|a \`code\` word
(**in** it)|x * y|a_b_|~one~|- a|- **a** b|* star|2. b|1) c|- [x] done|## Title|### T #|#tag here|- |-|+5|> q
| a | b ||---|===|  indented|    code|\`\`\`|see http://x.y|a@b.c|&amp;|\\*|[a](https://b.c)|<b>x</b>|_em_|end  `
    .split(/[|\n](?! )/)
    .concat(Array.from({ length: 20 }, () => ''))
/**
 * A short paste gets null from pasteLong, so this many paragraphs go in front of the text and are
 * cut off again afterwards.
 */
const BEFORE = 220

/** The same texts in each run. */
function texts(count: number): readonly string[] {
  let seed = 7
  // Steps the seed on, then brings it into the range from 0 to end - 1. The products stay small
  // enough to be exact.
  const below = (end: number) => (seed = (seed * 48_271) % 2_147_483_647) % end
  const text = () => Array.from({ length: 8 }, () => LINES[below(LINES.length)]).join('\n')
  return Array.from({ length: count }, text)
}

/**
 * Ids are made anew for each reading, so they are blanked before comparing.
 */
const saysOf = (blocks: readonly DocBlock[]) => blocks.map((block) => ({ ...block, id: '' }))
const below = createBlock('paragraph', { id: 'here' })

/** What stands below the block afterwards: each part goes right below it. */
function pasted(markdown: string): readonly DocBlock[] {
  const result = pasteLong(below, markdown, false)
  if (!result) return blocksOf(markdown)
  // As a later insert pushes earlier ones down, inserting B and then A reads A, B; hence the
  // reversal.
  return result.ops.toReversed().flatMap((op) => {
    if (op.op !== 'insert') return []
    return 'blocks' in op ? op.blocks : blocksOf(op.markdown)
  })
}

test('a long paste becomes what the server would read', () => {
  for (const text of texts(400)) {
    const blocks = pasted(`${'Before\n\n'.repeat(BEFORE)}${text}`).slice(BEFORE)
    expect(saysOf(blocks), text).toEqual(saysOf(blocksOf(text)))
  }
})

test('a log becomes a paragraph for each line, in place of an empty one', () => {
  const lines = Array.from({ length: 5000 }, (_, at) => `12:00 [info] <${at}> is_ready`)
  // The Windows line ends must not stay in the text, nor may the brackets and underscores be read
  // as Markdown.
  const result = pasteLong(below, lines.join('\r\n'), true)
  const [insert, remove] = result?.ops ?? []
  const blocks = insert?.op === 'insert' && 'blocks' in insert ? insert.blocks : []
  expect(blocks.map((block) => 'text' in block && block.text)).toEqual(lines)
  expect(remove).toEqual({ op: 'delete', target: ['here'] })
  expect(result?.focus).toEqual({ id: blocks.at(-1)?.id, where: 'end' })
  expect(pasteLong(below, 'One\n\nTwo', true)).toBeNull()
})
