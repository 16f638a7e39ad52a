import { parseFragment } from 'parse5'
import { withoutComments, withoutLooks } from '../../shared/text/markup-tags'
import { isTableLine } from './plain-text'
import { linesOf } from '../../shared/markdown/settled'

const PAGE_END = /^\s*<(\w+)[^<>]*\bbreak-(?:after|before)\s*:[^<>]*>(?:\s*<\/\1>)?\s*$/i
const CODE = /(`[^`]*`)/
const ENTITY = /&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi

/** Models mix in what they know from web pages. A letter would show it as it is written. */
export const withoutMarkup = (markdown: string): string =>
  linesOf(withoutComments(markdown))
    .map(({ text, isCode }) => (isCode || !/[<&]/.test(text) ? text : plainLine(text)))
    .join('\n')

function plainLine(line: string): string {
  if (PAGE_END.test(line)) return String.raw`\newpage`
  return line
    .split(CODE)
    .map((part, at) => {
      if (at % 2 === 1) return part
      const plain = withoutLooks(part).replaceAll(ENTITY, decoded)
      // In a table, a line break stays within its cell.
      return isTableLine(line) ? plain : plain.replaceAll(/<br\s*\/?>/gi, '\\\n')
    })
    .join('')
}

function decoded(entity: string): string {
  const [node] = parseFragment(entity).childNodes
  return node && 'value' in node ? node.value : entity
}
