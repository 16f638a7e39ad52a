import { classAt, classBefore } from './characters'

export type EmphasisTag = 'strong' | 'em' | 's'

/** Some of the same mark in a row, such as `**`. It may close emphasis, open some, or be plain text. */
export interface DelimiterRun {
  /** Where it begins. */
  readonly at: number
  readonly mark: string
  readonly length: number
  readonly canOpen: boolean
  readonly canClose: boolean
  /** Characters that belong to no emphasis yet. */
  left: number
  readonly opening: EmphasisTag[]
  readonly closing: EmphasisTag[]
  before: DelimiterRun | null
  after: DelimiterRun | null
}

/** The empty run that every chain begins with. */
export const chainHead = (): DelimiterRun => ({
  at: -1,
  mark: '',
  length: 0,
  canOpen: false,
  canClose: false,
  left: 0,
  opening: [],
  closing: [],
  before: null,
  after: null,
})

/** Null where the run is plain text. */
export function readRun(text: string, start: number, end: number): DelimiterRun | null {
  const mark = text.charAt(start)
  const length = end - start
  if (mark === '~' && length !== 2) return null
  const [previous, next] = [classBefore(text, start), classAt(text, end)]
  let canOpen = next !== 'space'
  let canClose = previous !== 'space'
  if (mark === '_') {
    const isLeft = next === 'other' || (next === 'punctuation' && previous !== 'other')
    const isRight = previous === 'other' || (previous === 'punctuation' && next !== 'other')
    canOpen = isLeft && (!isRight || previous === 'punctuation')
    canClose = isRight && (!isLeft || next === 'punctuation')
  }
  if (!canOpen && !canClose) return null
  return { ...chainHead(), at: start, mark, length, canOpen, canClose, left: length }
}

export function link(before: DelimiterRun, after: DelimiterRun | null): void {
  before.after = after
  if (after) after.before = before
}

const unchain = (run: DelimiterRun): void => {
  if (run.before) link(run.before, run.after)
}

const isBarred = (opener: DelimiterRun, closer: DelimiterRun): boolean =>
  ((opener.canOpen && opener.canClose) || (closer.canOpen && closer.canClose)) &&
  closer.length % 3 !== 0 &&
  (opener.length + closer.length) % 3 === 0

const tagFor = (mark: string, size: number): EmphasisTag =>
  mark === '~' ? 's' : size === 2 ? 'strong' : 'em'

function findOpener(closer: DelimiterRun, bound: number): DelimiterRun | null {
  let run = closer.before
  while (run && run.at > bound) {
    if (run.mark === closer.mark && run.canOpen && !isBarred(run, closer)) return run
    run = run.before
  }
  return null
}

/** Pairs the runs that follow a start, and cuts the chain off after it. */
export function resolveEmphasis(start: DelimiterRun): void {
  // Below these, an earlier closer of the same kind has looked in vain.
  const bounds = new Map<string, number>()
  let closer = start.after
  while (closer) {
    if (!closer.canClose) {
      closer = closer.after
      continue
    }
    const kind = `${closer.mark}${closer.canOpen}${closer.length % 3}`
    const opener = findOpener(closer, bounds.get(kind) ?? start.at)
    if (opener) {
      closer = pair(opener, closer)
      continue
    }
    bounds.set(kind, closer.before?.at ?? start.at)
    const next: DelimiterRun | null = closer.after
    if (!closer.canOpen) unchain(closer)
    closer = next
  }
  start.after = null
}

/** Answers the run to go on with: the closer again, while it has characters left. */
function pair(opener: DelimiterRun, closer: DelimiterRun): DelimiterRun | null {
  const size = opener.left >= 2 && closer.left >= 2 ? 2 : 1
  const tag = tagFor(closer.mark, size)
  opener.left -= size
  closer.left -= size
  opener.opening.push(tag)
  closer.closing.push(tag)
  link(opener, closer)
  if (opener.left === 0) unchain(opener)
  if (closer.left > 0) return closer
  unchain(closer)
  return closer.after
}
