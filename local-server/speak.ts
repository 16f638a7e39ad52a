import { resolveLocale, serverLocale, SOURCE_LOCALE } from '../shared/i18n/locales'
import type { SupportedLocale } from '../shared/i18n/locales'
import { openPhraseBook } from '../shared/i18n/phrases'
import type { PhraseBook } from '../shared/i18n/phrases'
import type { Call } from '../node/http/calls'
import type { Reply } from '../node/http/replies'
import de from './phrases/de.json'
import es from './phrases/es.json'
import fr from './phrases/fr.json'
import it from './phrases/it.json'
import ja from './phrases/ja.json'
import ko from './phrases/ko.json'
import ptBR from './phrases/pt-BR.json'
import zhCN from './phrases/zh-CN.json'

/** What the server and the stand-ins say in pages of their own, and in the practice agent's name. */
const BOOKS: Readonly<Record<Exclude<SupportedLocale, 'en'>, PhraseBook>> = {
  de: openPhraseBook(de),
  es: openPhraseBook(es),
  fr: openPhraseBook(fr),
  it: openPhraseBook(it),
  ja: openPhraseBook(ja),
  ko: openPhraseBook(ko),
  'pt-BR': openPhraseBook(ptBR),
  'zh-CN': openPhraseBook(zhCN),
}

/** Says English words in another language. What has no translation stays. */
export type Speak = (english: string) => string

export const speakerOf =
  (locale: SupportedLocale): Speak =>
  (english) =>
    (locale === SOURCE_LOCALE ? undefined : BOOKS[locale](english)) ?? english

/** The language that a browser asks for first: "de-AT,de;q=0.9,en;q=0.8". */
export const askedLocale = (header: string | undefined): SupportedLocale =>
  serverLocale(
    resolveLocale(
      null,
      (header ?? '').split(',').map((tag) => tag.split(';')[0] ?? ''),
    ),
  )

/** A page that we wrote, in the language that the browser asks for. */
export function inBrowsersLanguage({ headers }: Pick<Call, 'headers'>, reply: Reply): Reply {
  if (reply.kind !== 'bytes' || typeof reply.body !== 'string') return reply
  const locale = askedLocale(headers['accept-language'])
  const say = speakerOf(locale)
  const body = reply.body
    .replace('<html lang="en">', `<html lang="${locale}">`)
    .replaceAll(/>([^<>]+)</g, (_, text: string) => `>${say(text)}<`)
  return { ...reply, body }
}
