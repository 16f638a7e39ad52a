import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SUPPORTED_LOCALES } from './locales'
import { openPhraseBook, type Phrases } from './phrases'

const book = openPhraseBook({
  'Could not connect {name}.': '{name} konnte nicht verbunden werden.',
  'Cannot connect: {why}': 'Keine Verbindung: {why}',
  'The server is away.': 'Der Server ist weg.',
  '{who} is away.': '{who} ist weg.',
  'Connect {name}': '{name} verbinden',
})

test.each([
  ['The server is away.', 'Der Server ist weg.'],
  ['db.example.com is away.', 'db.example.com ist weg.'],
  ['Could not connect $& (2).', '$& (2) konnte nicht verbunden werden.'],
  ['Cannot connect: The server is away.', 'Keine Verbindung: Der Server ist weg.'],
  ['Cannot connect: no route. Sorry!', 'Keine Verbindung: no route. Sorry!'],
  ['Connect your account first. Then go on.', undefined],
  ['toString', undefined],
  [`Cannot connect: ${'far '.repeat(5000)}`, undefined],
])('%j reads %j', (english, said) => expect(book(english)).toBe(said))

const placesIn = (text: string) => (text.match(/{\w+}/g) ?? []).toSorted().join()

test.each(['shared/i18n/phrases', 'local-server/phrases'])(
  '%s says the same in all languages',
  (path) => {
    const folder = join(import.meta.dirname, '../..', path)
    const books = readdirSync(folder).map((file) => {
      const phrases: Phrases = JSON.parse(readFileSync(join(folder, file), 'utf8'))
      return { language: file.replace('.json', ''), phrases }
    })
    expect(books.map(({ language }) => language).toSorted()).toEqual(
      SUPPORTED_LOCALES.filter((locale) => locale !== 'en').toSorted(),
    )
    for (const { phrases } of books) {
      expect(Object.keys(phrases)).toEqual(Object.keys(books[0]?.phrases ?? {}))
      // A translation may leave out what only repeats the English words.
      const added = Object.entries(phrases).filter(([english, said]) =>
        placesIn(said)
          .split(',')
          .some((place) => !placesIn(english).includes(place)),
      )
      expect(added).toEqual([])
    }
  },
)
