/**
 * Whole sentences by their English words, for what others say in English. A name in braces stands for
 * what changes: `{why}` and `{reason}` for anything that was said, the others for names and figures.
 */
export type Phrases = Readonly<Record<string, string>>

/** Gives a sentence in another language. Nothing for one that is not in the book. */
export type PhraseBook = (english: string) => string | undefined

interface Pattern {
  readonly match: RegExp
  readonly said: string
}

const PLACE = /{(\w+)}/g

/** A name can hold a full stop, but no end of a sentence: more would fit than is meant. */
const NAME = String.raw`(?:[^.!?\n]|[.!?](?=[^\s]))+`
const SENTENCES = String.raw`[^]+`

const placeOf = (name: string): string =>
  `(?<${name}>${name === 'why' || name === 'reason' ? SENTENCES : NAME})`

/** What people and their agents have named. A branch "Done" is no word of ours. */
const GIVEN = new Set('name names branch base file files path folder account person'.split(' '))

/** The one with the most words of its own first: it says the most. */
const patternsOf = (phrases: Phrases): readonly Pattern[] =>
  Object.entries(phrases)
    .filter(([english]) => english.search(PLACE) >= 0)
    .toSorted(([one], [other]) => other.replace(PLACE, '').length - one.replace(PLACE, '').length)
    .map(([english, said]) => {
      const source = english
        .split(PLACE)
        .map((part, at) =>
          at % 2 === 1 ? placeOf(part) : part.replaceAll(/[$()*+.?[\\\]^{|}]/g, '\\$&'),
        )
      return { match: new RegExp(`^${source.join('')}$`, 'u'), said }
    })

/** Nobody means a sentence with more than this, and looking for one would take long. */
const LONGEST = 1000

export function openPhraseBook(phrases: Phrases): PhraseBook {
  let patterns: readonly Pattern[] | undefined
  const find: PhraseBook = (english) => {
    if (Object.hasOwn(phrases, english)) return phrases[english]
    if (english.length > LONGEST) return undefined
    patterns ??= patternsOf(phrases)
    for (const { match, said } of patterns) {
      const places = match.exec(english)?.groups
      if (!places) continue
      return said.replaceAll(PLACE, (_, name: string) => {
        const value = places[name] ?? ''
        return GIVEN.has(name) ? value : (find(value) ?? value)
      })
    }
    return undefined
  }
  return find
}
