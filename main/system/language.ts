import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { desktopTexts } from '../../shared/i18n/desktop'
import { resolveLocale, serverLocale, type SupportedLocale } from '../../shared/i18n/locales'
import type { Translate } from '../../shared/i18n/translate'
import { folderPath } from '../../shell/application'
import { systemLanguages } from '../../shell/browser/languages'
import { updateFileAtomic } from '../../node/write-file-atomic'

/**
 * The page chooses the language. This process follows, and remembers it for the next start: the menus
 * are there before the page can say anything.
 */
let language: SupportedLocale | null = null

const recordPath = () => join(folderPath('userData'), 'language')

/** What a damaged record says is no language, and then the system's counts. */
function rememberedLanguage(): SupportedLocale {
  // Every part of Intl knows the system's language. This one knows it at once, where no other does.
  const systems = [...systemLanguages(process.env), new Intl.PluralRules().resolvedOptions().locale]
  try {
    return serverLocale(resolveLocale(readFileSync(recordPath(), 'utf8').trim(), systems))
  } catch {
    return serverLocale(resolveLocale(null, systems))
  }
}

/** The texts that this process shows by itself, in the language of the moment. */
export const texts = (): Translate<'desktop'> => desktopTexts(currentLanguage())

export const currentLanguage = (): SupportedLocale => (language ??= rememberedLanguage())

export function followLanguage(tag: string): void {
  const next = serverLocale(resolveLocale(tag))
  if (next === language) return
  language = next
  // Without it the next start begins in the system's language.
  updateFileAtomic(recordPath(), () => `${next}\n`).catch(() => {})
}
