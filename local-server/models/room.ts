import type { Image, ModelMessage } from './model'
import { hasPictures, withoutPictures } from './pictures'

/** What a person or a model said, up to the question that is to be answered. */
export interface Words {
  readonly role: 'user' | 'assistant'
  readonly text: string
  readonly images: readonly Image[]
  /** The names of those that came with it. */
  readonly files?: readonly string[]
}

/** What a picture takes of the room, in characters. */
const PICTURE = 6000
/** With the sentence that stands in the gap. */
export const SHORTEST = 800

const filesIn = (said: readonly Words[]) => said.flatMap(({ files = [] }) => files)

/** What a model should know of that which was left out. */
export function toldOfRest(all: readonly Words[], said: readonly Words[]): string {
  if (said.length === all.length) return ''
  const known = filesIn(said)
  const gone = filesIn(all).filter((name) => !known.includes(name))
  return [
    'The beginning of this conversation is left out: it was too long for you.',
    ...(gone.length > 0 ? [`Files came with it that you can still read: ${gone.join(', ')}`] : []),
  ].join(' ')
}

export const lengthOfWords = (said: readonly Pick<Words, 'text' | 'images'>[]): number =>
  said.reduce((sum, { text, images }) => sum + text.length + images.length * PICTURE, 0)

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

/** A way to make a talk shorter by about so many characters. Null where it is of no use. */
export type Way<Talk> = (talk: Talk, over: number) => Talk | null

/** Leaves out one thing after the other, by the first way that still works, until enough has gone. Null where none does. */
export function leaveOut<Talk>(
  talk: Talk,
  excess: number,
  ways: readonly Way<Talk>[],
  lengthOf: (talk: Talk) => number,
): Talk | null {
  const goal = lengthOf(talk) - excess
  let smaller = talk
  for (let over = excess; over > 0; over = lengthOf(smaller) - goal) {
    const next = ways.reduce<Talk | null>((found, way) => found ?? way(smaller, over), null)
    if (!next) break
    smaller = next
  }
  return smaller === talk ? null : smaller
}

/** Goes with its answers. The newest files stay while there is enough else: what comes next is mostly about them. */
export function withoutFirstQuestion<One extends Words>(
  said: readonly One[],
  over: number,
): readonly One[] | null {
  const [second, third] = said.flatMap(({ role }, at) => (role === 'user' && at > 0 ? [at] : []))
  if (second === undefined) return null
  const isNeeded = said.findLastIndex((one) => filesIn([one]).length > 0) === 0
  const others = said.slice(
    second,
    said.findLastIndex(({ role }) => role === 'user'),
  )
  return isNeeded && lengthOfWords(others) >= over
    ? [...said.slice(0, second), ...said.slice(third)]
    : said.slice(second)
}

export function withShorterQuestion<One extends Words>(
  said: readonly One[],
  over: number,
): readonly One[] | null {
  const last = said.at(-1)
  if (!last) return null
  const { text } = last
  if (text.length > SHORTEST) {
    return [...said.slice(0, -1), { ...last, text: withoutMiddle(text, text.length - over) }]
  }
  return hasPictures(last) ? [...said.slice(0, -1), withoutPictures(last)] : null
}

/** The longest ones give way. */
export function withShorterResults(
  messages: readonly ModelMessage[],
  over: number,
): readonly ModelMessage[] | null {
  const results = messages.flatMap((one) => (one.role === 'tool' ? one.results : []))
  const longest = Math.max(0, ...results.map(({ text }) => text.length))
  return longest > SHORTEST
    ? messages.map((one) => withResults(one, (text) => withoutMiddle(text, longest - over)))
    : null
}

export const withResults = (
  message: ModelMessage,
  change: (text: string) => string,
): ModelMessage =>
  message.role === 'tool'
    ? { ...message, results: message.results.map((one) => ({ ...one, text: change(one.text) })) }
    : message

export function withoutMiddle(text: string, most: number): string {
  if (text.length <= Math.max(SHORTEST, most)) return text
  const half = Math.max(SHORTEST / 4, Math.floor(most / 2) - 100)
  const gap = `[${text.length - 2 * half} characters are left out here: they were too many for you.]`
  return `${text.slice(0, half)}\n\n${gap}\n\n${text.slice(-half)}`
}
