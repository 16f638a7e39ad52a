/*
 * Runs the atomic writers against a real `.env` path in a folder that is new for each test. The
 * tests cover what is in the file afterwards and also what else lies in the folder, since drafts
 * and folders set aside appear beside the file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { removeDraftsBelow } from './drafts'
import { updateFileAtomic, writeEnvFileAtomic } from './write-file-atomic'

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'brisel-atomic-'))
  path = join(folder, '.env')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('changes that run at once are all kept, and only the owner reads the file', async () => {
  writeFileSync(path, 'START=1\n', { mode: 0o644 })
  const add = (key: number) => updateFileAtomic(path, (text) => `${text}K${key}=1\n`)
  // All seven are called before any is awaited, so the order of the keys shows that they ran in
  // the order of the calls. The failing one is caught here, as `Promise.all` would otherwise
  // reject.
  await Promise.all([
    ...[1, 2, 3].map(add),
    updateFileAtomic(path, () => {
      throw new Error('a bad change')
    }).catch(() => undefined),
    updateFileAtomic(path, () => null),
    ...[4, 5].map(add),
  ])
  expect(readFileSync(path, 'utf8')).toBe('START=1\nK1=1\nK2=1\nK3=1\nK4=1\nK5=1\n')
  // The file began as 0o644. It is replaced by a new one and not written over, so the old mode
  // does not survive.
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(readdirSync(folder)).toEqual(['.env'])
})

test('a missing file reads as null', async () => {
  await updateFileAtomic(path, (text) => `was ${text}`)
  expect(readFileSync(path, 'utf8')).toBe('was null')
})

test('a folder in the place of a file is set aside with all it holds', async () => {
  mkdirSync(join(path, 'inside'), { recursive: true })
  await updateFileAtomic(path, (text) => `was ${text}`)
  // Relies on `.env` being listed before the longer name of what was set aside. `others` has to be
  // empty, or the comparison fails.
  const [file = '', aside = '', ...others] = readdirSync(folder)
  expect([readFileSync(join(folder, file), 'utf8'), ...others]).toEqual(['was null'])
  expect(readdirSync(join(folder, aside))).toEqual(['inside'])
})

test('only temporaries of dead writers are swept', async () => {
  const draft = (name: string, isOld: boolean) => {
    mkdirSync(join(folder, 'below'), { recursive: true })
    const file = join(folder, name)
    writeFileSync(file, 'x')
    // `utimesSync` takes seconds, hence the division; 86,400 of them are one day.
    const yesterday = Date.now() / 1000 - 86_400
    if (isOld) utimesSync(file, yesterday, yesterday)
  }
  draft('.env.tmp-1-aaaaaaaaaaaa', true)
  draft('.tmp-aaaaaaaaaaaa', true)
  draft('.tmp-bbbbbbbbbbbb', false)
  // Old as well, but not named like a draft, so age alone must not remove it.
  draft('notes.tmp-old', true)
  draft('below/.tmp-aaaaaaaaaaaa', true)
  draft('below/.tmp-bbbbbbbbbbbb', false)
  await writeEnvFileAtomic(path, 'A=1\n')
  const rest = ['.env', '.tmp-bbbbbbbbbbbb', 'below', 'notes.tmp-old']
  expect(readdirSync(folder).toSorted()).toEqual(rest)
  // A write sweeps only the folder of its file. The old draft below goes when `removeDraftsBelow`
  // descends.
  expect(readdirSync(join(folder, 'below'))).toHaveLength(2)
  await removeDraftsBelow(folder)
  expect(readdirSync(folder).toSorted()).toEqual(rest)
  expect(readdirSync(join(folder, 'below'))).toEqual(['.tmp-bbbbbbbbbbbb'])
})
