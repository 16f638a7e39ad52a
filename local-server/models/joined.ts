/** What a model is told whose answer was cut off. */
export const GO_ON =
  'Your answer was cut off. Go on exactly where it stopped, without repeating anything.'

const LONGEST_OVERLAP = 400
/** Shorter ones, such as two closing tags, may be meant. */
const SHORTEST_OVERLAP = 24
/** A line that broke off is known by less. */
const SHORTEST_LINE = 3
const ITEM = /^(?:[-*+]|\d+[.)]) ?$/
/** Servers take off the line's end that comes before it. */
const NEW_LINE = /^(?:[-*+]|\d+[.)]|#{1,6}) /

/** Half of a mark of two signs, such as that which ends strong words. */
const HALF_MARK = /^#+$|^[^*]*(?:\*[^*]*\*[^*]*)*\*$/

/** Parts of two words are enough, and as much where words have no blanks. */
const TWO_WORDS = /^(?=.{6}) ?\p{L}+[^\p{L}\n<>]+\p{L}/u
const HAS_NO_BLANKS = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{4}/u
const BROKEN_WORD = /(?<!\p{L})\p{L}{3,}$/u
/** What some put before the words that they go on from. */
const LEAD = /^\s*(?:\.{3}|…|\n)\s*/

/** A text that was cut off and went on. Models like to begin with the last words once more, or with all of it. */
export function joined(begun: string, rest: string): string {
  for (const text of [rest, rest.replace(LEAD, '')]) {
    if (begun.length >= SHORTEST_OVERLAP && text.startsWith(begun.slice(0, LONGEST_OVERLAP)))
      return text
    const length = lengthOfOverlap(begun, text)
    if (length > 0) return begun + text.slice(length)
  }
  const line = begun.slice(begun.lastIndexOf('\n') + 1).trimStart()
  const [, blank = '', next = ''] = /^(\s*)([^]*)$/.exec(rest) ?? []
  const isItem = ITEM.test(line) && next.startsWith(`${line.trim()} `)
  const isAnew = next.startsWith(line) && isBegunAnew(line, blank, next[line.length])
  if (isItem || isAnew) return begun + rest.slice(blank.length + line.length)
  const isHalfMark = rest[0] === line.at(-1) && HALF_MARK.test(line.replace(/^\* /, ''))
  const isNewLine = /[^\s\d]$/.test(begun) && NEW_LINE.test(rest) && !isHalfMark
  return begun + (isNewLine ? '\n' : '') + rest
}

/** A page can well have the same closing tag in its next line, and a list the same figures. */
function isBegunAnew(line: string, blank: string, sign = '\n'): boolean {
  const words = line.replaceAll(/<[^<>]*>/g, '')
  const hasBrokenOff = sign !== '\n' && !blank.includes('\n')
  const isLong = line.length >= SHORTEST_LINE
  return isLong && (/\p{L}[^\p{L}]+\p{L}/u.test(words) || (hasBrokenOff && /\p{L}/u.test(words)))
}

function lengthOfOverlap(begun: string, rest: string): number {
  for (let length = Math.min(LONGEST_OVERLAP, rest.length); length > 0; length -= 1) {
    const again = rest.slice(0, length)
    if (!begun.endsWith(again)) continue
    if (length >= SHORTEST_OVERLAP || TWO_WORDS.test(again) || HAS_NO_BLANKS.test(again))
      return length
  }
  const [word = ''] = BROKEN_WORD.exec(begun) ?? []
  return word !== '' && /^\p{L}/u.test(rest.slice(word.length)) && rest.startsWith(word)
    ? word.length
    : 0
}

/** Some models give their whole answer once more after each tool. */
export function saysAgain(later: string, text: string): boolean {
  const lines = text.split('\n').filter((line) => line.trim() !== '')
  return lines.filter((line) => later.includes(line.trim())).length * 2 > lines.length
}
