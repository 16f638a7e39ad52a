import { sharedTranslator } from '../../../../lib/i18n'
import type { DiffLine } from './unified-diff'

/** Lines of a patch that the person picked. */
export interface DiffSelection {
  readonly start: DiffLine
  readonly end: DiffLine
  /** Names them to the agent, which reads English whatever the page speaks. */
  readonly label: string
}

/** Places of lines: the one that a range begins at, and the one picked last. */
export interface PickedRange {
  readonly anchor: number
  readonly focus: number
}

export const numberOf = ({ newLine, oldLine }: DiffLine): number | undefined => newLine ?? oldLine

/** The first and the last number. Undefined where one of them is not known. */
function spanOf(start: DiffLine, end: DiffLine): readonly [number, number] | undefined {
  const [one, other] = [numberOf(start), numberOf(end)]
  if (one === undefined || other === undefined) return undefined
  return one <= other ? [one, other] : [other, one]
}

function englishLabel(start: DiffLine, end: DiffLine): string {
  const [first, last] = spanOf(start, end) ?? []
  if (first === undefined) return 'selected lines'
  return first === last ? `line ${first}` : `lines ${first}–${last}`
}

/** Null where only headers were picked, or nothing. */
export function selectionOf(
  lines: readonly DiffLine[],
  picked: PickedRange | null,
): DiffSelection | null {
  if (!picked) return null
  const from = Math.min(picked.anchor, picked.focus)
  const to = Math.max(picked.anchor, picked.focus)
  const within = lines.slice(from, to + 1).filter(({ kind }) => kind !== 'header')
  const [start, end] = [within[0], within.at(-1)]
  return start && end ? { start, end, label: englishLabel(start, end) } : null
}

export function selectionLabel({ start, end }: DiffSelection): string {
  const t = sharedTranslator('code')
  const [first, last] = spanOf(start, end) ?? []
  if (first === undefined || last === undefined) return t('diffPatch.selectedLines')
  return first === last
    ? t('diffPatch.line', { line: first })
    : t('diffPatch.lines', { start: first, end: last })
}
