/** Comments on words of a text. They find their words again when the text around them has changed. */
import { isRecord, parseJson, textOf } from '../../../../shared/json'

const LONGEST_QUOTE = 500

interface Quoted {
  readonly path: string
  readonly quote: string
  readonly revisionId: string | null
}

export const passageSelector = ({ path, quote, revisionId }: Quoted): string =>
  JSON.stringify({ type: 'text-quote', path, quote: quote.slice(0, LONGEST_QUOTE), revisionId })

/** Empty for comments on anything else. */
export function quoteOf(selector: string): string {
  const anchor = parseJson(selector)
  if (isRecord(anchor)) return anchor['type'] === 'text-quote' ? textOf(anchor['quote']) : ''
  // Who reads the text as a shared page comments on a place there, which is told with its first words.
  const [, words = ''] = selector.split('/*')
  return words.replace('*/', '').trim()
}

type Find = (quote: string) => Range | null

/**
 * Reads the words below an element once, and answers where a quote stands in them. Breaks and spaces
 * may differ: a page draws its own.
 */
export function readPassages(root: Node): Find {
  const inSeen = readWords(root, (node) => !node.parentElement?.closest('.unseen'))
  let inAll: Find | undefined
  const findInAll: Find = (quote) => (inAll ??= readWords(root, () => true))(quote)
  // A shared page writes some numbers before their steps, where the app counts them.
  return (quote) => inSeen(quote) ?? findInAll(quote) ?? inSeen(quote.replace(/^\d+\.\s+/, ''))
}

function readWords(root: Node, isRead: (node: Node) => boolean): Find {
  const places: (readonly [Node, number])[] = []
  let text = ''
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (!isRead(node)) continue
    for (const { 0: letter, index } of (node.nodeValue ?? '').matchAll(/\S/g)) {
      text += letter
      places.push([node, index])
    }
  }
  return (quote) => {
    const sought = quote.replaceAll(/\s+/g, '')
    const start = sought ? text.indexOf(sought) : -1
    const [first, last] = [places[start], places[start + sought.length - 1]]
    if (!first || !last) return null
    const range = document.createRange()
    range.setStart(...first)
    range.setEnd(last[0], last[1] + 1)
    return range
  }
}
