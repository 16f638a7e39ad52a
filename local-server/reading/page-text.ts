import { defaultTreeAdapter as tree, parse } from 'parse5'
import type { DefaultTreeAdapterMap } from 'parse5'

const UNSEEN = /^(?:script|style|template|noscript|title|svg|head)$/
const ON_LINES =
  /^(?:address|article|aside|blockquote|dd|div|dl|dt|figure|footer|h[1-6]|header|hr|li|main|nav|ol|p|pre|section|table|tr|ul)$/

/** The words of a page that is only read, such as a letter or a chapter. */
export const pageText = (html: string): string =>
  wordsIn(parse(html))
    .replaceAll(/[^\S\n]*\n[^\S\n]*/g, '\n')
    .replaceAll(/\n{3,}/g, '\n\n')
    .trim()

function wordsIn(node: DefaultTreeAdapterMap['node']): string {
  if (tree.isTextNode(node)) return node.value.replaceAll(/\s+/g, ' ')
  if (!('childNodes' in node)) return ''
  const words = node.childNodes.map(wordsIn).join('')
  if (!tree.isElementNode(node)) return words
  const { tagName, attrs } = node
  if (UNSEEN.test(tagName)) return ''
  if (tagName === 'br') return '\n'
  if (tagName === 'li') return `\n- ${words.trim()}\n`
  if (tagName === 'td' || tagName === 'th') return `${words.trim()}\t`
  if (tagName === 'a') return withAddress(words, attrs.find(({ name }) => name === 'href')?.value)
  const level = /^h([1-6])$/.exec(tagName)?.[1]
  if (level) return `\n\n${'#'.repeat(Number(level))} ${words.trim()}\n\n`
  if (tagName === 'p') return `\n\n${words}\n\n`
  return ON_LINES.test(tagName) ? `\n${words}\n` : words
}

const withAddress = (words: string, address = ''): string =>
  /^https?:/i.test(address) && words.trim() !== '' && !words.includes(address)
    ? `${words} (${address})`
    : words
