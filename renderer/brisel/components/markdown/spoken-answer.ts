import type { Nodes } from 'hast'
import { readMarkdown, shareRules } from './parse-markdown'

const rules = shareRules({
  isAssistant: true,
  isOfUser: false,
  softBreaks: false,
  loopbackIsLocal: false,
  skillLabels: new Set(),
  localLinkTitle: '',
})

/** Each paragraph, item and cell on a line of its own. Code, forms and charts are for the eye. */
function linesWithin(node: Nodes): string {
  // What stands between two blocks is a line's end alone.
  if (node.type === 'text') return node.value === '\n' ? '\n' : node.value.replaceAll('\n', ' ')
  if (!('children' in node) || (node.type === 'element' && node.tagName === 'pre')) return ''
  return node.children.map(linesWithin).join('')
}

/** An answer as it is read aloud: without its marks, and with a pause after each passage. */
export const spokenAnswer = (text: string): string =>
  linesWithin(readMarkdown({ text }, rules))
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .map((line) => (/[\p{L}\p{N})]$/u.test(line) ? `${line}.` : line))
    .join(' ')
