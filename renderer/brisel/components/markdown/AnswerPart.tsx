import type { Element, Root, RootContent } from 'hast'
import { toJsxRuntime, type Components } from 'hast-util-to-jsx-runtime'
import { cloneElement, isValidElement, memo, type ReactElement, type ReactNode } from 'react'
import { Fragment, jsx, jsxs } from 'react/jsx-runtime'
import { isFullOfMarks } from '../../../../shared/markdown/full-of-marks'
import { useTexts } from '../../../lib/i18n'
import { MarkdownCode, type MarkdownCodeProps } from './code/MarkdownCode'
import { FigureMark } from './figures/FigureMark'
import { MarkdownImage } from './MarkdownImage'
import { MarkdownLink } from './MarkdownLink'
import { closeOpenMarks } from './open-marks'
import {
  asWritten,
  readMarkdown,
  splitWords,
  type Passage,
  type ReadingRules,
} from './parse-markdown'
import './markdown.css'

/** Code draws its own frame; without a language it must hear that it is a block. */
function MarkdownPre({ children }: { readonly children?: ReactNode }) {
  if (!isValidElement(children)) return <pre>{children}</pre>
  return cloneElement(children as ReactElement<MarkdownCodeProps>, { block: true })
}

/** A wide table scrolls within the answer. */
export const MarkdownTable = ({ children }: { readonly children?: ReactNode }) => (
  <div className="markdown-table">
    <table>{children}</table>
  </div>
)

/** Says whether a line of a list is done. */
function TaskMark({ checked }: { readonly checked?: boolean }) {
  const t = useTexts('chat')
  return <input type="checkbox" checked={checked} disabled aria-label={t('markdown.taskDone')} />
}

const components = {
  a: MarkdownLink,
  code: MarkdownCode,
  img: MarkdownImage,
  input: TaskMark,
  pre: MarkdownPre,
  table: MarkdownTable,
  'vekko-figure': FigureMark,
} satisfies Partial<Components> & Readonly<Record<'vekko-figure', typeof FigureMark>>

const draw = (tree: Root): ReactNode =>
  toJsxRuntime(tree, { Fragment, jsx, jsxs, components, ignoreInvalidStyle: true, passKeys: true })

type Within = 'list' | 'thead' | 'tbody'

const isElement = (node: RootContent): node is Element => node.type === 'element'
const named = (nodes: readonly RootContent[], name: string): Element | undefined =>
  nodes.filter(isElement).find(({ tagName }) => tagName === name)

/** The dates "5. March" and "12. March" are a list, too: each keeps its number. */
function itemsOf(
  { children, properties }: Element,
  start = properties['start'],
): readonly Element[] {
  const items = children.filter(isElement)
  if (items[0] && start !== undefined) items[0].properties['value'] = String(start)
  return items
}

/**
 * What stands under an item without the indentation that markdown wants ends the list there. It was
 * meant for the item, and the items after it for the same list.
 */
function listItems([list, ...others]: readonly Element[]): readonly Element[] {
  const items = list ? [...itemsOf(list)] : []
  for (const [at, other] of others.entries()) {
    // Right below a list, one that counts on would be the same: this one counts down, and has come to 1.
    const usual = (others[at - 1] ?? list)?.tagName === 'ol' ? 1 : undefined
    if (other.tagName === list?.tagName) {
      items.push(...itemsOf(other, other.properties['start'] ?? usual))
    } else items.at(-1)?.children.push(other)
  }
  return items
}

/** Takes the items out of a list, or the rows out of a table. */
function unwrap({ children }: Root, within: Within): Root {
  if (within === 'list')
    return { type: 'root', children: [...listItems(children.filter(isElement))] }
  const part = named(named(children, 'table')?.children ?? [], within)
  return { type: 'root', children: part?.children.filter(isElement) ?? [] }
}

/** What was drawn lately: who comes back to a task, or sees an answer settle, need not wait again. */
const drawn = new Map<string, { readonly rules: ReadingRules; readonly node: ReactNode }>()
const MOST_LETTERS = 500_000
let letters = 0

function remember(key: string, rules: ReadingRules, node: ReactNode): void {
  if (drawn.delete(key)) letters -= key.length
  drawn.set(key, { rules, node })
  letters += key.length
  for (const oldest of drawn.keys()) {
    if (letters <= MOST_LETTERS) return
    drawn.delete(oldest)
    letters -= oldest.length
  }
}

const keyOf = (text: string, references: string, within = ''): string =>
  `${within}\n${references}\n${text}`

export interface AnswerPartProps extends Passage {
  readonly rules: ReadingRules
  /** Its words fade in as they come. */
  readonly isLive?: boolean
  /** The element around it that a part of a list or a table has already. */
  readonly within?: Within
}

/** Draws a text that can be parsed on its own. As long as it stays the same, it costs nothing. */
export const AnswerPart = memo(function AnswerPart(props: AnswerPartProps) {
  const { text, references = '', marks, rules, isLive = false, within } = props
  const isPlain = !isLive && !marks?.length
  const key = keyOf(text, references, within)
  const known = isPlain ? drawn.get(key) : undefined
  if (known?.rules === rules) return known.node

  const isUnread = isFullOfMarks(text)
  const passage = isLive ? { ...props, text: closeOpenMarks(text) } : props
  const tree = isUnread ? asWritten(text) : readMarkdown(passage, rules)
  if (isLive) splitWords(tree)
  const node = draw(within && !isUnread ? unwrap(tree, within) : tree)
  if (isPlain) remember(key, rules, node)
  return node
})
