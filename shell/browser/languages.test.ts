/*
 * Checks how the settings of a Linux system become language tags, and how the .pak files near a
 * program decide whether it has exactly one language.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { speaksOneLanguage, systemLanguages } from './languages'

// C.UTF-8 settles the answer before LANGUAGE is read. In the last row every piece fails the strict
// pattern, even "de_DE --no-sandbox", so nothing but en-US reaches the browser.
test.each<[Record<string, string>, readonly string[]]>([
  [{ LANG: 'de_DE.UTF-8' }, ['de-DE']],
  [{ LANG: 'de_DE.UTF-8', LC_MESSAGES: 'it_IT' }, ['it-IT']],
  [{ LANG: 'de_DE', LANGUAGE: 'nds:de_AT:de_DE:en' }, ['nds', 'de-AT', 'de-DE', 'en']],
  [{ LANG: 'sr_RS@latin', LC_ALL: '' }, ['sr-RS']],
  [{ LANG: 'C.UTF-8', LANGUAGE: 'de' }, ['en-US']],
  [{}, ['en-US']],
  [{ LANG: 'de_DE --no-sandbox', LANGUAGE: 'de,fr:../de:"de"' }, ['en-US']],
])('a Linux system with %j', (env, languages) => {
  expect(systemLanguages(env, 'linux')).toEqual(languages)
})

test('a browser speaks the languages that are installed beside it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'languages-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const program = join(folder, 'some-browser')
  writeFileSync(program, '')
  // A missing locales folder counts as zero languages, not as an error.
  expect(speaksOneLanguage(program)).toBe(false)
  mkdirSync(join(folder, 'locales'))
  writeFileSync(join(folder, 'locales', 'en-US.pak'), '')
  expect(speaksOneLanguage(program)).toBe(true)
  writeFileSync(join(folder, 'locales', 'de.pak'), '')
  expect(speaksOneLanguage(program)).toBe(false)
})
