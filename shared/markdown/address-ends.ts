import type { Link, Nodes, Parents, Root } from 'mdast'
import type {} from 'remark-parse'
import type { Processor } from 'unified'

/**
 * What no address holds: quotation marks, the punctuation of Chinese and Japanese, and the particle that
 * follows a word in Japanese or Korean. Other letters of these scripts can be the name of a page.
 */
const NEXT_WORDS = new RegExp(
  [
    String.raw`[«»“”„…\u3000-\u3003\u3008-\u301F\uFF01-\uFF0F\uFF1A-\uFF20\uFF3B-\uFF40\uFF5B-\uFF65]`,
    String.raw`(?<=[a-z\d]|:\/\/[^/]{1,99}\/)[\p{Script=Hiragana}\p{Script=Hangul}]`,
    String.raw`(?<=:\/\/[^/]{0,99}[a-z\d])\p{Script=Han}`,
  ].join('|'),
  'iu',
)

type Read = (markdown: string) => Root

/** Places count from the beginning of what was read, which is not that of the text. */
function withoutPlaces<Node extends Nodes>(node: Node): Node {
  delete node.position
  if ('children' in node) for (const child of node.children) withoutPlaces(child)
  return node
}

const isPlain = (address: string): boolean => !/[^\0-\x7F]/.test(address)

/** Null for one that ends where it should. */
function cut(link: Link, read: Read): readonly Nodes[] | null {
  const [words] = link.children
  const at = isPlain(link.url) ? -1 : link.url.search(NEXT_WORDS)
  if (at < 0 || words?.type !== 'text' || !link.url.endsWith(words.value)) return null
  const { start, end } = link.position ?? {}
  // Others say where they end. One that was found late, as behind „, has no place of its own.
  if (start && end && (end.offset ?? 0) - (start.offset ?? 0) !== words.value.length) return null
  const rest = link.url.slice(at)
  const value = words.value.slice(0, -rest.length)
  const [sentence] = withoutPlaces(read(rest)).children
  return [
    { ...link, url: link.url.slice(0, at), children: [{ type: 'text', value }] },
    ...(sentence?.type === 'paragraph'
      ? sentence.children
      : [{ type: 'text', value: rest } as const]),
  ]
}

/** Each piece of an answer has the whole tree gone through anew, so only what changes is written. */
function endAddresses({ children }: Parents, read: Read): void {
  const nodes: Nodes[] = children
  for (const [at, node] of nodes.entries()) {
    const parts = node.type === 'link' ? cut(node, read) : null
    if (parts) {
      nodes.splice(at, 1, ...parts)
    } else if (node.type !== 'link' && 'children' in node) endAddresses(node, read)
  }
}

/**
 * Ends a bare address where the sentence goes on. Markdown's own rule waits for a blank, which some scripts
 * don't have, and reads nothing until then.
 */
export function remarkAddressEnds(this: Processor): void {
  let depth = 0
  const read: Read = (markdown) => {
    if (depth === MOST_IN_A_ROW) return { type: 'root', children: [] }
    depth += 1
    try {
      // The parser answers with the root of a tree.
      return this.parse(markdown) as Root
    } finally {
      depth -= 1
    }
  }
  const data = this.data()
  data.fromMarkdownExtensions = [
    ...(data.fromMarkdownExtensions ?? []),
    { transforms: [(tree) => endAddresses(tree, read)] },
  ]
}

/** Addresses without a blank between them, each of which is read within the one before. */
const MOST_IN_A_ROW = 20
