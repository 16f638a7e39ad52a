/**
 * The page's texts, in the person's language.
 *
 *     const t = useTexts('chat')                 // in a component: redraws when the language changes
 *     <button>{t('composer.send')}</button>
 *     <p>{t('chatView.steps', { count })}</p>    // arguments as the English text names them
 *
 *     sharedTranslator('chat')('composer.send')  // outside components, and for shared functions that
 *                                                // take a `Translate`; call it when the text is needed
 *
 * Keys and arguments are checked by the compiler. A table whose rows name their text types the key as
 * `PlainTextKey<'chat'>`. After changing an English text run `node scripts/message-types.mjs`.
 */
import { createInstance } from 'i18next'
import IcuMessages from 'i18next-icu'
import { useSyncExternalStore } from 'react'
import {
  PSEUDO_LOCALE,
  SOURCE_LOCALE,
  SUPPORTED_LOCALES,
  SYSTEM_PREFERENCE,
  isLanguagePreference,
  resolveLocale,
  serverLocale,
  type LanguagePreference,
  type Locale,
  type SupportedLocale,
} from '../../shared/i18n/locales'
import { pseudoLocalize } from '../../shared/i18n/pseudo'
import type { Catalogue, Namespace, Translate } from '../../shared/i18n/translate'

export type { PlainTextKey, TextKey, Translate } from '../../shared/i18n/translate'

const PREFERENCE_KEY = 'brisel.language'

/** The page would rather draw in English than keep a person waiting longer for their language. */
export const LANGUAGE_WAIT_MS = 1500

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1, -'.json'.length)

const ENGLISH_CATALOGUES: Readonly<Record<string, Catalogue>> = Object.fromEntries(
  Object.entries(
    import.meta.glob<Catalogue>('../../shared/i18n/locales/en/*.json', {
      eager: true,
      import: 'default',
    }),
  ).map(([path, catalogue]) => [nameOf(path), catalogue]),
)

const NAMESPACES = Object.keys(ENGLISH_CATALOGUES).toSorted()

const CATALOGUE_LOADERS = Object.entries(
  import.meta.glob<Catalogue>(
    ['../../shared/i18n/locales/*/*.json', '!../../shared/i18n/locales/en/*.json'],
    { import: 'default' },
  ),
).map(([path, load]) => ({ locale: path.split('/').at(-2), namespace: nameOf(path), load }))

/** The pseudo-locale is a tool for finding missing texts: nobody meets it in a built app. */
const pseudoOption = (): { readonly allowPseudo: boolean } => ({ allowPseudo: import.meta.env.DEV })

const i18n = createInstance()

void i18n
  .use(IcuMessages)
  .use({
    type: 'postProcessor',
    name: 'pseudo',
    process: (text: string) => (i18n.language === PSEUDO_LOCALE ? pseudoLocalize(text) : text),
  })
  .init({
    lng: SOURCE_LOCALE,
    fallbackLng: SOURCE_LOCALE,
    supportedLngs: [...SUPPORTED_LOCALES, PSEUDO_LOCALE],
    ns: NAMESPACES,
    defaultNS: false,
    nsSeparator: false,
    resources: { [SOURCE_LOCALE]: ENGLISH_CATALOGUES },
    partialBundledLanguages: true,
    postProcess: ['pseudo'],
    initAsync: false,
    returnNull: false,
    returnEmptyString: false,
    interpolation: { escapeValue: false },
  })

const setDocumentLanguage = (language: string): void => {
  document.documentElement.lang = language
}
i18n.on('languageChanged', setDocumentLanguage)

const languageOr = (candidate: string | undefined): Locale =>
  isLanguagePreference(candidate, { allowPseudo: true }) && candidate !== SYSTEM_PREFERENCE
    ? candidate
    : SOURCE_LOCALE

/** The locale for dates, numbers and lists. */
export const currentUiLocale = (): Locale => languageOr(i18n.language)

/** The locale that the local server is told. */
export const serverUiLocale = (): SupportedLocale =>
  serverLocale(languageOr(i18n.resolvedLanguage ?? i18n.language))

export function sharedTranslator<N extends Namespace>(namespace: N): Translate<N> {
  return (key, ...[variables]) => i18n.t(key, { ns: namespace, ...variables })
}

const onLanguageChange = (changed: () => void): (() => void) => {
  i18n.on('languageChanged', changed)
  return () => i18n.off('languageChanged', changed)
}

/** One translator for each language and namespace, so that what is memoised by it stays so. */
const translators = new Map<string, unknown>()

export function useTexts<N extends Namespace>(namespace: N): Translate<N> {
  const language = useSyncExternalStore(onLanguageChange, currentUiLocale)
  const id = `${language} ${namespace}`
  const translate = (translators.get(id) as Translate<N>) ?? sharedTranslator(namespace)
  translators.set(id, translate)
  return translate
}

export const formatList = (items: readonly string[]): string =>
  new Intl.ListFormat(currentUiLocale(), { type: 'unit', style: 'short' }).format(items)

export function readLanguagePreference(): LanguagePreference {
  try {
    const stored = localStorage.getItem(PREFERENCE_KEY)
    return isLanguagePreference(stored, pseudoOption()) ? stored : SYSTEM_PREFERENCE
  } catch {
    return SYSTEM_PREFERENCE
  }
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
  try {
    if (preference === SYSTEM_PREFERENCE) localStorage.removeItem(PREFERENCE_KEY)
    else localStorage.setItem(PREFERENCE_KEY, preference)
  } catch {
    // Without storage the choice still holds until the page closes.
  }
  for (const changed of preferenceSubscribers) changed()
  return applyLocale(resolveLocale(preference, systemLanguages(), pseudoOption()))
}

const systemLanguages = (): readonly string[] =>
  navigator.languages?.length > 0 ? navigator.languages : [navigator.language].filter(Boolean)

export const resolveUiLocale = (): Locale =>
  resolveLocale(readLanguagePreference(), systemLanguages(), pseudoOption())

async function loadLocaleCatalogues(locale: Locale): Promise<void> {
  if (locale === PSEUDO_LOCALE) {
    for (const namespace of NAMESPACES) {
      i18n.addResourceBundle(locale, namespace, ENGLISH_CATALOGUES[namespace], true, true)
    }
    return
  }
  const missing = CATALOGUE_LOADERS.filter(
    (loader) => loader.locale === locale && !i18n.hasResourceBundle(locale, loader.namespace),
  )
  await Promise.all(
    missing.map(async ({ namespace, load }) => {
      i18n.addResourceBundle(locale, namespace, await load(), true, true)
    }),
  )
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
  await i18n.changeLanguage(target)
  return target
}

/** Settles when the page may draw: in the person's language, or in English if that takes long. */
export async function waitForInitialLanguage(): Promise<void> {
  const locale = resolveUiLocale()
  if (locale === SOURCE_LOCALE) {
    setDocumentLanguage(SOURCE_LOCALE)
    return
  }
  const waited = new Promise((resolve) => setTimeout(resolve, LANGUAGE_WAIT_MS))
  await Promise.race([applyLocale(locale), waited])
}
