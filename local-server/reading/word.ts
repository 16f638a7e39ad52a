import { readRuns } from '../../shared/documents/inline/runs'
import type { InlineRun } from '../../shared/documents/inline/runs'
import { writeInline } from '../../shared/documents/inline/write'
import { readMarkedText } from './marked-text'
import type { Paragraph, TextBlock } from './marked-text'
import { openLists } from './word-lists'
import type { MarkOf } from './word-lists'
import { elements, piecesIn } from './xml'

type Part = (path: string) => string

/** A paragraph or a table, as its file has it and as Markdown. */
export interface WordPiece {
  readonly xml: string
  readonly blocks: readonly TextBlock[]
}

/** What stands on the pages of a text document, from the first to the last. */
export function wordPieces(part: Part): readonly WordPiece[] {
  const styles = stylesOf(part('word/styles.xml'))
  const markOf = openLists(part('word/numbering.xml'))
  const links = linksOf(part('word/_rels/document.xml.rels'))
  const rules = {
    linkOf: (id: string) => links.get(id) ?? '',
    written: (paragraph: Paragraph) => written(paragraph, styles.get(paragraph.style), markOf),
  }
  return piecesIn(part('word/document.xml'), 'body').map((xml) => ({
    xml,
    blocks: readMarkedText(xml, rules),
  }))
}

/** How the agent writes a text document, and so what a change to one is made in. */
export const markdownOf = (pieces: readonly WordPiece[]): string =>
  pieces
    .flatMap(({ blocks }) => blocks)
    .map(({ text, isItem }, at, blocks) => {
      if (at === 0) return text
      return `${isItem && blocks[at - 1]?.isItem ? '\n' : '\n\n'}${text}`
    })
    .join('')

export const wordText = (part: Part): string => markdownOf(wordPieces(part))

/** Those that lead out of the document. */
const linksOf = (xml: string): ReadonlyMap<string, string> =>
  new Map(
    elements(xml, 'Relationship')
      .map(({ attribute }) => [attribute('Id'), attribute('Target')] as const)
      .filter(([, target]) => /^(?:https?|mailto):/i.test(target)),
  )

interface Style {
  readonly name: string
  readonly list: string
  readonly level: number
}

/** Programs give styles ids in the person's language, and names that all of them know. */
function stylesOf(xml: string): ReadonlyMap<string, Style> {
  return new Map(
    elements(xml, 'style').map(({ attribute, content }) => {
      const valueOf = (name: string) => elements(content, name)[0]?.attribute('w:val') ?? ''
      const style = {
        name: valueOf('name').toLowerCase(),
        list: valueOf('numId'),
        level: Number(valueOf('ilvl')) || 0,
      }
      return [attribute('w:styleId'), style]
    }),
  )
}

/** Two spaces at a line's end mean the same, but nobody sees them who names a passage to replace. */
const HARD_BREAK = '\\\n'
const BOX = /^([☐☑☒])\s*/

function written(paragraph: Paragraph, style: Style | undefined, markOf: MarkOf): TextBlock {
  const name = style?.name ?? ''
  const plain = paragraph.runs.map(({ text }) => text).join('')
  if (plain.trim() === '') return { text: '' }
  if (name === 'code') return { text: `\`\`\`\n${plain}\n\`\`\`` }
  const text = inlineOf(paragraph.runs).trim()
  const heading = name === 'title' ? '0' : /^heading (\d)$/.exec(name)?.[1]
  if (heading) return { text: `${'#'.repeat(Number(heading) + 1)} ${text.replaceAll(/\s+/g, ' ')}` }
  if (name.endsWith('quote')) return { text: `> ${text.replaceAll('\n', `${HARD_BREAK}> `)}` }
  const [box, sign] = BOX.exec(text) ?? []
  const { list, level } = paragraph.list === '' && style ? style : paragraph
  const mark = box === undefined ? markOf(list, level) : `- [${sign === '☐' ? ' ' : 'x'}]`
  const indent = mark === '' ? '' : INDENT.repeat(level + 1)
  const lines = text.slice(box?.length ?? 0).replaceAll('\n', HARD_BREAK + indent)
  return mark === ''
    ? { text: lines }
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
