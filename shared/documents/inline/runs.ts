import { tokenizeInline } from './tokenize'

/** What lies around a piece of text. A link is its target; the rest are the names of their tags. */
export type Mark = 'strong' | 'em' | 's' | { readonly href: string }

/** A stretch of text with the same marks around it, the outermost first. */
export interface InlineRun {
  readonly kind: 'text' | 'code' | 'chip'
  /** Of a chip its kind and value, as in `date:2026-08-03`. */
  readonly text: string
  readonly marks: readonly Mark[]
}

export const sameMark = (a: Mark | undefined, b: Mark | undefined): boolean =>
  a === b || (typeof a === 'object' && typeof b === 'object' && a.href === b.href)

export function readRuns(source: string): readonly InlineRun[] {
  const runs: InlineRun[] = []
  let marks: readonly Mark[] = []
  for (const piece of tokenizeInline(source)) {
    switch (piece.kind) {
      case 'open':
        marks = [...marks, piece.tag === 'a' ? { href: piece.href ?? '' } : piece.tag]
        break
      case 'close':
        marks = marks.slice(0, -1)
        break
      case 'chip':
        runs.push({ kind: 'chip', text: `${piece.chip}:${piece.value}`, marks })
        break
      case 'text':
      case 'code':
        runs.push({ ...piece, marks })
    }
  }
  return runs
}
