/**
 * The page's texts, in the person's language. In a component, redrawn when the language changes:
 *
 *     const t = useTexts('chat')
 *     <button title={t('composer.menu.attachFiles')}>{t('taskRows.runs', { count })}</button>
 *
 * Outside components, and for shared functions that take a `Translate`, called when the text is
 * needed:
 *
 *     sharedTranslator('chat')('taskRows.untitled')
 *
 * For what comes from outside the page and may be English: `readable` and `messageOf` (`message-of.ts`).
 *
 * Keys and arguments are checked by the compiler. A table whose rows name their text types the key as
 * `PlainTextKey<'chat'>`. After changing an English text run `node scripts/message-types.mjs`.
 */
import { useSyncExternalStore } from 'react'
import englishApp from '../../../shared/i18n/locales/en/app.json'
import englishAtHome from '../../../shared/i18n/locales/home.json'
import {
  SOURCE_LOCALE,
  SYSTEM_PREFERENCE,
  isLanguagePreference,
  resolveLocale,
  serverLocale,
  type LanguagePreference,
  type Locale,
  type SupportedLocale,
} from '../../../shared/i18n/locales'
import { openPhraseBook, type PhraseBook, type Phrases } from '../../../shared/i18n/phrases'
import type { Catalogue, Namespace, Translate, Values } from '../../../shared/i18n/translate'
import { addCatalogue, hasCatalogue, isEnglishWhole, namespaceOf, textIn } from './messages'
import { readStored, removeStored, writeStored } from '../storage'
import { createStore, useStore } from '../store'

export type { PlainTextKey, Translate } from '../../../shared/i18n/translate'

const PREFERENCE_KEY = 'brisel.language'

/** The page would rather draw in English than keep a person waiting longer for their language. */
const LANGUAGE_WAIT_MS = 1500

/** What the welcome and the home screen say. The other English texts come later: see `english.ts`. */
if (!isEnglishWhole()) {
  for (const [namespace, texts] of Object.entries({ app: englishApp, ...englishAtHome })) {
    addCatalogue(SOURCE_LOCALE, namespace, texts)
  }
}

const CATALOGUE_LOADERS = Object.entries(
  import.meta.glob<Catalogue>(
    [
      '../../../shared/i18n/locales/*/*.json',
      '!../../../shared/i18n/locales/en/*.json',
      '!**/desktop.json',
    ],
    { import: 'default' },
  ),
).map(([path, load]) => ({ locale: path.split('/').at(-2), namespace: namespaceOf(path), load }))

const PHRASE_LOADERS = import.meta.glob<Phrases>('../../../shared/i18n/phrases/*.json', {
  import: 'default',
})

/** The pseudo-locale is a tool for finding missing texts: nobody meets it in a built app. */
const pseudoOption = (): { readonly allowPseudo: boolean } => ({ allowPseudo: import.meta.env.DEV })

let language: Locale = SOURCE_LOCALE

/** One translator for each namespace, so that what is memoised by it stays so. */
const translators = new Map<Namespace, unknown>()

/** Grows when the page must be worded anew. */
const edition = createStore(0)
function wordAnew(): void {
  translators.clear()
  edition.set(edition.get() + 1)
}

function setLanguage(locale: Locale): void {
  document.documentElement.lang = locale
  if (locale === language) return
  language = locale
  wordAnew()
}

let isRestComing = false
/** Somebody misses a text that has not come yet. */
function fetchRest(): void {
  if (isRestComing) return
  isRestComing = true
  void import('./english').then(wordAnew, () => {
    isRestComing = false
  })
}

/** The locale for dates, numbers and lists. */
export const currentUiLocale = (): Locale => language

/** The locale that the local server is told. */
export const serverUiLocale = (): SupportedLocale => serverLocale(language)

export function sharedTranslator<N extends Namespace>(namespace: N): Translate<N> {
  return (key, ...[variables]) => {
    const text = textIn(language, namespace, key, (variables ?? {}) as Values)
    if (text !== key || isEnglishWhole()) return text
    fetchRest()
    return ''
  }
}

export function useTexts<N extends Namespace>(namespace: N): Translate<N> {
  useStore(edition)
  const translate = (translators.get(namespace) as Translate<N>) ?? sharedTranslator(namespace)
  translators.set(namespace, translate)
  return translate
}

/** What the main process, the local server and model providers say in English, by language. */
const phraseBooks = new Map<Locale, PhraseBook>()

async function loadPhrases(locale: Locale): Promise<void> {
  const load = PHRASE_LOADERS[`../../../shared/i18n/phrases/${locale}.json`]
  if (load && !phraseBooks.has(locale)) phraseBooks.set(locale, openPhraseBook(await load()))
}

