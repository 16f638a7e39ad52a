import type { Element, Root as Elements, RootContent } from 'hast'
import { toHast } from 'mdast-util-to-hast'
import type { Root } from 'mdast'
import rehypeSanitize, { defaultSchema, type Options as Schema } from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { fenceInlineCodeRuns, normalizeMathDelimiters } from './prepare-text'
import { disarmLocalLinks, keepLineBreaks, markSkillMentions, showCommentLinks } from './tree-steps'

const parser = unified()
  .use(remarkParse)
  .use(remarkGfm)
  .use(remarkMath, { singleDollarTextMath: false })
  .freeze()

/** What an answer may hold: nothing that runs, loads or looks like a part of the app. */
export const markdownSanitizeSchema: Schema = {
  ...defaultSchema,
  tagNames: [...(defaultSchema.tagNames ?? []), 'vekko-figure'],
  attributes: {
    ...defaultSchema.attributes,
    code: ['className'],
    span: ['className'],
    'vekko-figure': ['dataFigure'],
  },
  protocols: {
    ...defaultSchema.protocols,
    href: [...(defaultSchema.protocols?.['href'] ?? []), 'engram'],
  },
}
const sanitize = rehypeSanitize(markdownSanitizeSchema)

/** How the texts of one answer are read. Keep the object while nothing of it changes. */
export interface ReadingRules {
  readonly isAssistant: boolean
  readonly softBreaks: boolean
  /** Links to servers on this machine lead nowhere either. */
  readonly loopbackIsLocal: boolean
  readonly skillLabels: ReadonlySet<string>
  readonly localLinkTitle: string
}

export function parseMarkdown(text: string, rules: ReadingRules): Root {
  const mended = rules.isAssistant ? fenceInlineCodeRuns(text) : text
  return parser.parse(normalizeMathDelimiters(mended))
}

/** Turns a parsed text into clean elements, with everything that the app makes of it. */
export function toElements(tree: Root, rules: ReadingRules): Elements {
  showCommentLinks(tree)
  markSkillMentions(tree, rules.skillLabels)
  disarmLocalLinks(tree, rules.localLinkTitle, rules.loopbackIsLocal)
  if (rules.softBreaks) keepLineBreaks(tree)
  // A whole text becomes whole elements, and stays so.
  return sanitize(toHast(tree) as Elements) as Elements
}

const HAS_WORDS: ReadonlySet<string> = new Set(['p', 'h1', 'h2', 'h3', 'li'])

/** Gives each word an element of its own, so that a new one can fade in. */
export function splitWords(parent: Elements | Element): void {
  const splits = parent.type === 'element' && HAS_WORDS.has(parent.tagName)
  parent.children = parent.children.flatMap((child): RootContent[] => {
    if (child.type === 'element') splitWords(child)
    if (child.type !== 'text' || !splits) return [child]
    return (child.value.match(/\s*\S+\s*/g) ?? []).map((word) => ({
      type: 'element',
      tagName: 'span',
      properties: { className: ['stream-word'] },
      children: [{ type: 'text', value: word }],
    }))
  }) as typeof parent.children
}
