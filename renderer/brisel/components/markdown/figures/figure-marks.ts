import type { PhrasingContent, Root } from 'mdast'
import {
  hasDisplayableFigure,
  locateFigureSources,
  nearestCleanMatch,
  placeFigureExactly,
  type FigurePlacement,
  type SourcedFigure,
} from '../../../lib/turn/figure-sources'
import { replaceTextNodes, textNode } from '../tree-steps'

export type FigureTable = readonly SourcedFigure[]

/** Where a figure stands in the text of one part of an answer. */
export interface FigureMark {
  readonly index: number
  readonly start: number
  readonly text: string
}
export const NO_MARKS: readonly FigureMark[] = []

/** Code, formulas, links, images and markup: no figure within them is marked. */
const SKIPPED = new RegExp(
  [
    /^[ \t>*+\-\d.)]*(?<fence>`{3,}|~{3,})[\s\S]*?(?:\n[ \t>]*\k<fence>|$(?![\s\S]))/,
    /(?<ticks>`+)[^\n]*?\k<ticks>/,
    /\$\$[\s\S]*?\$\$|\\\[[\s\S]*?\\\]|\\\(.*?\\\)/,
    /!?\[[^\]\n]*\](?:\([^)\n]*\)|\[[^\]\n]*\])/,
    /<!--[\s\S]*?-->|<[^>\n]+>|(?:https?:\/\/|www\.)\S+/,
  ]
    .map((part) => part.source)
    .join('|'),
  'gm',
)

/** One list for all answers without figures, so that it changes nothing. */
const NOWHERE: readonly FigurePlacement[] = []

/** Finds the figures of an answer in its text as it is drawn. */
export function placeFigures(
  drawn: string,
  original: string,
  figures: FigureTable | null,
): readonly FigurePlacement[] {
  if (!figures || !hasDisplayableFigure(figures)) return NOWHERE
  const skipped = Array.from(drawn.matchAll(SKIPPED), ({ 0: match, index }) => ({
    start: index,
    end: index + match.length,
  }))
  return locateFigureSources(drawn, figures, { original, skipped })
}

/** The figures within a stretch of the answer, which stands at `offset` in a text of its own. */
export function marksWithin(
  placements: readonly FigurePlacement[],
  answer: string,
  {
    from,
    to,
    offset = 0,
  }: { readonly from: number; readonly to: number; readonly offset?: number },
): readonly FigureMark[] {
  const marks = placements
    .filter(({ start, end }) => start >= from && end <= to)
    .map(({ index, start, end }) => {
      return { index, start: start - from + offset, text: answer.slice(start, end) }
    })
  return marks.length === 0 ? NO_MARKS : marks
}

/** No line begins with these. */
const CLOSING_SIGNS = /^[.,;:!?%)\]”’»]*/

const HAS_NO_FIGURES: ReadonlySet<string> = new Set(['link', 'linkReference'])

/** Makes an element of each figure. Markdown may have changed the words around it since. */
export function markFigures(
  tree: Root,
  source: string,
  parsed: string,
  marks: readonly FigureMark[],
): void {
  if (marks.length === 0) return
  const placed = marks.flatMap(({ index, start, text }) => {
    const figure = { start, end: start + text.length, text }
    const span =
      placeFigureExactly(source, parsed, figure) ?? nearestCleanMatch(parsed, figure) ?? null
    return span ? [{ index, text, ...span }] : []
  })
  replaceTextNodes(
    tree,
    (value, { position }) => {
      const from = position?.start.offset
      const to = position?.end.offset
      if (from === undefined || to === undefined) return null
      const slice = parsed.slice(from, to)
      const nodes: PhrasingContent[] = []
      let at = 0
      for (const { index, start, end, text } of placed) {
        if (start < from || end > to) continue
        const figure = { start: start - from, end: end - from, text }
        const span =
          placeFigureExactly(slice, value, figure) ??
          nearestCleanMatch(value, figure, (place) => place >= at)
        if (!span || span.start < at) continue
        if (span.start > at) nodes.push(textNode(value.slice(at, span.start)))
        const dataSigns = CLOSING_SIGNS.exec(value.slice(span.end))?.[0] ?? ''
        const data = { hName: 'vekko-figure', hProperties: { dataFigure: index, dataSigns } }
        nodes.push({ type: 'text', value: text, data })
        at = span.end + dataSigns.length
      }
      if (nodes.length === 0) return null
      if (at < value.length) nodes.push(textNode(value.slice(at)))
      return nodes
    },
    HAS_NO_FIGURES,
  )
}
