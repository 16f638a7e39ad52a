import type { ModelMessage } from './model'
import type { Seen } from './pictures'

/** What a picture takes of the room, in characters. */
const PICTURE = 6000
/** With the sentence that stands in the gap. */
export const SHORTEST = 800

export const lengthOfWords = (said: readonly Seen[]): number =>
  said.reduce((sum, { text, images = [] }) => sum + text.length + images.length * PICTURE, 0)

/** Of all that is sent with them, but for what pictures hold. */
export function lengthOfMessages(messages: readonly ModelMessage[]): number {
  let pictures = 0
  const written = JSON.stringify(messages, (name, value: unknown) => {
    if (name !== 'images' || !Array.isArray(value)) return value
    pictures += value.length
    return []
  })
  return written.length + pictures * PICTURE
}

/** An answer needs room as well. */
const SHARE_FOR_THE_QUESTION = 0.75

/**
 * By how many characters a request is too long. Most refusals name what was asked and what fits.
 * @param fixed how much of it can't be left out
 */
export function excessIn(refusal: string, fixed: number, rest: number): number {
  const numbers = [...refusal.matchAll(/\d[\d,]{3,}/g)].map(([text]) =>
    Number(text.replaceAll(',', '')),
  )
  const asked = Math.max(...numbers)
  const fits = Math.max(...numbers.filter((number) => number < asked))
  return fits > 0 ? (fixed + rest) * (1 - (fits * SHARE_FOR_THE_QUESTION) / asked) : rest / 2
}

export function withoutMiddle(text: string, most: number): string {
  if (text.length <= Math.max(SHORTEST, most)) return text
  const half = Math.max(SHORTEST / 4, Math.floor(most / 2) - 100)
  const gap = `[${text.length - 2 * half} characters are left out here: they were too many for you.]`
  return `${text.slice(0, half)}\n\n${gap}\n\n${text.slice(-half)}`
}
