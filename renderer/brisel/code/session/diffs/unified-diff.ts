/** Patches as git and agents write them, line by line. */

interface DiffLineBase {
  /** Its place in the patch, which is what tells it from the others. */
  readonly index: number
  /** With the sign that it begins with. */
  readonly text: string
}

export interface DiffLine extends DiffLineBase {
  readonly kind: 'header' | 'addition' | 'deletion' | 'context'
  readonly oldLine?: number
  readonly newLine?: number
}

const HUNK = /^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/
const FILE_HEADER = /^(?:diff |index |--- |\+\+\+ )/

/** Where the lines that follow stand, on both sides. */
interface Hunk {
  old: number
  new: number
  /** How many lines of each side are still to come. */
  oldLeft: number
  newLeft: number
}

const numberOr = (text: string | undefined, fallback: number): number =>
  text === undefined ? fallback : Number(text)

/** Undefined for what agents write in place of a header: an `@@` without the lines that it is about. */
function readHunk(text: string): Hunk | undefined {
  const found = HUNK.exec(text)
  if (!found) return undefined
  const [, oldStart, oldCount, newStart, newCount] = found
  return {
    old: Number(oldStart),
    new: Number(newStart),
    oldLeft: numberOr(oldCount, 1),
    newLeft: numberOr(newCount, 1),
  }
}

const SIGNS: Readonly<Record<string, DiffLine['kind']>> = {
  '+': 'addition',
  '-': 'deletion',
  '\\': 'header',
}

/**
 * A removed line may itself begin with two dashes, and then looks like the header of a file. So the lines
 * of a hunk are counted, and only what comes after them can be a header.
 */
export function parseUnifiedDiff(patch: string): readonly DiffLine[] {
  const lines = patch.split('\n')
  if (lines.at(-1) === '') lines.pop()
  let hunk: Hunk | undefined
  let isInHunk = false
  return lines.map((text, index): DiffLine => {
    const isWithin = hunk !== undefined && (hunk.oldLeft > 0 || hunk.newLeft > 0)
    if (!isWithin && FILE_HEADER.test(text)) isInHunk = false
    if (text.startsWith('@@')) {
      hunk = readHunk(text)
      isInHunk = true
      return { index, text, kind: 'header' }
    }
    const kind = isInHunk ? (SIGNS[text.charAt(0)] ?? 'context') : 'header'
    return { index, text, kind, ...(hunk && kind !== 'header' && countIn(hunk, kind)) }
  })
}

function countIn(hunk: Hunk, kind: DiffLine['kind']): Pick<DiffLine, 'oldLine' | 'newLine'> {
  const { old: oldLine, new: newLine } = hunk
  if (kind !== 'addition') {
    hunk.old += 1
    hunk.oldLeft -= 1
  }
  if (kind !== 'deletion') {
    hunk.new += 1
    hunk.newLeft -= 1
  }
  if (kind === 'addition') return { newLine }
  return kind === 'deletion' ? { oldLine } : { oldLine, newLine }
}

/** The patch of one file without what git says of the file itself, for where that is told already. */
export const hunksOf = (patch: string): string => patch.slice(Math.max(0, patch.search(/^@@ /m)))

export interface LineCount {
  readonly additions: number
  readonly deletions: number
}

export function countDiffLines(patch: string): LineCount {
  let additions = 0
  let deletions = 0
  for (const { kind } of parseUnifiedDiff(patch)) {
    if (kind === 'addition') additions += 1
    else if (kind === 'deletion') deletions += 1
  }
  return { additions, deletions }
}
