const BULLETS: Readonly<Record<string, string>> = {
  '\uF0A7': '▪',
  '\uF06E': '■',
  '\uF071': '❑',
  '\uF0A8': '◻',
  '\uF0D8': '➢',
  '\uF0E0': '→',
  '\uF0E8': '➔',
  '\uF0FC': '✓',
  '\uF06F': '☐',
  '\uF0FD': '☒',
  '\uF0FE': '☑',
  '\uF076': '❖',
  '\uF02D': '–',
}

/** Old symbol fonts have their signs in places of their own, which mean nothing without them. */
export const withoutSymbolFonts = (text: string): string =>
  text.replaceAll(/[\uF020-\uF0FF]/g, (sign) => BULLETS[sign] ?? '•')

/**
 * A sign that a text names by its font and its place there. Empty where it is of a font that is not known here.
 * @param place as a hexadecimal number
 */
export function symbolText(font: string, place: string): string {
  const code = Number.parseInt(place, 16)
  const isKnown = /wingdings/i.test(font) && !Number.isNaN(code)
  return isKnown ? withoutSymbolFonts(String.fromCharCode(code | 0xf000)) : ''
}
