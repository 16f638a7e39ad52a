import { normalizeLocale, SOURCE_LOCALE } from '../../../shared/i18n/locales'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import type { Call } from '../../../node/http/calls'
import de from './de.json'
import en from './en.json'
import es from './es.json'
import fr from './fr.json'
import it from './it.json'
import ja from './ja.json'
import ko from './ko.json'
import ptBR from './pt-BR.json'
import zhCN from './zh-CN.json'

/** What the agent says on its own account, and not a model. */
export type Texts = typeof en

const TEXTS: Readonly<Record<SupportedLocale, Texts>> = {
  en,
  es,
  'pt-BR': ptBR,
  de,
  fr,
  it,
  ja,
  ko,
  'zh-CN': zhCN,
}

export const ALL_TEXTS: readonly Texts[] = Object.values(TEXTS)

export const textsIn = (locale: SupportedLocale): Texts => TEXTS[locale]

export const localeOf = (given: unknown): SupportedLocale => normalizeLocale(given) ?? SOURCE_LOCALE

/** The app names its language with each request. A page in a frame has only what its browser says. */
export const localeIn = ({ headers }: Pick<Call, 'headers'>): SupportedLocale =>
  localeOf(headers['x-brisel-ui-locale'] ?? headers['accept-language']?.split(/[,;]/)[0])

const NAMES = new Intl.DisplayNames([SOURCE_LOCALE], { type: 'language' })

/** What models know a language as. */
export const nameOfLanguage = (locale: SupportedLocale): string => NAMES.of(locale) ?? locale

/** @param names what the notice is about, where it names something */
export function noticeIn(
  locale: SupportedLocale,
  notice: keyof Texts['notices'],
  names: readonly string[] = [],
) {
  const list = new Intl.ListFormat(locale, { type: 'conjunction' }).format(names)
  return textsIn(locale).notices[notice].replace('{names}', () => list)
}
