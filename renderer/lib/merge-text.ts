import { shortestChanges } from './shortest-changes'

/** A stretch of the old text that gave way to another one. */
interface Splice {
  readonly start: number
  readonly end: number
  readonly added: string
}

const LETTER = /[\p{L}\p{N}]/u
const WORDS = /[\p{L}\p{N}]+|\s+|(.)\1*/gsu

/** Beyond this many pairs of words, only those between pieces that stayed the same are compared. */
const MOST_PAIRS = 4_000_000

/** How many of the first, or of the last, items two lists share. */
function sharedEnds<Item>(a: ArrayLike<Item>, b: ArrayLike<Item>): readonly [number, number] {
  const most = Math.min(a.length, b.length)
  let head = 0
  while (head < most && a[head] === b[head]) head += 1
  let tail = 0
  while (tail < most - head && a[a.length - 1 - tail] === b[b.length - 1 - tail]) tail += 1
  return [head, tail]
}

/** A word that only grew or shrank at an end was changed there; any other gave way as a whole. */
function narrowed(before: string, splice: Splice): Splice {
  const { start, end, added } = splice
  const old = before.slice(start, end)
  const length = Math.min(old.length, added.length)
  if (/\s/.test(old + added)) return splice
  if (old.slice(0, length) === added.slice(0, length)) {
    return { start: start + length, end, added: added.slice(length) }
  }
  if (old.slice(old.length - length) !== added.slice(added.length - length)) return splice
  return { start, end: end - length, added: added.slice(0, added.length - length) }
}

/** Words are what a text is known by; spaces and full stops stand everywhere. */
const weightOf = (word: string | undefined): number => {
  if (LETTER.test(word ?? '')) return 100
  return word?.trim() ? 2 : 1
}

/** How much the rests of both lists have in common, from each pair of places on. */
function commonWeights(a: readonly string[], b: readonly string[]): readonly Uint32Array[] {
  const weights = Array.from({ length: a.length + 1 }, () => new Uint32Array(b.length + 1))
  for (let i = a.length - 1; i >= 0; i -= 1) {
    const [row, below] = [weights[i], weights[i + 1]]
    if (!row || !below) continue
    for (let j = b.length - 1; j >= 0; j -= 1) {
      const skipped = Math.max(below[j] ?? 0, row[j + 1] ?? 0)
      row[j] = a[i] === b[j] ? (below[j + 1] ?? 0) + weightOf(a[i]) : skipped
    }
  }
  return weights
}

const lengthOf = (words: readonly string[]): number => words.join('').length

/** A text cut into pieces, which make it up again. */
type Cut = (text: string) => readonly string[]

const wordsOf: Cut = (text) => text.match(WORDS) ?? []
const sentencesOf: Cut = (text) => text.split(/(?<=[\n.!?。！？])/)

/** What gave way to what between these words, with as much as possible of the text kept. */
function closestChanges(old: readonly string[], now: readonly string[]): readonly Splice[] {
  const before = old.join('')
  const weights = commonWeights(old, now)
  const splices: Splice[] = []
  let at = 0
  let open: Splice | null = null
  const close = () => {
    if (open) splices.push(narrowed(before, open))
    open = null
  }
  for (let i = 0, j = 0; i < old.length || j < now.length;) {
    const [was = '', is = ''] = [old[i], now[j]]
    if (i < old.length && j < now.length && was === is) {
      close()
      at += was.length
      i += 1
      j += 1
      continue
    }
    const current: Splice = open ?? { start: at, end: at, added: '' }
    const removes = j >= now.length || (weights[i + 1]?.[j] ?? 0) >= (weights[i]?.[j + 1] ?? 0)
    if (i < old.length && removes) {
      at += was.length
      open = { ...current, end: at }
      i += 1
    } else {
      open = { ...current, added: current.added + is }
      j += 1
    }
  }
  close()
  return splices
}

/** The pieces that gave way to others, or all of the text where hardly anything is left of it. */
function roughChanges(before: string, after: string, cut: Cut): readonly Splice[] {
  const old = cut(before)
  const changes = shortestChanges(old, cut(after))
  if (!changes) return [{ start: 0, end: before.length, added: after }]
  const places = [0]
  for (const piece of old) places.push((places.at(-1) ?? 0) + piece.length)
  return changes.map(({ start, end, added }) => ({
    start: places[start] ?? 0,
    end: places[end] ?? before.length,
    added: added.join(''),
  }))
}

const shifted = (splices: readonly Splice[], by: number): readonly Splice[] =>
  splices.map((splice) => ({ ...splice, start: splice.start + by, end: splice.end + by }))

/**
 * What was done to a text, word by word.
 * @param cuts how a text too long for that is taken apart first, so that what stayed the same is found
 */
