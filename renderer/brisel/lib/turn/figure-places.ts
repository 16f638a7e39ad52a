/**
 * Finds a figure again in a text that was reshaped since it was recorded. A figure counts only where
 * it stands alone: the 12 of 2012 is none, and neither is the 20 of ABC-20.
 */
export interface Span {
  readonly start: number
  readonly end: number
}
export interface FigureSpan extends Span {
  readonly text: string
}

const LETTER_OR_DIGIT = /^[\p{L}\p{N}]$/u
const DIGIT = /^[0-9]$/
/** A number at the end of a text, with its currency and its magnitude: "US$5", "1.2bn". */
const NUMBER_AT_END = /(?:[A-Z]{0,3}[$€£])?[0-9][0-9.,]*(?:bn|MM|mn|mln|k|K|M|B)?$/
const LONGEST_NUMBER = 64

/** The whole character that ends before a position, which may take two units. */
const characterBefore = (text: string, at: number): string => {
  const unit = text.charCodeAt(at - 1)
  const isSecondHalf = unit >= 0xdc00 && unit <= 0xdfff
  return text.slice(Math.max(0, at - (isSecondHalf ? 2 : 1)), at)
}
const characterAt = (text: string, at: number): string => {
  const code = text.codePointAt(at)
  return code === undefined ? '' : String.fromCodePoint(code)
}

/**
 * Whether a span stands alone. Emphasis marks around it do not count, and in a range such as 10-20
 * both ends do.
 */
function isCleanToken(text: string, start: number, length: number, mayEndRange = true): boolean {
  let left = start
  while (text[left - 1] === '_') left -= 1
  let right = start + length
  while (text[right] === '_') right += 1

  const before = characterBefore(text, left)
  if (before === '.' || LETTER_OR_DIGIT.test(before)) return false
  if (before === '-' && LETTER_OR_DIGIT.test(characterBefore(text, left - 1))) {
    if (left !== start || !mayEndRange || !numberEndsAt(text, left - 1)) return false
  }
  const after = characterAt(text, right)
  if (LETTER_OR_DIGIT.test(after)) return false
  return !(after === '.' && DIGIT.test(text.charAt(right + 1)))
}

function numberEndsAt(text: string, end: number): boolean {
  const number = NUMBER_AT_END.exec(text.slice(Math.max(0, end - LONGEST_NUMBER), end))?.[0]
  return number !== undefined && isCleanToken(text, end - number.length, number.length, false)
}

/** Nor may it be a part of a number written with commas, such as the 234 of 1,234,567. */
function isWholeNumber(text: string, start: number, length: number): boolean {
  const end = start + length
  if (text[start - 1] === ',' && DIGIT.test(text.charAt(start - 2))) return false
  if (text[end] === ',' && DIGIT.test(text.charAt(end + 1))) return false
  return isCleanToken(text, start, length)
}

/** Every place of a text within another, overlapping ones too. */
function* placesOf(needle: string, text: string): Generator<number> {
  if (needle === '') return
  for (let at = text.indexOf(needle); at !== -1; at = text.indexOf(needle, at + 1)) yield at
}

export type FindPlaces = (needle: string) => readonly number[]

/** Answers where a figure stands alone in a text, and searches for each only once. */
export function occurrenceFinder(text: string): FindPlaces {
  const known = new Map<string, readonly number[]>()
  return (needle) => {
    const found =
      known.get(needle) ??
      [...placesOf(needle, text)].filter((at) => isCleanToken(text, at, needle.length))
    known.set(needle, found)
    return found
  }
}

/**
 * The place in `answer` of a figure that was recorded in `reference`: the same one in order among
 * its equals. Null where the two texts do not agree on how many there are.
 */
export function placeFigureExactly(
  reference: string,
  answer: string,
  figure: FigureSpan,
  findInReference: FindPlaces = occurrenceFinder(reference),
  findInAnswer: FindPlaces = occurrenceFinder(answer),
): Span | null {
  const { start, end, text } = figure
  if (end - start !== text.length || !reference.startsWith(text, start)) return null
  if (reference === answer) {
    return isCleanToken(answer, start, text.length) ? { start, end } : null
  }
  const places = findInReference(text)
  const rank = places.indexOf(start)
  const targets = findInAnswer(text)
  const target = targets[rank]
  if (target === undefined || targets.length !== places.length) return null
  return { start: target, end: target + text.length }
}

/** The figure's own place if it still holds it, else the nearest other one that is accepted. */
export function nearestCleanMatch(
  text: string,
  figure: FigureSpan,
  accepts: (start: number, end: number) => boolean = () => true,
): Span | null {
  const { start, end, text: needle } = figure
  const { length } = needle
  const isUnmoved = end - start === length && length > 0 && text.startsWith(needle, start)
  if (isUnmoved && isCleanToken(text, start, length) && accepts(start, end)) return { start, end }

  let nearest: number | null = null
  for (const at of placesOf(needle, text)) {
    const isNearer = nearest === null || Math.abs(at - start) < Math.abs(nearest - start)
    if (isNearer && isWholeNumber(text, at, length) && accepts(at, at + length)) nearest = at
  }
  return nearest === null ? null : { start: nearest, end: nearest + length }
}
