import { readRuns } from '../../../shared/documents/inline/runs'
import type { InlineRun } from '../../../shared/documents/inline/runs'
import { writeInline } from '../../../shared/documents/inline/write'
import { blocksText, NEW_PAGE, readMarkedText } from './marked-text'
import type { Paragraph, TextBlock } from './marked-text'
import { linksOf, mainPartOf } from './links'
import type { DocumentText, Part } from '../document-text'
import { wordAround } from './word-around'
import { openLists } from './word-lists'
import type { MarkOf } from './word-lists'
import { elements, piecesIn } from '../xml'

/** A paragraph or a table, as its file has it and as Markdown. */
export interface WordPiece {
  readonly xml: string
  readonly blocks: readonly TextBlock[]
}

export const pagesPathOf = (part: Part): string => mainPartOf(part, 'word/document.xml')

const LEADS_OUT = /^(?:https?|mailto):/i

/** What stands on the pages of a text document, from the first to the last. */
export function wordPieces(part: Part): readonly WordPiece[] {
  const path = pagesPathOf(part)
  const linked = linksOf(part, path)
  const partOf = (name: string) => part(linked.find(({ kind }) => kind === name)?.target ?? '')
  const styles = stylesOf(partOf('styles'))
  const markOf = openLists(partOf('numbering'))
  const links = new Map(
    linked.filter(({ target }) => LEADS_OUT.test(target)).map(({ id, target }) => [id, target]),
  )
  const rules = {
    linkOf: (id: string) => links.get(id) ?? '',
    written: (paragraph: Paragraph) => written(paragraph, styles.get(paragraph.style), markOf),
  }
  return piecesIn(part(path), 'body').map((xml) => ({
    xml,
    blocks: readMarkedText(xml, rules),
  }))
}

/** How the agent writes a text document, and so what a change to one is made in. */
export const markdownOf = (pieces: readonly WordPiece[]): string =>
  blocksText(pieces.flatMap(({ blocks }) => blocks))

export const wordText = (part: Part): DocumentText => ({
  text: markdownOf(wordPieces(part)),
  around: wordAround(part, pagesPathOf(part)),
  isCut: false,
})

interface Style {
  readonly name: string
  readonly list: string
  readonly level: number
}

/** Programs give styles ids in the person's language, and names that all of them know. */
function stylesOf(xml: string): ReadonlyMap<string, Style> {
  const styles = new Map<string, Style>()
  for (const { attribute, content } of elements(xml, 'style')) {
    const valueOf = (name: string) => elements(content, name)[0]?.attribute('w:val') ?? ''
    const own = { list: valueOf('numId'), level: Number(valueOf('ilvl')) || 0 }
    // Programs write a style behind the one that it is made from.
    const from = own.list === '' ? styles.get(valueOf('basedOn')) : undefined
    const { list, level } = from ?? own
    styles.set(attribute('w:styleId'), { name: valueOf('name').toLowerCase(), list, level })
  }
  return styles
}

/** Two spaces at a line's end mean the same, but nobody sees them who names a passage to replace. */
const HARD_BREAK = '\\\n'
const BOX = /^([☐☑☒])\s*/

function written(paragraph: Paragraph, style: Style | undefined, markOf: MarkOf): TextBlock {
  const name = style?.name ?? ''
  const plain = paragraph.runs.map(({ text }) => text).join('')
  const { list, level } = paragraph.list === '' && style ? style : paragraph
  // Lines without a word are counted as well.
  const { item, label } = markOf(list, level)
  if (plain.trim() === '') return { text: plain.includes(NEW_PAGE) ? String.raw`\newpage` : '' }
  if (name === 'code') return { text: `\`\`\`\n${plain}\n\`\`\`` }
  const text = inlineOf(paragraph.runs).trim().replaceAll(NEW_PAGE, '\n')
  const heading = name === 'title' ? '0' : /^heading (\d)$/.exec(name)?.[1]
  if (heading) {
    const title = `${label} ${text}`.replaceAll(/\s+/g, ' ').trim()
    return { text: `${'#'.repeat(Number(heading) + 1)} ${title}`, label }
  }
  if (name.endsWith('quote')) return { text: `> ${text.replaceAll('\n', `${HARD_BREAK}> `)}` }
  const [box, sign] = BOX.exec(text) ?? []
  const mark = box === undefined ? item : `- [${sign === '☐' ? ' ' : 'x'}]`
  const indent = mark === '' ? '' : INDENT.repeat(level + 1)
  const lines = text.slice(box?.length ?? 0).replaceAll('\n', HARD_BREAK + indent)
  return mark === ''
    ? // A note to a starred word is no item.
      { text: `${label} ${lines.replace(/^\*(?=\s)/, '\\*')}`.trimStart(), label }
    : { text: `${INDENT.repeat(level)}${mark} ${lines}`, isItem: true }
}

const INDENT = '    '
const MOST_RUNS = 2000

/** Signs are escaped only where they would be read as marks: a line to sign on stays one. */
function inlineOf(runs: readonly InlineRun[]): string {
  const plain = runs.map(({ text }) => text).join('')
  const isMarked = runs.some(({ kind, marks }) => kind === 'code' || marks.length > 0)
  if (runs.length > MOST_RUNS) return plain
  if (isMarked) return writeInline(runs)
  const read = readRuns(plain)
  return read.length === 1 && read[0]?.text === plain ? plain : writeInline(runs)
}
