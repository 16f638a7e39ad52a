/** The language of the built-in texts, from which all others are translated. */
export const SOURCE_LOCALE = 'en'

/** In the order in which people pick them. */
export const SUPPORTED_LOCALES = [
  'en',
  'es',
  'pt-BR',
  'de',
  'fr',
  'it',
  'ja',
  'ko',
  'zh-CN',
] as const

/** English made strange, to find texts that no catalogue holds. Development builds only. */
export const PSEUDO_LOCALE = 'en-XA'

/** The stored preference that means "follow the operating system". */
export const SYSTEM_PREFERENCE = 'system'

export type SupportedLocale = (typeof SUPPORTED_LOCALES)[number]
export type Locale = SupportedLocale | typeof PSEUDO_LOCALE
export type LanguagePreference = Locale | typeof SYSTEM_PREFERENCE

/** @public for the language settings */
export const LOCALE_NATIVE_NAMES: Readonly<Record<Locale, string>> = {
  en: 'English',
  es: 'Español',
  'pt-BR': 'Português (Brasil)',
  de: 'Deutsch',
  fr: 'Français',
  it: 'Italiano',
  ja: '日本語',
  ko: '한국어',
  'zh-CN': '简体中文',
  'en-XA': 'Ƥşḗŭḓǿ (en-XA)',
}

interface PseudoOption {
  readonly allowPseudo?: boolean
}

const isSupported = (value: unknown): value is SupportedLocale =>
  (SUPPORTED_LOCALES as readonly unknown[]).includes(value)

/** Maps a language tag, however it is spelled, to a language that we ship. */
export function normalizeLocale(tag: unknown): SupportedLocale | null {
  if (typeof tag !== 'string') return null
  const [language, ...rest] = tag.trim().toLowerCase().replaceAll('_', '-').split('-')
  if (language === 'pt') return 'pt-BR'
  if (language === 'zh') {
    // There are only Simplified texts, and readers of Traditional script prefer their next language.
    const traditional = ['hant', 'tw', 'hk', 'mo'].some((subtag) => rest.includes(subtag))
    return traditional && !rest.includes('hans') ? null : 'zh-CN'
  }
  return isSupported(language) ? language : null
}

export function isLanguagePreference(
  value: unknown,
  { allowPseudo = false }: PseudoOption = {},
): value is LanguagePreference {
  if (value === PSEUDO_LOCALE) return allowPseudo
  return value === SYSTEM_PREFERENCE || isSupported(value)
}

/** The language to run in: the one chosen, else the system's first that we ship, else English. */
export function resolveLocale(
  preference: unknown,
  systemLanguages: readonly string[] = [],
  { allowPseudo = false }: PseudoOption = {},
): Locale {
  if (preference === PSEUDO_LOCALE && allowPseudo) return PSEUDO_LOCALE
  if (isSupported(preference)) return preference
  for (const tag of systemLanguages) {
    const locale = normalizeLocale(tag)
    if (locale) return locale
  }
  return SOURCE_LOCALE
}

/** The language that others are told: nobody outside the page knows the pseudo-locale. */
export function serverLocale(locale: Locale): SupportedLocale {
  return locale === PSEUDO_LOCALE ? SOURCE_LOCALE : locale
}
