import de from './locales/de/desktop.json'
import en from './locales/en/desktop.json'
import es from './locales/es/desktop.json'
import fr from './locales/fr/desktop.json'
import it from './locales/it/desktop.json'
import ja from './locales/ja/desktop.json'
import ko from './locales/ko/desktop.json'
import ptBR from './locales/pt-BR/desktop.json'
import zhCN from './locales/zh-CN/desktop.json'
import type { SupportedLocale } from './locales'
import { type Catalogue, sourceTranslator, type Translate } from './translate'

const CATALOGUES: Readonly<Record<SupportedLocale, Catalogue>> = {
  de,
  en,
  es,
  fr,
  it,
  ja,
  ko,
  'pt-BR': ptBR,
  'zh-CN': zhCN,
}

/** The texts that the main process shows by itself, such as its menus. */
export const desktopTexts = (locale: SupportedLocale): Translate<'desktop'> =>
  sourceTranslator<'desktop'>(CATALOGUES[locale])
