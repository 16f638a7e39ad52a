/** The app's own steps on a parsed text, before it becomes elements. */
import type { Nodes as ElementNode } from 'hast'
import type { Nodes, Parents, PhrasingContent, Root, RootContent, Text } from 'mdast'
import { wasWrapped } from '../../../../shared/markdown/wrapped'
import { withoutLooks } from '../../../../shared/text/markup-tags'
import { COMMENT_SCHEME, isLocalArtifactLink } from './links'

export function textWithin(node: Nodes | ElementNode): string {
  if ('children' in node)
    return Array.from<Nodes | ElementNode, string>(node.children, textWithin).join('')
  return 'value' in node ? node.value : ''
}

type Replacement = readonly RootContent[] | null

/** Offers each child of each node; what is kept is walked further, unless its kind is `closed`. */
function replaceNodes(
  parent: Parents,
  replace: (node: Nodes, parent: Parents) => Replacement,
  closed?: ReadonlySet<string>,
): void {
  let changed = false
  const children = parent.children.flatMap((child): readonly RootContent[] => {
    const replacement = replace(child, parent)
    if (replacement) {
      changed = true
      return replacement
    }
    if ('children' in child && !closed?.has(child.type)) replaceNodes(child, replace, closed)
    return [child]
  })
  // Whoever replaces a node answers for it fitting where that node stood.
  if (changed) parent.children = children as typeof parent.children
}

export const replaceTextNodes = (
  tree: Parents,
  replace: (value: string, node: Text) => Replacement,
  closed?: ReadonlySet<string>,
): void =>
  replaceNodes(tree, (node) => (node.type === 'text' ? replace(node.value, node) : null), closed)

export const textNode = (value: string): Text => ({ type: 'text', value })

const REMARK_TOKENS = /^\s*(?:[a-z][\w-]*:[^\s<>]+(?:\s+|$))+$/i

const remarkLink = (token: string): readonly PhrasingContent[] => {
  const colon = token.indexOf(':')
  const key = token.slice(0, colon)
  const value = token.slice(colon + 1)
  const url = `${COMMENT_SCHEME}${encodeURIComponent(value)}?k=${encodeURIComponent(key)}`
  return [textNode(' '), { type: 'link', url, children: [textNode(`${key}: ${value}`)] }]
}

function readComments(markup: string): readonly PhrasingContent[] {
  const nodes: PhrasingContent[] = []
  let at = 0
  for (const comment of markup.matchAll(/<!--([\s\S]*?)-->/g)) {
    const before = markup.slice(at, comment.index)
    if (before.trim() !== '') nodes.push(textNode(before))
    const body = comment[1] ?? ''
    if (REMARK_TOKENS.test(body)) nodes.push(...body.trim().split(/\s+/).flatMap(remarkLink))
    at = comment.index + comment[0].length
  }
  const rest = markup.slice(at)
  if (rest.trim() !== '' && !rest.includes('<!--')) nodes.push(textNode(rest))
  return nodes
}

const HOLDS_BLOCKS: ReadonlySet<string> = new Set([
  'root',
  'blockquote',
  'listItem',
  'footnoteDefinition',
])

const LINE_BREAK = /<br\s*\/?>/i
/** Markup makes no elements, but the words in it stay, and what only looks like it: "<your name>". */
function wordsOf(markup: string, isOfUser: boolean): readonly PhrasingContent[] {
  if (isOfUser) return [textNode(markup)]
  const lines = withoutLooks(markup).split(LINE_BREAK)
  return lines.flatMap((line, index) => [
    ...(index > 0 ? [{ type: 'break' } as const] : []),
    ...(line.trim() === '' ? [] : [textNode(line)]),
  ])
}

/**
 * A comment that says what a passage is about ("topic:budget") shows as marks, other comments do not
 * show. Of other markup the words do; what a person wrote stays as it is.
 */
export function showMarkup(tree: Root, isOfUser: boolean): void {
  replaceNodes(tree, (node, parent) => {
    if (node.type !== 'html') return null
    const isComment = /^\s*<!--/.test(node.value)
    const children = isComment ? readComments(node.value) : wordsOf(node.value, isOfUser)
    if (!HOLDS_BLOCKS.has(parent.type) || children.length === 0) return children
    return [{ type: 'paragraph', children: [...children] }]
  })
}

const SKILL_MENTION = /(?<=^|\s)\/([\p{L}\p{M}\p{N}_-]+)/gu

export function markSkillMentions(tree: Root, labels: ReadonlySet<string>): void {
  if (labels.size === 0) return
  replaceTextNodes(tree, (value) => {
    const nodes: PhrasingContent[] = []
    let at = 0
    for (const { 0: mention, 1: label = '', index } of value.matchAll(SKILL_MENTION)) {
      if (!labels.has(label)) continue
      if (index > at) nodes.push(textNode(value.slice(at, index)))
      const data = { hName: 'span', hProperties: { className: ['vekko-skill-mention'] } }
      nodes.push({ type: 'text', value: mention, data })
      at = index + mention.length
    }
    if (nodes.length === 0) return null
    if (at < value.length) nodes.push(textNode(value.slice(at)))
    return nodes
  })
}

/** A link into the agent's workspace leads nowhere in a browser: its title says where to look. */
export function disarmLocalLinks(tree: Root, title: string, web: boolean): void {
  const definitions = new Map<string, string>()
  replaceNodes(tree, (node) => {
    if (node.type === 'definition' && !definitions.has(node.identifier)) {
      definitions.set(node.identifier, node.url)
    }
    return null
  })
  replaceNodes(tree, (node) => {
    if (node.type !== 'link' && node.type !== 'linkReference') return null
    const url = node.type === 'link' ? node.url : definitions.get(node.identifier)
    if (isLocalArtifactLink(url, { web })) {
      node.data = { hName: 'span', hProperties: { className: ['artifact-local-link'], title } }
    }
    return null
  })
}

/** Models write the lines of a poem or an address without the blanks that Markdown wants at their ends. */
export function keepShortLines(node: Parents): void {
  for (const child of node.children) {
    if (child.type === 'paragraph') {
      const lines = textWithin(child).split(/\r?\n/)
      if (lines.length > 1 && !wasWrapped(lines)) keepLineBreaks(child)
    } else if ('children' in child) keepShortLines(child)
  }
}

/** Shows every line break as one. */
export function keepLineBreaks(tree: Parents): void {
  replaceTextNodes(tree, (value) => {
    if (!value.includes('\n')) return null
    return value
      .split(/\r?\n/)
      .flatMap((line, index): readonly PhrasingContent[] => [
        ...(index > 0 ? [{ type: 'break' } as const] : []),
        ...(line === '' ? [] : [textNode(line)]),
      ])
  })
}
