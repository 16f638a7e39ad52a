import { TYPE, parse, type MessageFormatElement } from '@formatjs/icu-messageformat-parser'
import { execFileSync } from 'node:child_process'
import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { SUPPORTED_LOCALES } from './locales'

/** Where each character belongs in a language, and which texts are the same as in English. */
interface Rules {
  readonly equalToEnglish: Readonly<Record<string, readonly string[]>>
  readonly characters: readonly CharacterRule[]
}
interface CharacterRule {
  readonly languages: 'all' | readonly string[]
  readonly namespaces: readonly string[]
  readonly match: string
  /** "onlyIn" allows the characters in the texts named by the rule, "exactly" also asks for them. */
  readonly mode: 'never' | 'onlyIn' | 'exactly'
  readonly whereEnglishMatches?: string
  readonly keys?: readonly string[]
  readonly not?: readonly string[]
}

const folder = join(import.meta.dirname, 'locales')
const rules: Rules = JSON.parse(readFileSync(join(folder, 'rules.json'), 'utf8'))

const textsIn = (group: object, path: string): [string, string][] =>
  Object.entries(group).flatMap(([key, value]) =>
    typeof value === 'string'
      ? [[path + key, value] as [string, string]]
      : textsIn(value, `${path}${key}.`),
  )

/** All texts of a language by `namespace:key`, in the order of the files. */
const readTexts = (language: string): ReadonlyMap<string, string> =>
  new Map(
    readdirSync(join(folder, language))
      .toSorted()
      .flatMap((file) =>
        textsIn(
          JSON.parse(readFileSync(join(folder, language, file), 'utf8')),
          `${file.replace('.json', '')}:`,
        ),
      ),
  )

const optionsOf = (element: MessageFormatElement) =>
  element.type === TYPE.select || element.type === TYPE.plural
    ? Object.entries(element.options)
    : []

const isPlural = (element: MessageFormatElement) => element.type === TYPE.plural

/** What a translation must keep: each argument with its kind, and the cases of a selection. */
function argumentsOf(elements: readonly MessageFormatElement[]): readonly string[] {
  const found = elements.flatMap((element) => {
    if (element.type === TYPE.literal || element.type === TYPE.pound) return []
    const cases = isPlural(element) ? [] : optionsOf(element).map(([name]) => name)
    const own = `${element.value} ${TYPE[element.type]} ${cases.toSorted().join('|')}`
    return [own, ...optionsOf(element).flatMap(([, option]) => argumentsOf(option.value))]
  })
  return [...new Set(found)].toSorted()
}

/** The cases of each plural in a text. */
const pluralCases = (elements: readonly MessageFormatElement[]): string[][] =>
  elements.flatMap((element) => [
    ...(isPlural(element) ? [optionsOf(element).map(([name]) => name)] : []),
    ...optionsOf(element).flatMap(([, option]) => pluralCases(option.value)),
  ])

/** The text without its syntax, an argument counting as one character. */
const literalOf = (elements: readonly MessageFormatElement[]): string =>
  elements
    .map((element) => {
      if (element.type === TYPE.literal) return element.value
      const cases = optionsOf(element)
      return cases.length > 0 ? cases.map(([, { value }]) => literalOf(value)).join('') : '\uFFFC'
    })
    .join('')

/** What the formatter of `translate.ts` doesn't know. */
const hasForeignSyntax = (text: string): boolean =>
  /''|'[{}#]|selectordinal|offset:|, *number *,|, *(date|time)\b(?! *, *short *\})/.test(text)

const parseAll = (texts: ReadonlyMap<string, string>) =>
  new Map([...texts].map(([key, text]) => [key, parse(text, { ignoreTag: true })]))

const english = readTexts('en')
const englishMessages = parseAll(english)

/** English writes some counts the same way whatever the number; so may the others. */
const isInvariant = (key: string) =>
  pluralCases(englishMessages.get(key) ?? []).some((cases) => cases.join() === 'other')

function breaks(rule: CharacterRule, key: string, literal: string): boolean {
  const found = new RegExp(rule.match, 'u').test(literal)
  const inEnglish = literalOf(englishMessages.get(key) ?? [])
  const named =
    rule.keys?.includes(key) ||
    (rule.whereEnglishMatches !== undefined &&
      new RegExp(rule.whereEnglishMatches, 'u').test(inEnglish))
  const allowed = rule.mode !== 'never' && named && !rule.not?.includes(key)
  return rule.mode === 'exactly' ? found !== allowed : found && !allowed
}

describe.each(SUPPORTED_LOCALES)('texts in %s', (language) => {
  const texts = readTexts(language)
  const messages = parseAll(texts)

  test('have the keys, arguments and selections of English, and their own plurals', () => {
    expect([...texts.keys()]).toEqual([...english.keys()])
    const unlike = [...messages].filter(
      ([key, message]) =>
        argumentsOf(message).join() !== argumentsOf(englishMessages.get(key) ?? []).join(),
    )
    expect(unlike.map(([key]) => key)).toEqual([])
    expect([...texts].filter(([, text]) => hasForeignSyntax(text))).toEqual([])
    const plurals = new Intl.PluralRules(language)
    const known = new Set<string>(plurals.resolvedOptions().pluralCategories)
    // Some languages also have a case for round millions: texts may leave it out.
    const needed = new Set(Array.from({ length: 200 }, (_, count) => plurals.select(count)))
    const wrong = [...messages].filter(([key, message]) =>
      pluralCases(message).some(
        (cases) =>
          cases.some((name) => !name.startsWith('=') && !known.has(name)) ||
          (!isInvariant(key) && [...needed].some((name) => !cases.includes(name))),
      ),
    )
    expect(wrong.map(([key]) => key)).toEqual([])
  })

  test.skipIf(language === 'en')('keep the rules of the language', () => {
    const inRules = [...texts.keys()].filter((key) =>
      /^(app|setup|shell|chat|docs|models):/.test(key),
    )
    const equal = inRules.filter((key) => texts.get(key) === english.get(key))
    expect(equal.toSorted()).toEqual([...(rules.equalToEnglish[language] ?? [])].toSorted())
    const broken = rules.characters
      .filter((rule) => rule.languages === 'all' || rule.languages.includes(language))
      .flatMap((rule) =>
        [...messages]
          .filter(([key]) => rule.namespaces.includes(key.split(':')[0] ?? ''))
          .filter(([key, message]) => breaks(rule, key, literalOf(message)))
          .map(([key]) => `${key} breaks ${rule.match}`),
      )
    expect(broken).toEqual([])
  })
})

test('the compiler knows the texts as they are', () => {
  const script = join(import.meta.dirname, '../../scripts/message-types.mjs')
  expect(() => execFileSync(process.execPath, [script, '--check'], { stdio: 'pipe' })).not.toThrow()
})
