import { expect, test } from 'vitest'
import { systemLanguages } from './languages'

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
