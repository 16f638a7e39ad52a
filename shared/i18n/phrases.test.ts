/*
 * Tests the phrase book on a small scale and on the real data. The table runs `openPhraseBook`
 * over a few German sentences. The other tests read the JSON books from disk: the languages must
 * have the same sentences in the same order, with no placeholder that the English lacks, and each
 * English sentence must still occur in the sources of the programs or in `SAID_BY_OTHERS`.
 * Rewording a sentence in a program can therefore fail here until the books follow.
 */
import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SUPPORTED_LOCALES } from './locales'
import { openPhraseBook, type Phrases } from './phrases'

/**
 * `Done` is an entry so that a thing named "Done" can be tried against it: `{name}` is put in as
 * given, while `{who}` is looked up again.
 */
const book = openPhraseBook({
  'Could not connect {name}.': '{name} konnte nicht verbunden werden.',
  'Cannot connect: {why}': 'Keine Verbindung: {why}',
  'The server is away.': 'Der Server ist weg.',
  '{who} is away.': '{who} ist weg.',
  'Connect {name}': '{name} verbinden',
  Done: 'Erledigt',
  'Your model server': 'Ihr Modellserver',
})

// A dot with no space after it may stand in a name, as in `db.example.com`, but "first. Then" ends
// one, so that row finds nothing. `$&` must come out unchanged, and `toString` must not be found
// on the prototype. The last text has over 20,000 characters and is refused by its length.
test.each([
  ['The server is away.', 'Der Server ist weg.'],
  ['db.example.com is away.', 'db.example.com ist weg.'],
  ['Could not connect $& (2).', '$& (2) konnte nicht verbunden werden.'],
  ['Could not connect Done.', 'Done konnte nicht verbunden werden.'],
  ['Your model server is away.', 'Ihr Modellserver ist weg.'],
  ['Cannot connect: The server is away.', 'Keine Verbindung: Der Server ist weg.'],
  ['Cannot connect: no route. Sorry!', 'Keine Verbindung: no route. Sorry!'],
  ['Connect your account first. Then go on.', undefined],
  ['toString', undefined],
  [`Cannot connect: ${'far '.repeat(5000)}`, undefined],
])('%j reads %j', (english, said) => expect(book(english)).toBe(said))

const placesIn = (text: string): readonly string[] => text.match(/{\w+}/g) ?? []

const BOOKS = ['shared/i18n/phrases', 'local-server/phrases']
const ROOT = join(import.meta.dirname, '../..')

test.each(BOOKS)('%s says the same in all languages', (path) => {
  const folder = join(ROOT, path)
  const books = readdirSync(folder).map((file) => {
    const phrases: Phrases = JSON.parse(readFileSync(join(folder, file), 'utf8'))
    return { language: file.replace('.json', ''), phrases }
  })
  expect(books.map(({ language }) => language).toSorted()).toEqual(
    SUPPORTED_LOCALES.filter((locale) => locale !== 'en').toSorted(),
  )
  for (const { phrases } of books) {
    // Arrays compare in order, so a key moved in one language fails just as a missing one does.
    expect(Object.keys(phrases)).toEqual(Object.keys(books[0]?.phrases ?? {}))
    // A translation may leave out what only repeats the English words, and says nothing twice.
    const added = Object.entries(phrases).filter(([english, said]) =>
      placesIn(said).some(
        (place, index, all) => !english.includes(place) || all.indexOf(place) !== index,
      ),
    )
    expect(added).toEqual([])
  }
})

/** What model providers, model servers and databases say. */
const SAID_BY_OTHERS = [
  'invalid x-api-key',
  'Incorrect API key provided: {reason}',
  'API key not valid. Please pass a valid API key.',
  'model "{model}" not found, try pulling it first',
  "model '{model}' not found",
  'The model `{model}` does not exist or you do not have access to it.',
  "This model's maximum context length is {tokens} tokens. {reason}",
  'Overloaded',
  'password authentication failed for user "{name}"',
]

/** The words between two signs. Many a sentence is put together from several texts. */
const runsOfWords = (text: string): readonly string[] =>
  text
    .replaceAll(String.raw`\n`, '\n')
    .toLowerCase()
    .split(/[^\p{L}\p{N} ]+/u)
    .map((run) => run.trim())

const PROGRAMS = ['main', 'shell', 'shared', 'node', 'local-server', 'stand-ins', 'renderer']

function wordsOfPrograms(): ReadonlySet<string> {
  // Tests and the JSON books are passed over; otherwise a sentence could vouch for itself.
  const files = PROGRAMS.flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.(?:tsx?|js|md)$/.test(file) && !/\.test\.tsx?$/.test(file))
      .map((file) => join(ROOT, folder, file)),
  )
  return new Set(files.flatMap((file) => runsOfWords(readFileSync(file, 'utf8'))))
}

test('each sentence of the books is still said by a program, in these words', () => {
  const said = wordsOfPrograms()
  // German is enough, as the test above holds the keys of all languages equal. A placeholder
  // becomes a sign that parts the runs: "Could not connect {name}." needs "could not connect" as a
  // whole run in some source.
  const nobodySays = BOOKS.flatMap((path) =>
    Object.keys(JSON.parse(readFileSync(join(ROOT, path, 'de.json'), 'utf8'))),
  ).filter(
    (english) =>
      !SAID_BY_OTHERS.includes(english) &&
      !runsOfWords(english.replaceAll(/{\w+}/g, '…')).every((run) => said.has(run)),
  )
  expect(nobodySays).toEqual([])
})
