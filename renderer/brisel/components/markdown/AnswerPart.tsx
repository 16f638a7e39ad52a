import type { Element, Root, RootContent } from 'hast'
import { toJsxRuntime, type Components } from 'hast-util-to-jsx-runtime'
import { cloneElement, isValidElement, memo, type ReactElement, type ReactNode } from 'react'
import { Fragment, jsx, jsxs } from 'react/jsx-runtime'
import { MarkdownCode } from './code/MarkdownCode'
import { MarkdownImage } from './MarkdownImage'
import { MarkdownLink } from './MarkdownLink'
import { parseMarkdown, splitWords, toElements, type ReadingRules } from './parse-markdown'

const isOwnCode = (child: ReactNode): child is ReactElement<{ readonly className?: string }> =>
  isValidElement<{ readonly className?: string }>(child)

/** Code draws its own frame; without a language it must hear that it is a block. */
function MarkdownPre({ children }: { readonly children?: ReactNode }) {
  if (isOwnCode(children)) return cloneElement(children, { block: true } as object)
  return <pre>{children}</pre>
}

/** A wide table scrolls within the answer. */
const MarkdownTable = ({ children }: { readonly children?: ReactNode }) => (
  <div className="markdown-table">
    <table>{children}</table>
  </div>
)

const components = {
  a: MarkdownLink,
  code: MarkdownCode,
  img: MarkdownImage,
  pre: MarkdownPre,
  table: MarkdownTable,
} satisfies Partial<Components>

const draw = (tree: Root): ReactNode =>
  toJsxRuntime(tree, { Fragment, jsx, jsxs, components, ignoreInvalidStyle: true, passKeys: true })

const isElement = (node: RootContent): node is Element => node.type === 'element'
const named = (nodes: readonly RootContent[], ...names: readonly string[]): Element | undefined =>
  nodes.filter(isElement).find(({ tagName }) => names.includes(tagName))

/** Takes the items out of a list, or the rows out of a table. What else is there stays in place. */
function unwrap(tree: Root, within: 'ol' | 'ul' | 'tbody' | 'thead'): Root {
  const isTable = within === 'tbody' || within === 'thead'
  const outer = isTable ? named(tree.children, 'table') : named(tree.children, 'ol', 'ul')
  const inner = isTable ? named(outer?.children ?? [], within) : outer
  return { type: 'root', children: inner?.children.filter(isElement) ?? [] }
}

export interface AnswerPartProps {
  readonly text: string
  readonly rules: ReadingRules
  /** Its words fade in as they come. */
  readonly isLive: boolean
  /** The element around it that a part of a list or a table has already. */
  readonly within?: 'ol' | 'ul' | 'tbody' | 'thead'
}

/** Draws a text that can be parsed on its own. As long as it stays the same, it costs nothing. */
export const AnswerPart = memo(function AnswerPart(props: AnswerPartProps) {
  const { text, rules, isLive, within } = props
  const tree = toElements(parseMarkdown(text, rules), rules)
  if (isLive) splitWords(tree)
  return draw(within ? unwrap(tree, within) : tree)
})
