import { escapeBesideMarks, escapeInlineText, escapeLinkTarget } from './escape'
import { readRuns, sameMark, type InlineRun, type Mark } from './runs'
import { hasInlineMarkup } from './tokenize'

type Tag = Exclude<Mark, object>
/** How a mark is written that is the nth of its text. */
type Way = (tag: Tag, nth: number) => string

const written =
  (strong: string, em: string): Way =>
  (tag) =>
    tag === 's' ? '~~' : tag === 'strong' ? strong : em

/**
 * Where emphasis of two kinds meets, the asterisks of both run together and can pair otherwise than
 * meant. Then some of it is written with underscores.
 */
const WAYS: readonly [Way, ...Way[]] = [
  written('**', '*'),
  written('**', '_'),
  written('__', '*'),
  (tag, nth) => (nth % 2 === 0 ? written('**', '*') : written('__', '_'))(tag, nth),
  (tag, nth) => (nth % 2 === 1 ? written('**', '*') : written('__', '_'))(tag, nth),
]

/** Writes runs as the source that reads as them again. */
export function writeInline(given: readonly InlineRun[]): string {
  const runs = mergeRuns(withSpaceOutside(mergeRuns(given)))
  const [usual, ...others] = WAYS
  const source = writeRuns(runs, usual)
  if (runs.every(({ marks }) => marks.length === 0)) return source
  const wanted = textWithMarks(runs)
  const isRight = (one: string) => textWithMarks(readRuns(one)) === wanted
  // The usual way is the right one nearly always: a long text is written with each key.
  if (isRight(source)) return source
  const right = others.map((way) => writeRuns(runs, way)).find(isRight)
  if (right !== undefined) return right
  // Nothing of the text may turn into marks or the other way round: rather some italics are lost.
  const upright = runs.map((run) => ({ ...run, marks: run.marks.filter((mark) => mark !== 'em') }))
  return writeRuns(mergeRuns(upright), written('**', '*'))
}

/** Joins two sources. Emphasis that ends one and begins the other becomes one emphasis. */
export const joinInline = (first: string, second: string): string =>
  writeInline([...readRuns(first), ...readRuns(second)])

/** A source as it is written here: the same marks can be written in many ways. */
export const rewriteInline = (source: string): string =>
  hasInlineMarkup(source) ? writeInline(readRuns(source)) : source

const sharedMarks = (a: readonly Mark[], b: readonly Mark[]): readonly Mark[] => {
  const differs = a.findIndex((mark, at) => !sameMark(mark, b[at]))
  return differs < 0 ? a : a.slice(0, differs)
}

const sameMarks = (a: readonly Mark[], b: readonly Mark[]): boolean =>
  a.length === b.length && sharedMarks(a, b).length === a.length

function mergeRuns(runs: readonly InlineRun[]): readonly InlineRun[] {
  const merged: InlineRun[] = []
  for (const run of runs) {
    const last = merged.at(-1)
    if (run.text === '') continue
    if (last && last.kind === run.kind && run.kind !== 'chip' && sameMarks(last.marks, run.marks)) {
      merged[merged.length - 1] = { ...last, text: last.text + run.text }
    } else merged.push(run)
  }
  return merged
}

/** Marks hold only where they stand right beside words: the space at their edges goes outside. */
function withSpaceOutside(runs: readonly InlineRun[]): readonly InlineRun[] {
  const parts = runs.flatMap((run) => {
    if (run.kind !== 'text' || run.marks.length === 0) return [run]
    const words = run.text.trim()
    const start = run.text.length - run.text.trimStart().length
    if (words === '') return [run]
    return [
      { ...run, text: run.text.slice(0, start) },
      { ...run, text: words },
      { ...run, text: run.text.slice(start + words.length) },
    ]
  })
  const isSpace = ({ kind, text }: InlineRun) => kind === 'text' && text.trim() === ''
  const words = parts.filter((part) => !isSpace(part))
  let passed = 0
  return parts.map((run) => {
    if (!isSpace(run)) {
      passed += 1
      return run
    }
    const [before, after] = [words[passed - 1], words[passed]]
    const around = sharedMarks(before?.marks ?? [], after?.marks ?? [])
    // Between two bold words a space is as good as bold, and they stay together.
    const unseen = around.findIndex((mark) => mark !== 'strong' && mark !== 'em')
    const own = sharedMarks(run.marks, around)
    const joined = unseen < 0 ? around : around.slice(0, unseen)
    return { ...run, marks: own.length > joined.length ? own : joined }
  })
}

function contentOf({ kind, text }: InlineRun, escape: (text: string) => string): string {
  if (kind === 'chip') return `{{${text}}}`
  if (kind === 'text') return escape(text)
  // A code span cannot hold its own mark.
  return text
    .split('`')
    .map((part) => (part === '' ? '' : `\`${part}\``))
    .join('\\`')
}

/** Whether there is a link or struck text, or text that reads as one across a change of marks. */
const needsCare = (runs: readonly InlineRun[]): boolean =>
  runs.some(({ marks }) => marks.some((mark) => typeof mark === 'object' || mark === 's')) ||
  (runs.length > 1 &&
    runs
      .map(({ text }) => text)
      .join('')
      .includes(']('))

function writeRuns(runs: readonly InlineRun[], way: Way): string {
  let source = ''
  let count = 0
  let open: readonly Mark[] = []
  let ends: readonly string[] = []
  const goTo = (marks: readonly Mark[]) => {
    const shared = sharedMarks(open, marks).length
    source += ends.slice(shared).toReversed().join('')
    const opened = marks.slice(shared).map((mark) => {
      if (typeof mark === 'object') return ['[', `](${escapeLinkTarget(mark.href)})`] as const
      const delimiter = way(mark, count)
      count += 1
      return [delimiter, delimiter] as const
    })
    source += opened.map(([start]) => start).join('')
    ends = [...ends.slice(0, shared), ...opened.map(([, end]) => end)]
    open = marks
  }
  const escape = needsCare(runs) ? escapeBesideMarks : escapeInlineText
  for (const run of runs) {
    goTo(run.marks)
    source += contentOf(run, escape)
  }
  goTo([])
  return source
}

/** For comparing: what each character carries, in whatever order its marks lie around it. */
function textWithMarks(runs: readonly InlineRun[]): string {
  const targets: string[] = []
  const known = new Map<string, number>()
  /** A long target would stand beside each of its letters. */
  const numberOf = (href: string): number => {
    const number = known.get(href)
    if (number !== undefined) return number
    const target = escapeLinkTarget(href)
    if (!targets.includes(target)) targets.push(target)
    known.set(href, targets.indexOf(target))
    return targets.indexOf(target)
  }
  const named = runs.map(({ kind, text, marks }) => {
    const names = marks.map((mark) =>
      typeof mark === 'object' ? `a ${numberOf(mark.href)}` : mark,
    )
    return { kind, text, names: [...new Set(names)].toSorted().join() }
  })
  const joined: { kind: string; text: string; names: string }[] = []
  for (const run of named) {
    const last = joined.at(-1)
    if (last && last.kind === run.kind && last.names === run.names) last.text += run.text
    else joined.push({ ...run })
  }
  return JSON.stringify([joined, targets])
}
