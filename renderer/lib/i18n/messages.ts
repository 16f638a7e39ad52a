import { PSEUDO_LOCALE, SOURCE_LOCALE, type Locale } from '../../../shared/i18n/locales'
import { pseudoLocalize } from '../../../shared/i18n/pseudo'
import {
  formatMessage,
  textAt,
  type Catalogue,
  type Notation,
  type Values,
} from '../../../shared/i18n/translate'

const loaded = new Map<string, Catalogue>()
const nameOf = (locale: Locale, namespace: string): string => `${locale} ${namespace}`

/** Which texts a file holds, by its name. */
export const namespaceOf = (path: string): string =>
  path.slice(path.lastIndexOf('/') + 1, -'.json'.length)

export const hasCatalogue = (locale: Locale, namespace: string): boolean =>
  loaded.has(nameOf(locale, namespace))

export function addCatalogue(locale: Locale, namespace: string, catalogue: Catalogue): void {
  loaded.set(nameOf(locale, namespace), catalogue)
}

/** Whether `english.ts` has brought all English texts. */
let isWhole = false
export const isEnglishWhole = (): boolean => isWhole
export function completeEnglish(): void {
  isWhole = true
}

/** Made when it is first needed, and kept. */
function lazily<Made>(make: () => Made): () => Made {
  let made: Made | undefined
  return () => (made ??= make())
}

/** How each language writes numbers and moments. */
const notations = new Map<Locale, Notation>()

function notationOf(locale: Locale): Notation {
  const known = notations.get(locale)
  if (known) return known
  // Such formats are slow to make, and the first text of a start needs none of them.
  const numbers = lazily(() => new Intl.NumberFormat(locale))
  const moments = {
    date: lazily(
      () => new Intl.DateTimeFormat(locale, { year: '2-digit', month: 'numeric', day: 'numeric' }),
    ),
    time: lazily(() => new Intl.DateTimeFormat(locale, { hour: 'numeric', minute: 'numeric' })),
  }
  const notation: Notation = {
    plurals: new Intl.PluralRules(locale),
    count: (count) => numbers().format(count),
    argument(name, value, type) {
      // The text as it was written still says more than nothing.
      if (value === undefined) return `{${name}}`
      if (type === 'number') return numbers().format(Number(value))
      if (type === 'date' || type === 'time') return moments[type]().format(value as Date | number)
      return String(value ?? '')
    },
  }
  notations.set(locale, notation)
  return notation
}

/** What stands beside a value that the screen adds. Some languages have words on one side of it alone. */
const isPiece = (key: string): boolean => /\.(?:before|after)$/.test(key)

/** An empty text is one that nobody has translated yet, unless it is a piece of a sentence. */
function textFrom(
  locale: Locale,
  namespace: string,
  key: string,
  values: Values,
): string | undefined {
  const text = textAt(loaded.get(nameOf(locale, namespace)) ?? {}, key)
  if (text === '' && !isPiece(key)) return undefined
  return text?.includes('{') ? formatMessage(text, values, notationOf(locale)) : text
}

/** The text in a language, else in English, else its key. */
export function textIn(locale: Locale, namespace: string, key: string, values: Values): string {
  if (locale === PSEUDO_LOCALE) return pseudoLocalize(textIn(SOURCE_LOCALE, namespace, key, values))
  return (
    textFrom(locale, namespace, key, values) ??
    textFrom(SOURCE_LOCALE, namespace, key, values) ??
    key
  )
}
