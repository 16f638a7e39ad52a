/*
 * Decides whether the text of a diagram fence may be drawn, and mends labels that the renderer
 * would refuse. The check looks for blank text, then size, then the number of names, and returns
 * the source or a translated error. Mending is a separate step: MessageMermaid uses it only where
 * the source does not parse and the mended text does.
 */
import type { Translate } from '../../../../lib/i18n'
import { bytesOf, inKilobytes } from './chart-spec'

/**
 * The renderer is given the same byte limit as its own.
 */
export const DIAGRAM_LIMITS = Object.freeze({ maxBytes: 20_000, maxNodes: 100 })

const DIAGRAM_KEYWORDS: ReadonlySet<string> = new Set(
  (
    'graph flowchart subgraph end direction style classdef class click linkstyle participant ' +
    'actor note loop alt else opt par and rect activate deactivate title section autonumber ' +
    'critical break td tb bt lr rl'
  ).split(' '),
)

const LABEL = /"[^"]*"|\[[^\]]*\]|\([^)]*\)|\{[^}]*\}/g
const EDGE_TEXT = /(?:--|==)\s[^-=]+(-->|==>|---|===)/g
/**
 * Its groups must not capture, or split would put the arrows among the names.
 */
const LINK = /(?:<?[-=.]{2,}!?[>xo)]*|<?-+!?>>?|-[x)])(?:\s*\|[^|]*\|)?/

/** How many things a diagram names: more than a page can lay out without a long pause is refused. */
export function countDiagramNodes(text: string): number {
  // The first line holds the diagram's type and is skipped. Then A[Start] --> B & C loses its
  // label, is split at the arrow and at the &, and leaves A, B and C: 3. A piece gives its first
  // word only, so a line like "participant A" counts nothing.
  const nodes = text
    .split('\n')
    .slice(1)
    .flatMap((line) =>
      line
        .replace(/%%.*$/, '')
        .replace(/:.*$/, '')
        .replaceAll(LABEL, ' ')
        .replaceAll(EDGE_TEXT, ' $1 ')
        .trim()
        .split(LINK),
    )
    .flatMap((piece) => piece.split('&'))
    .map((piece) => /^[\p{L}\p{N}_][\p{L}\p{N}_-]*/u.exec(piece.trim())?.[0] ?? '')
    .filter((name) => name !== '' && !DIAGRAM_KEYWORDS.has(name.toLowerCase()))
  return new Set(nodes).size
}

const NOT_CLOSED =
  /(?<=[\p{L}\p{N}_])(?:\[(?![[(/\\"])([^\]\n]*)\]|\{(?![{"])([^}\n]*)\})|\|(?!")([^|\n]*)\|/gu

/** Models leave out the quotes that a label with brackets needs: A[Start (now)]. */
export const withQuotedLabels = (source: string): string =>
  source.replaceAll(NOT_CLOSED, (whole: string, ...labels: readonly (string | undefined)[]) => {
    // After the three groups come the offset and the whole text, which are cut off. At most one
    // group is set, and it may be empty.
    const label = labels.slice(0, 3).find((one) => one !== undefined) ?? ''
    if (!/["(){}[\]]/.test(label)) return whole
    return `${whole.charAt(0)}"${label.replaceAll('"', '#quot;')}"${whole.slice(-1)}`
  })

export type DiagramSpec =
  | { readonly source: string; readonly error?: undefined }
  | { readonly error: string }

export function parseDiagramSpec(text: string, t: Translate<'chat'>): DiagramSpec {
  const { maxBytes, maxNodes } = DIAGRAM_LIMITS
  const source = text.replace(/\n$/, '')
  if (source.trim() === '') return { error: t('markdown.chart.emptyDiagram') }
  if (bytesOf(source) > maxBytes) {
    return { error: t('markdown.chart.tooLarge', { limit: inKilobytes(maxBytes) }) }
  }
  // Counted after the size check, which bounds the work of the patterns.
  const count = countDiagramNodes(source)
  if (count > maxNodes)
    return { error: t('markdown.chart.tooManyNodes', { count, limit: maxNodes }) }
  return { source }
}
