import { expect, test } from 'vitest'
import { isLanguagePreference, normalizeLocale, resolveLocale } from './locales'
import { pseudoLocalize } from './pseudo'

test.each([
  ['EN_us', 'en'],
  ['pt-PT', 'pt-BR'],
  ['de-AT', 'de'],
  ['zh', 'zh-CN'],
  ['zh-Hans-TW', 'zh-CN'],
  ['zh-Hant', null],
  ['zh_MO', null],
  ['nl', null],
  ['english', null],
  ['', null],
  [7, null],
])('the tag %j means %j', (tag, locale) => expect(normalizeLocale(tag)).toBe(locale))

test.each([
  ['de', ['fr-FR'], 'de'],
  ['system', ['zh-TW', 'ja-JP'], 'ja'],
  ['system', ['nl-NL'], 'en'],
  ['pt-br', ['fr'], 'fr'],
  ['en-XA', ['de'], 'de'],
])('the preference %j in a system of %j runs in %s', (preference, system, locale) =>
  expect(resolveLocale(preference, system)).toBe(locale),
)

test('the pseudo-locale needs permission, and makes texts a third longer', () => {
  expect(resolveLocale('en-XA', ['de'], { allowPseudo: true })).toBe('en-XA')
  expect(isLanguagePreference('en-XA')).toBe(false)
  expect(['Settings', 'OK', '3 tasks', ''].map(pseudoLocalize)).toEqual([
    '[Şḗŧŧīƞɠş ~~~]',
    '[ǾĶ ~]',
    '[3 ŧȧşķş ~~]',
    '',
  ])
})