/** What somebody outside of the page said in English. Nothing where the page can't say it in its language. */
export const inPageLanguage = (english: string): string | undefined =>
  serverUiLocale() === SOURCE_LOCALE ? english : phraseBooks.get(language)?.(english)

/** As the page's language writes figures: 1.5 in English, 1,5 in German. */
export const formatNumber = (value: number, options?: Intl.NumberFormatOptions): string =>
  value.toLocaleString(currentUiLocale(), options)

/** With one decimal. */
export const formatTenths = (value: number): string =>
  formatNumber(value, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

export const formatDollars = (value: number, options?: Intl.NumberFormatOptions): string =>
  formatNumber(value, {
    style: 'currency',
    currency: 'USD',
    currencyDisplay: 'narrowSymbol',
    ...options,
  })

/** Chinese and Japanese have signs of their own, with no blank after them. */
const isSetSolid = (): boolean => /^(?:ja|zh)/.test(currentUiLocale())

/** Names and the like, also where more follow. */
export const formatList = (items: readonly string[]): string =>
  items.join(isSetSolid() ? '、' : ', ')

/** A paragraph of those that are to be said. */
export const formatSentences = (sentences: readonly (string | false)[]): string =>
  sentences.filter(Boolean).join(isSetSolid() ? '' : ' ')

/** What something is called, and what it is. The French leave a blank before the colon. */
export const formatLabel = (label: string, value: string): string =>
  `${label}${currentUiLocale() === 'fr' ? '\u202F' : ''}: ${value}`

/** Behind what has none: a link, or a heading that goes on in the same line. */
export const fullStop = (): string => (isSetSolid() ? '。' : '.')

export function readLanguagePreference(): LanguagePreference {
  const stored = readStored(PREFERENCE_KEY)
  return isLanguagePreference(stored, pseudoOption()) ? stored : SYSTEM_PREFERENCE
}

const preferenceSubscribers = new Set<() => void>()

const onPreferenceChange = (changed: () => void): (() => void) => {
  preferenceSubscribers.add(changed)
  return () => preferenceSubscribers.delete(changed)
}

export const useLanguagePreference = (): LanguagePreference =>
  useSyncExternalStore(onPreferenceChange, readLanguagePreference)

/** Remembers the choice and switches to it. Answers with the language in effect afterwards. */
export async function setLanguagePreference(preference: LanguagePreference): Promise<Locale> {
  if (preference === SYSTEM_PREFERENCE) removeStored(PREFERENCE_KEY)
  else writeStored(PREFERENCE_KEY, preference)
  for (const changed of preferenceSubscribers) changed()
  return applyLocale(resolveLocale(preference, systemLanguages(), pseudoOption()))
}

const systemLanguages = (): readonly string[] =>
  navigator.languages?.length > 0 ? navigator.languages : [navigator.language].filter(Boolean)

/** The language for those who leave the choice to their system. */
export const systemUiLocale = (): Locale => resolveLocale(SYSTEM_PREFERENCE, systemLanguages())

export const resolveUiLocale = (): Locale =>
  resolveLocale(readLanguagePreference(), systemLanguages(), pseudoOption())

/** What arrived stays when something else fails: the next try asks only for the rest. */
async function loadLocaleCatalogues(locale: Locale): Promise<void> {
  const missing = CATALOGUE_LOADERS.filter(
    (loader) => loader.locale === locale && !hasCatalogue(locale, loader.namespace),
  )
  await Promise.all([
    ...missing.map(async ({ namespace, load }) => addCatalogue(locale, namespace, await load())),
    loadPhrases(locale),
  ])
}

let switchGeneration = 0

/**
 * Switches the page to a language, or to English when its texts cannot be loaded. Only the latest
 * of overlapping switches takes effect.
 */
export async function applyLocale(locale: Locale): Promise<Locale> {
  switchGeneration += 1
  const generation = switchGeneration
  const target = await loadLocaleCatalogues(locale).then(
    (): Locale => locale,
    (): Locale => SOURCE_LOCALE,
  )
  if (generation !== switchGeneration) return currentUiLocale()
  setLanguage(target)
  return target
}

/** Settles when the page may draw: in the person's language, or in English if that takes long. */
export async function waitForInitialLanguage(): Promise<void> {
  const locale = resolveUiLocale()
  if (locale === SOURCE_LOCALE) {
    setLanguage(locale)
    return
  }
  const waited = new Promise((resolve) => setTimeout(resolve, LANGUAGE_WAIT_MS))
  await Promise.race([applyLocale(locale), waited])
}
