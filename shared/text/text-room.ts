const isWide = (letter: string): boolean => letter >= '\u2E80'

/** The room that a text takes, in digits. Letters of Chinese, Japanese and Korean are as wide as two. */
export function roomFor(text: string): number {
  let room = 0
  for (const letter of text) room += isWide(letter) ? 2 : 1
  return room
}

/** The beginning of a text that fits into so much room. */
export function fitting(text: string, room: number): string {
  let left = room
  let end = 0
  for (const letter of text) {
    left -= isWide(letter) ? 2 : 1
    if (left < 0) break
    end += letter.length
  }
  return text.slice(0, end)
}
