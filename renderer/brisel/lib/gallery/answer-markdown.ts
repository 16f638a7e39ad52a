import type { AnswerBlock } from './manifest'

/** Shows a text as it is, whatever marks are in it. */
const escaped = (text: string): string =>
  text
    .replace(/\s*\n\s*/g, ' ')
    .replace(/[\\`*_~|<>[\]#$!]/g, String.raw`\$&`)
    .replace(/^([-+])(?=\s)/, String.raw`\$1`)
    .replace(/^(\d+)([.)])(?=\s)/, String.raw`$1\$2`)

const rowOf = (cells: readonly string[]): string => `| ${cells.map(escaped).join(' | ')} |`

function markdownOf(block: AnswerBlock): string {
  switch (block.type) {
    case 'heading':
      return `### ${escaped(block.text)}`
    case 'paragraph':
      return escaped(block.text)
    case 'list':
      return block.items
        .map((item, at) => `${block.ordered ? `${at + 1}.` : '-'} ${escaped(item)}`)
        .join('\n')
    case 'table': {
      const { columns, rows } = block
      const whole = rows.map((row) => columns.map((_, at) => row[at] ?? ''))
      return [rowOf(columns), `|${' --- |'.repeat(columns.length)}`, ...whole.map(rowOf)].join('\n')
    }
  }
}

/** What an example's answer was, for the chat's own way to draw it. */
export const answerMarkdown = (blocks: readonly AnswerBlock[]): string =>
  blocks.map(markdownOf).join('\n\n')
