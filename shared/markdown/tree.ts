import type { Nodes, Root, RootContent } from 'mdast'
import type { Processor } from 'unified'
import { flattenDeepNesting } from './deep-nesting'
import { isFullOfMarks } from './full-of-marks'
import { settledLists } from './lists'
import { markdownParser } from './parser'
import { linesOf, outsideCode } from './settled'

const parser = markdownParser()

/** An address stands to the right in many letters. What looks like a tag or a note there is a word. */
function remarkLetters(this: Processor): void {
  const data = this.data()
  const unknown = ['codeIndented', 'htmlFlow', 'htmlText', 'definition', 'gfmFootnoteDefinition']
  data.micromarkExtensions = [
    ...(data.micromarkExtensions ?? []),
    { disable: { null: [...unknown, 'gfmFootnoteCall', 'gfmPotentialFootnoteCall'] } },
  ]
}

const letterParser = markdownParser().use(remarkLetters)

/** Before what begins a paragraph of its own, without a blank line above it. */
const BEGINNING = /\n(?=[ \t]*(?:$|(?:[-+*]|\d{1,9}[.)]|#{1,6}|>)(?:\s|$)|\|))/m

/** Stands for a paragraph that nobody should parse, by its number. */
const SET_ASIDE = /\uE000(\d+)\uE001/g

/**
 * Takes out the paragraphs whose marks would hold up everybody. They are shown as they were written.
 * A long list has as many marks, and each of its items is read by itself.
 */
function setAside(markdown: string, aside: string[]): string {
  if (!isFullOfMarks(markdown)) return markdown
  const withoutIt = (text: string) =>
    isFullOfMarks(text) ? `\uE000${aside.push(text) - 1}\uE001` : text
  return outsideCode(markdown, (text) => text.split(BEGINNING).map(withoutIt).join('\n'))
}

function putBack(node: Nodes, aside: readonly string[]): void {
  if (node.type === 'text') {
    node.value = node.value.replaceAll(SET_ASIDE, (mark, at: string) => aside[Number(at)] ?? mark)
  }
  if ('children' in node) for (const child of node.children) putBack(child, aside)
}

/** Places to write in, such as "__.__.____", and lines to sign on. Markdown would see strong words and rules. */
const BLANKS =
  /(?<![^\s(])_{2,}(?:[^\p{L}\p{N}_\n]{1,80}_{2,}){1,5}(?=$|[\s).,;])|(?<!_)_{4,}(?=[ \t]*$)(?<=^[ \t]*_+)/gmu
/** "3,50 €*" leads to a note below, which looks like an item. */
const STARRED = /^[^*\n]*[^\s*|]\*{1,3}(?:[^*\p{L}\p{N}\n][^*\n]*)?$/mu
const STAR = /^\* /gm
/** Markdown wants a name with blanks between angle brackets. */
const PICTURE = /(!\[[^[\]]*\]\()((?:[^()<>"\s]| (?! )|\([^()]*\))+?)(?=\s*(?:"[^"]*"\s*)?\))/g
/** Between the lines of a paragraph, it would be a word. */
const LONE_PICTURE = /^ {0,3}!\[[^[\]]*\]\((?:[^()\n]|\([^()\n]*\))+\)[ \t]*$/gm
const TABLE = /(?:^ {0,3}\|.*\|[ \t]*(?:\n|$)){2,}/gm

/** Many leave out the line below the names, count its columns wrong, or write on right below the table. */
function tableAsMeant(table: string): string {
  const [names = '', next = '', ...rows] = table.trimEnd().split('\n')
  const columns = names.split(/(?<!\\)\|/).length - 2
  const line = names.replace(/\|.*/, `|${' --- |'.repeat(columns)}`)
  return [names, line, ...(/^[\s|:-]+$/.test(next) ? [] : [next]), ...rows, '', ''].join('\n')
}

/** What models mean that write Markdown as it is read, and not as it is specified. */
const asMeant = (text: string): string =>
  (text.match(STAR)?.length === 1 && STARRED.test(text)
    ? text.replace(STAR, String.raw`\* `)
    : text
  )
    .replaceAll(BLANKS, (blanks) => blanks.replaceAll('_', String.raw`\_`))
    .replaceAll(PICTURE, (whole: string, start: string, name: string) =>
      name.includes(' ') ? `${start}<${name.trim()}>` : whole,
    )
    .replaceAll(LONE_PICTURE, '\n$&\n')
    .replaceAll(TABLE, tableAsMeant)

/** Of a text five times as long, a parser takes ten times as long. */
const LONG = 2000
/** A log, say, whose lines have no gap between them. */
const LONGEST_PARAGRAPH = 20_000
/** What goes on behind an empty line. */
const GOES_ON = /<(?:!--|pre|script|style|textarea)/i
const ITEM = /^(?:[-+*]|\d{1,9}[.)])[ \t]/
const WORDS = /^[#\p{L}\p{N}]/u

/** Cuts a text where a heading, a paragraph or an item begins that stands within nothing else. */
function inParts(markdown: string): readonly string[] {
  if (markdown.length < LONG || GOES_ON.test(markdown)) return [markdown]
  const parts: string[][] = [[]]
  let length = 0
  let isAfterGap = true
  let isInList = false
  for (const { text, isCode } of linesOf(markdown)) {
    const isItem: boolean = !isCode && (isAfterGap || isInList) && ITEM.test(text)
    const isBeginning = isAfterGap || (length > LONGEST_PARAGRAPH && !isCode && !text.includes('|'))
    if (length > LONG && (isItem || (isBeginning && WORDS.test(text)))) {
      parts.push([])
      length = 0
    }
    parts.at(-1)?.push(text)
    length += text.length
    isAfterGap = !isCode && text.trim() === ''
    isInList = isItem || (isInList && /^(?:\s|$)/.test(text))
  }
  return parts.map((lines) => lines.join('\n'))
}

/** What a text is made of, for docs and letters alike. */
export function markdownTree(markdown: string, isLetter = false): readonly RootContent[] {
  const aside: string[] = []
  const source = flattenDeepNesting(setAside(outsideCode(markdown, asMeant), aside))
  const nodes = inParts(source).flatMap((part) => {
    // The parser answers with the root of a tree.
    const root = (isLetter ? letterParser : parser).parse(part) as Root
    if (aside.length > 0) putBack(root, aside)
    return root.children
  })
  return settledLists(nodes)
}
