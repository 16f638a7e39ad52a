const SERIF =
  /times|serif(?!.*sans)|cambria|georgia|garamond|palatino|antiqua|bookman|century(?! gothic)|constantia|didot|bodoni|baskerville|minion|mincho|song|ming|batang|roman|caladea|明朝|宋体/i
const SANS = /sans|gothic|ゴシック/i
const MONOSPACE = /courier|consolas|mono(?!type)|menlo|typewriter|fixed/i

/** Free fonts with the same widths as those that only office programs bring along. */
const TWINS: Readonly<Record<string, string>> = {
  Calibri: 'Carlito',
  Cambria: 'Caladea',
  Arial: 'Liberation Sans',
  'Times New Roman': 'Liberation Serif',
  'Courier New': 'Liberation Mono',
}

/** A font's name with what stands in for it where it is not installed, as a style sheet lists them. */
export function fontStack(name: string): string {
  const plain = name.replaceAll(/['"<>&;{}\\]/g, '').trim()
  const kind = MONOSPACE.test(plain)
    ? 'monospace'
    : SERIF.test(plain) && !SANS.test(plain)
      ? 'serif'
      : 'sans-serif'
  const twin = TWINS[plain]
  return [`'${plain}'`, ...(twin ? [`'${twin}'`] : []), kind].join()
}
