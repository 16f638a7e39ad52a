/*
 * Checks collections against real files in temporary folders: refused writes, damaged content and
 * a path that can't exist. Opening a collection again is how the tests see what the disk holds,
 * apart from what the first one remembers.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openCollection } from './collection'
import { readJsonFile } from './files'

test('what the disk refuses is not listed, and what it holds stays', async () => {
  const root = await mkdtemp(join(tmpdir(), 'brisel-collection-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const notes = openCollection(root, 'notes')
  await notes.put({ id: 'a', text: 'kept' })

  // No file can take the place of a folder, for whoever asks.
  await rm(join(root, 'notes.json'))
  // The folder has something in it, since some systems let a rename replace an empty one.
  await mkdir(join(root, 'notes.json', 'in the way'), { recursive: true })
  // Started together without waiting, so later changes are already asked for when the first one
  // fails.
  const changes = [
    notes.put({ id: 'a', text: 'changed' }),
    notes.put({ id: 'a', text: 'changed again' }),
    notes.put({ id: 'b', text: 'new' }),
    notes.remove(({ id }) => id === 'a'),
  ]
  expect((await Promise.allSettled(changes)).map(({ status }) => status)).toEqual(
    changes.map(() => 'rejected'),
  )
  expect(notes.all()).toEqual([{ id: 'a', text: 'kept' }])

  await rm(join(root, 'notes.json'), { recursive: true })
  await notes.put({ id: 'c' })
  // The file was gone, yet 'a' is back: each write holds the whole list, not just the change.
  expect(openCollection(root, 'notes').all()).toEqual([{ id: 'a', text: 'kept' }, { id: 'c' }])
})

// Entries are found by the line breaks between them. Zeros over the opening bracket therefore cost
// only 'a', while a lost quote in 'b' leaves its neighbours readable. The object with a version
// has no entries at all, so nothing is left.
test.each([
  ['cut off', (file: string) => file.slice(0, -20), ['a', 'b']],
  [
    'with a wrong letter',
    (file: string) => file.replace('"text": "two"', '"text": "two'),
    ['a', 'c'],
  ],
  [
    'with an entry that has no name',
    (file: string) => file.replace('"id": "b"', '"if": "b"'),
    ['a', 'c'],
  ],
  ['with zeros in it', (file: string) => file.replace('[\n {', '\0\0\0\0'), ['b', 'c']],
  ['of a later version', () => '{"version":9}', []],
])('a list %s keeps what can be read, and the file as it was', async (_, damage, left) => {
  const root = await mkdtemp(join(tmpdir(), 'brisel-collection-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const path = join(root, 'notes.json')
  // The text of 'c' looks like the start of an entry, but JSON escapes its line break, so it must
  // not be split there.
  const texts = { a: 'one', b: 'two', c: '{\n "three": [' }
  await openCollection(root, 'notes').putAll(
    Object.entries(texts).map(([id, text]) => ({ id, text })),
  )
  const damaged = damage(await readFile(path, 'utf8'))
  await writeFile(path, damaged)
  // The first opening repairs the file; the second must read the same from the repaired one.
  for (const start of ['first', 'second']) {
    expect(
      openCollection(root, 'notes')
        .all()
        .map(({ id }) => id),
      start,
    ).toEqual(left)
  }
  const [aside = '', ...others] = (await readdir(root)).filter((name) => name !== 'notes.json')
  // Exactly one other file may exist, with the damaged text unchanged: the second opening sets
  // nothing aside.
  expect([await readFile(join(root, aside), 'utf8'), ...others]).toEqual([damaged])
})

test('a file in the place of a folder, as some systems leave them everywhere, holds nothing', async () => {
  const root = await mkdtemp(join(tmpdir(), 'brisel-collection-'))
  onTestFinished(() => rm(root, { recursive: true }))
  await writeFile(join(root, '.DS_Store'), 'Bud1')
  expect(openCollection(join(root, '.DS_Store'), 'notes').all()).toEqual([])
  expect(readJsonFile(join(root, '.DS_Store', 'notes.json'))).toBeUndefined()
})
