import { currentUiLocale } from '../../lib/i18n'

/** Making one costs more than a comparison. */
const collators = new Map<string, Intl.Collator>()

/** As people order names in the page's language: "Entry 2" before "Entry 10". */
export function compareNames(one: string, other: string): number {
  const locale = currentUiLocale()
  const known = collators.get(locale) ?? new Intl.Collator(locale, { numeric: true })
  collators.set(locale, known)
  return known.compare(one, other)
}
