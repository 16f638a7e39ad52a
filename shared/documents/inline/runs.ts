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

/** Strong text within strong text is no stronger, and a text can nest them thousands deep. */
function within(marks: readonly Mark[], mark: Mark): readonly Mark[] {
  return marks.some((known) => sameMark(known, mark)) ? marks : [...marks, mark]
}

export function readRuns(source: string): readonly InlineRun[] {
  const runs: InlineRun[] = []
  const around: (readonly Mark[])[] = []
  let marks: readonly Mark[] = []
  for (const piece of tokenizeInline(source)) {
    switch (piece.kind) {
      case 'open':
        around.push(marks)
        marks = within(marks, piece.tag === 'a' ? { href: piece.href ?? '' } : piece.tag)
        break
      case 'close':
        marks = around.pop() ?? []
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
