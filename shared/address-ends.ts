import type { Link, Nodes, Parents } from 'mdast'
import type {} from 'remark-parse'
import type { Processor } from 'unified'

/**
 * What no address holds: quotation marks, the punctuation of Chinese and Japanese, and the particle that
 * follows a word in Japanese or Korean. Other letters of these scripts can be the name of a page.
 */
const NEXT_WORDS = new RegExp(
  [
    String.raw`[«»“”„\u3000-\u3003\u3008-\u301F\uFF01-\uFF0F\uFF1A-\uFF20\uFF3B-\uFF40\uFF5B-\uFF65]`,
    String.raw`(?<=[a-z\d]|:\/\/[^/]{1,99}\/)[\p{Script=Hiragana}\p{Script=Hangul}]`,
    String.raw`(?<=:\/\/[^/]{0,99}[a-z\d])\p{Script=Han}`,
  ].join('|'),
  'iu',
)

function cut(link: Link): readonly Nodes[] {
  const [words] = link.children
  const at = link.url.search(NEXT_WORDS)
  if (at < 0 || words?.type !== 'text' || !link.url.endsWith(words.value)) return [link]
  const { start, end } = link.position ?? {}
  // Others say where they end.
  if ((end?.offset ?? 0) - (start?.offset ?? 0) !== words.value.length) return [link]
  const rest = link.url.slice(at)
  const value = words.value.slice(0, -rest.length)
  return [
    { ...link, url: link.url.slice(0, at), children: [{ type: 'text', value }] },
    { type: 'text', value: rest },
  ]
}

function endAddresses(parent: Parents): void {
  const children = parent.children.flatMap((node): readonly Nodes[] => {
    if (node.type === 'link') return cut(node)
    if ('children' in node) endAddresses(node)
    return [node]
  })
  parent.children = children as typeof parent.children
}

/**
 * Ends a bare address where the sentence goes on. Markdown's own rule waits for a blank, which some scripts
 * don't have. It comes before that rule, which then finds the next address.
 */
export function remarkAddressEnds(this: Processor): void {
  const data = this.data()
  data.fromMarkdownExtensions = [
    ...(data.fromMarkdownExtensions ?? []),
    { transforms: [endAddresses] },
  ]
}
