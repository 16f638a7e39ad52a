const ROMAN: readonly (readonly [number, string])[] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
]
const HIGHEST_ROMAN = 4000
const LETTERS = 26

function roman(number: number): string {
  let rest = number
  let text = ''
  for (const [value, sign] of ROMAN) {
    text += sign.repeat(Math.floor(rest / value))
    rest %= value
  }
  return text
}

/** After z come aa, bb and on. */
const letters = (number: number): string =>
  String.fromCodePoint(97 + ((number - 1) % LETTERS)).repeat(Math.ceil(number / LETTERS))

/** The number of an item as its list writes it, by the names that office programs have for that. */
export function numberText(number: number, format: string): string {
  if (number < 1 || number >= HIGHEST_ROMAN) return String(number)
  switch (format) {
    case 'a':
    case 'lowerLetter':
      return letters(number)
    case 'A':
    case 'upperLetter':
      return letters(number).toUpperCase()
    case 'i':
    case 'lowerRoman':
      return roman(number)
    case 'I':
    case 'upperRoman':
      return roman(number).toUpperCase()
    case 'decimalZero':
      return String(number).padStart(2, '0')
    default:
      return String(number)
  }
}
