import type { InlineRun, Mark } from '../../../../shared/documents/inline/runs'
import { writeInline } from '../../../../shared/documents/inline/write'

const BOLD_WEIGHT = 600

const STRIKES: readonly string[] = ['S', 'STRIKE', 'DEL']
const ITALICS: readonly string[] = ['I', 'EM']
const BOLDS: readonly string[] = ['B', 'STRONG']
const LINES: readonly string[] = ['DIV', 'P']

/** Some programs put a whole text into a bold element whose own style says that it is not. */
function isBold({ tagName, style: { fontWeight } }: HTMLElement): boolean {
  if (fontWeight === '') return BOLDS.includes(tagName)
  return fontWeight === 'bold' || Number(fontWeight) >= BOLD_WEIGHT
}

/** The marks that an element puts around its text, the outermost first. */
function marksOf(element: HTMLElement): readonly Mark[] {
  const { tagName, style } = element
  const href = tagName === 'A' ? element.getAttribute('href') : null
  return [
    ...(isBold(element) ? (['strong'] as const) : []),
    ...(ITALICS.includes(tagName) || style.fontStyle === 'italic' ? (['em'] as const) : []),
    ...(STRIKES.includes(tagName) ? (['s'] as const) : []),
    ...(href ? [{ href }] : []),
  ]
}

const plainOf = (text: string): string => text.replaceAll('\u00A0', ' ')

function readNode(node: Node, marks: readonly Mark[], runs: InlineRun[]): void {
  if (node instanceof Text) {
    runs.push({ kind: 'text', text: plainOf(node.data), marks })
    return
  }
  if (!(node instanceof HTMLElement)) return
  const { chip } = node.dataset
  if (chip !== undefined) runs.push({ kind: 'chip', text: chip, marks })
  else if (node.tagName === 'BR') runs.push({ kind: 'text', text: '\n', marks })
  else if (node.tagName === 'CODE') {
    runs.push({ kind: 'code', text: plainOf(node.textContent), marks })
  } else {
    // That is how a browser begins a new line.
    if (LINES.includes(node.tagName) && node.previousSibling) {
      runs.push({ kind: 'text', text: '\n', marks })
    }
    const added = marksOf(node).filter((mark) => !marks.includes(mark))
    readNodes(node, [...marks, ...added], runs)
  }
}

function readNodes(parent: Node, marks: readonly Mark[], runs: InlineRun[]): readonly InlineRun[] {
  for (const node of parent.childNodes) readNode(node, marks, runs)
  return runs
}

/** The source of what an element, or a piece of one, shows. */
export const serializeInline = (parent: Node): string =>
  writeInline(readNodes(parent, [], [])).replace(/\n+$/, '')

/** Its text without marks, line breaks included. */
export const plainTextOf = (parent: Node): string =>
  readNodes(parent, [], [])
    .map(({ kind, text }) => (kind === 'chip' ? '' : text))
    .join('')
    .replace(/\n+$/, '')
