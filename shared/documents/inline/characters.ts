/** How the marks of emphasis see the characters beside them. */
export type CharacterClass = 'space' | 'punctuation' | 'other'

const SPACE = /[ \t\n\f\r\u00A0\u1680\u2000-\u200A\u202F\u205F\u3000]/
const PUNCTUATION = /[\p{P}\p{S}]/u

function classOf(character: string | undefined): CharacterClass {
  if (character === undefined || SPACE.test(character)) return 'space'
  return PUNCTUATION.test(character) ? 'punctuation' : 'other'
}

export const classAt = (text: string, at: number): CharacterClass => {
  const point = text.codePointAt(at)
  return classOf(point === undefined ? undefined : String.fromCodePoint(point))
}

const isLowSurrogate = (unit: number): boolean => unit >= 0xdc_00 && unit <= 0xdf_ff

export function classBefore(text: string, at: number): CharacterClass {
  if (at === 0) return 'space'
  const isPair = at > 1 && isLowSurrogate(text.charCodeAt(at - 1))
  return classAt(text, isPair ? at - 2 : at - 1)
}
