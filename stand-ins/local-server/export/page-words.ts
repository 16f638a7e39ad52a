import { defaultTreeAdapter as tree, parse } from 'parse5'
import type { DefaultTreeAdapterMap } from 'parse5'
import type { Block } from '../agent/office/document'
import { elementsOf } from './whole-page'

type Node = DefaultTreeAdapterMap['node']

const UNSEEN = ['script', 'style', 'template', 'noscript', 'title', 'svg']
const KINDS: Readonly<Record<string, 'title' | 'heading' | 'text' | 'point'>> = {
  h1: 'title',
  h2: 'heading',
  h3: 'heading',
  h4: 'heading',
  li: 'point',
  p: 'text',
  dt: 'text',
  dd: 'text',
  blockquote: 'text',
  pre: 'text',
}

function wordsOf(node: Node): string {
  if (tree.isTextNode(node)) return node.value
  if (tree.isElementNode(node) && UNSEEN.includes(node.tagName)) return ''
  return 'childNodes' in node ? node.childNodes.map(wordsOf).join('') : ''
}
const lineOf = (node: Node) => wordsOf(node).replaceAll(/\s+/g, ' ').trim()

/** What a page says, as a word processor sets it. */
export const pageWords = (html: string): readonly Block[] => blocksIn(parse(html))

function blocksIn(node: Node): readonly Block[] {
  if (tree.isTextNode(node)) {
    const text = lineOf(node)
    return text === '' ? [] : [{ kind: 'text', text }]
  }
  if (!tree.isElementNode(node)) {
    return 'childNodes' in node ? node.childNodes.flatMap(blocksIn) : []
  }
  if (UNSEEN.includes(node.tagName)) return []
  if (node.tagName === 'table') {
    const rows = elementsOf(node)
      .filter(({ tagName }) => tagName === 'tr')
      .map((row) => row.childNodes.filter((cell) => tree.isElementNode(cell)).map(lineOf))
    return rows.length > 0 ? [{ kind: 'table', rows }] : []
  }
  const hasWords = node.childNodes.some((child) => tree.isTextNode(child) && child.value.trim())
  const kind = KINDS[node.tagName] ?? (hasWords ? 'text' : null)
  if (kind) {
    const text = lineOf(node)
    return text === '' ? [] : [{ kind, text }]
  }
  return node.childNodes.flatMap(blocksIn)
}
