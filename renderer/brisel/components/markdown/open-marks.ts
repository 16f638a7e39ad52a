/** While an answer comes, the signs of what has not come to its end would show for a moment. */

const FENCE_LINES = /^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?(?:`{3,}|~{3,})/gm
const ENDS_WITH_FENCE = /(?:(?<!`)`{3,}|(?<!~)~{3,})$/
const OPEN_LINK = /!?\[([^[\]]*)\]\([^()]*$/

/** Of an image nothing can be seen yet. */
const cutLink = (line: string): string =>
  line.replace(OPEN_LINK, (link, words: string) => (link.startsWith('!') ? '' : words))

function closeCode(line: string): string {
  // A fence begins.
  if (/^\s*``$/.test(line)) return ''
  const pieces = line.split('`')
  if (pieces.length % 2 === 1) return line
  return pieces.at(-1) === '' ? line.slice(0, -1) : `${line}\``
}

const WHOLE_EMPHASIS = /(?<![\w*\\])\*[^\s*][^*]*(?<!\s)\*(?!\*)/g
const OPEN_EMPHASIS = /(?<![\w*\\])\*[^\s*][^*]*$/
const ONLY_BEGUN = /(?<=\S\s+)\*$/
const blank = (whole: string): string => ' '.repeat(whole.length)

function closeEmphasis(line: string): string {
  const words = line.replaceAll(/`[^`]*`/g, blank).replaceAll(WHOLE_EMPHASIS, blank)
  const signs = [...words.matchAll(/\*\*/g)]
  const open = signs.at(-1)?.index
  if (signs.length % 2 === 0 || open === undefined) {
    return OPEN_EMPHASIS.test(words) ? `${line.trimEnd()}*` : line.replace(ONLY_BEGUN, '')
  }
  if (line.slice(open + 2).trim() === '') return line.slice(0, open)
  // 2**3 is a power.
  const isPower = /[a-z\d]/i.test(words.charAt(open - 1))
  return isPower ? line : `${line.trimEnd().replace(/\*$/, '')}**`
}

/** Ends what is open in the last line of a text that grows. */
export function closeOpenMarks(text: string): string {
  const isInFence = (text.match(FENCE_LINES) ?? []).length % 2 === 1
  if (isInFence || ENDS_WITH_FENCE.test(text)) return text
  const start = text.lastIndexOf('\n') + 1
  return text.slice(0, start) + closeEmphasis(cutLink(closeCode(text.slice(start))))
}
