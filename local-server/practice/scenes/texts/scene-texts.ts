import type { SupportedLocale } from '../../../../shared/i18n/locales'
import de from './de.json'
import en from './en.json'
import es from './es.json'
import fr from './fr.json'
import it from './it.json'
import ja from './ja.json'
import ko from './ko.json'
import ptBR from './pt-BR.json'
import zhCN from './zh-CN.json'

/** What the scenes say and make, which are in the language of whoever watches. */
export type SceneTexts = typeof en

const TEXTS: Readonly<Record<SupportedLocale, SceneTexts>> = {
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

export const sceneTextsIn = (locale: SupportedLocale): SceneTexts => TEXTS[locale]

/**
 * Puts texts where a page names them: `$title`. What a script needs comes as one value.
 *
 * @throws {Error} where a page names what there is no text for
 */
export function fillPage(page: string, texts: Readonly<Record<string, unknown>>): string {
  return page.replaceAll(/\$([a-z]\w*)/gi, (_, name: string) => {
    const text = texts[name]
    if (text === undefined) throw new Error(`The page has no text for ${name}`)
    return typeof text === 'string' ? text : JSON.stringify(text)
  })
}

/** Puts values where a sentence has their names in braces. */
export const fillIn = (text: string, values: Readonly<Record<string, string>>): string =>
  text.replaceAll(/{(\w+)}/g, (_, name: string) => values[name] ?? '')