function changesOf(
  before: string,
  after: string,
  [cut, ...finer]: readonly Cut[] = [sentencesOf, wordsOf],
): readonly Splice[] {
  const [oldWords, newWords] = [wordsOf(before), wordsOf(after)]
  const [head, tail] = sharedEnds(oldWords, newWords)
  const old = oldWords.slice(head, oldWords.length - tail)
  const now = newWords.slice(head, newWords.length - tail)
  const start = lengthOf(oldWords.slice(0, head))
  if (old.length * now.length <= MOST_PAIRS) return shifted(closestChanges(old, now), start)
  const [was, is] = [old.join(''), now.join('')]
  if (!cut) return [{ start, end: start + was.length, added: is }]
  const changes = roughChanges(was, is, cut).flatMap((rough) =>
    shifted(changesOf(was.slice(rough.start, rough.end), rough.added, finer), rough.start),
  )
  return shifted(changes, start)
}

/** So much of the same can hardly have been written twice. */
const TELLING_LENGTH = 3

/** Whether a text stands in another one as words of its own: "cat" doesn't stand in "category". */
function standsIn(text: string, other: string): boolean {
  const isPart = (one: string | undefined, next: string | undefined) =>
    LETTER.test(one ?? '') && LETTER.test(next ?? '')
  for (let at = other.indexOf(text); at >= 0; at = other.indexOf(text, at + 1)) {
    const end = at + text.length
    if (!isPart(other[at - 1], text[0]) && !isPart(text.at(-1), other[end])) return true
  }
  return false
}

/** Whether one text brings another along: then both come from the same hand. */
const isWithin = (text: string, other: string): boolean =>
  text === other || (text.trim().length >= TELLING_LENGTH && standsIn(text.trim(), other))

/**
 * A line goes with the line end before it or with the one behind it, which is the same to whoever reads it. Two
 * hands that took it away must not take both.
 */
const withoutChoice = (before: string, splices: readonly Splice[]): readonly Splice[] =>
  splices.map((splice, at) => {
    const { start, end, added } = splice
    if (added !== '') return splice
    const least = splices[at - 1]?.end ?? 0
    const isInWord = (place: number) =>
      LETTER.test(before[place - 1] ?? '') && LETTER.test(before[place] ?? '')
    let first = start
    for (let by = 1; start - by >= least && before[start - by] === before[end - by]; by += 1) {
      if (!isInWord(start - by)) first = start - by
    }
    return { start: first, end: end - start + first, added }
  })

interface Hands {
  readonly theirs: readonly Splice[]
  readonly mine: readonly Splice[]
  /** Whose deletions count. */
  readonly gone: readonly Splice[]
}

function layTogether(before: string, { theirs, mine, gone }: Hands): string {
  const cuts = [...theirs, ...mine].flatMap(({ start, end }) => [start, end])
  const places = [...new Set([0, ...cuts, before.length])].toSorted((a, b) => a - b)
  const addedAt = (changes: readonly Splice[], place: number) =>
    changes
      .filter(({ start }) => start === place)
      .map(({ added }) => added)
      .join('')
  const isGone = (place: number) => gone.some(({ start, end }) => start <= place && place < end)
  return places
    .map((place, at) => {
      const [first, second] = [addedAt(theirs, place), addedAt(mine, place)]
      const isReplaced = isGone(place)
      const kept = isReplaced ? '' : before.slice(place, places[at + 1] ?? place)
      if (isWithin(second, first)) return first + kept
      // Who goes on with a line comes before who begins the next one.
      if (first.startsWith('\n') && !second.startsWith('\n')) return second + first + kept
      // Two words for one that is gone are no new word.
      const isPair = isReplaced && LETTER.test(first.at(-1) ?? '') && LETTER.test(second[0] ?? '')
      return first + (isPair ? ' ' : '') + second + kept
    })
    .join('')
}

/**
 * Joins what two hands made of one text. Whatever either of them wrote stays, and what either took
 * away is gone. The same change by both counts once.
 */
export function mergeText(before: string, theirs: string, mine: string): string {
  if (before === theirs || theirs === mine) return mine
  if (before === mine) return theirs
  const changesBy = (text: string) => withoutChoice(before, changesOf(before, text))
  const hands = { theirs: changesBy(theirs), mine: changesBy(mine) }
  return layTogether(before, { ...hands, gone: [...hands.theirs, ...hands.mine] })
}

/**
 * Brings what was written over back into a text. What it lacks of the text now may only be what its
 * author had not seen, and is no deletion.
 */
export function addText(seen: string, now: string, overwritten: string): string {
  const hands = { theirs: changesOf(seen, overwritten), mine: changesOf(seen, now) }
  const isMissing = ({ added }: Splice) => added === '' || !isWithin(added, now)
  return layTogether(seen, { ...hands, theirs: hands.theirs.filter(isMissing), gone: hands.mine })
}

type Selected = readonly [from: number, to: number]

/**
 * Where a caret, or both ends of what is selected, belong after their text was changed around them. What was
 * added at the very place comes behind a caret, and is not selected.
 */
export function movedSelection(before: string, after: string, [from, to]: Selected): Selected {
  const changes = changesOf(before, after)
  const moved = (offset: number, other: number) =>
    changes
      .filter(({ start, end }) => start < offset || (offset < other && end === offset))
      .reduce(
        (at, { start, end, added }) => at + added.length - Math.min(end, offset) + start,
        offset,
      )
  return [moved(from, to), moved(to, from)]
}
