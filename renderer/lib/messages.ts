import { IntlMessageFormat } from 'intl-messageformat'
import { PSEUDO_LOCALE, SOURCE_LOCALE, type Locale } from '../../shared/i18n/locales'
import { pseudoLocalize } from '../../shared/i18n/pseudo'
import { textAt, type Catalogue } from '../../shared/i18n/translate'

type Values = Readonly<Record<string, unknown>>

interface Texts {
  readonly catalogue: Catalogue
  /** Those shown before, ready to be shown again. Empty where nobody has translated one yet. */
  readonly ready: Map<string, string | IntlMessageFormat>
}

const loaded = new Map<string, Texts>()
const nameOf = (locale: Locale, namespace: string): string => `${locale} ${namespace}`

/** Which texts a file holds, by its name. */
export const namespaceOf = (path: string): string =>
  path.slice(path.lastIndexOf('/') + 1, -'.json'.length)

export const hasCatalogue = (locale: Locale, namespace: string): boolean =>
  loaded.has(nameOf(locale, namespace))

export function addCatalogue(locale: Locale, namespace: string, catalogue: Catalogue): void {
  loaded.set(nameOf(locale, namespace), { catalogue, ready: new Map() })
}

/** Number and date formats are slow to make, so all texts share them. */
function shared<Args extends readonly unknown[], Format>(make: (...args: Args) => Format) {
  const made = new Map<string, Format>()
  return (...args: Args): Format => {
    const id = JSON.stringify(args)
    const format = made.get(id) ?? make(...args)
    made.set(id, format)
    return format
  }
}

const formatters = {
  getNumberFormat: shared(
    (locales?: string | string[], options?: object) => new Intl.NumberFormat(locales, options),
  ),
  getDateTimeFormat: shared(
    (...args: ConstructorParameters<typeof Intl.DateTimeFormat>) =>
      new Intl.DateTimeFormat(...args),
  ),
  getPluralRules: shared(
    (...args: ConstructorParameters<typeof Intl.PluralRules>) => new Intl.PluralRules(...args),
  ),
}

/** Whether a text reads as it is written: no arguments, and no quoting of what would be one. */
const isPlain = (text: string): boolean => !/[{}]|''/.test(text)

function prepare(locale: Locale, { catalogue, ready }: Texts, key: string) {
  const text = textAt(catalogue, key) ?? ''
  const message = isPlain(text)
    ? text
    : new IntlMessageFormat(text, locale, undefined, { ignoreTag: true, formatters })
  ready.set(key, message)
  return message
}

function textFrom(locale: Locale, namespace: string, key: string, values: Values): string {
  const texts = loaded.get(nameOf(locale, namespace))
  if (!texts) return ''
  try {
    const message = texts.ready.get(key) ?? prepare(locale, texts, key)
    return typeof message === 'string' ? message : String(message.format(values))
  } catch {
    // A value is missing: the text as it was written still says more than nothing.
    return textAt(texts.catalogue, key) ?? ''
  }
}

/** The text in a language, else in English, else its key. */
export function textIn(locale: Locale, namespace: string, key: string, values: Values): string {
  if (locale === PSEUDO_LOCALE) return pseudoLocalize(textIn(SOURCE_LOCALE, namespace, key, values))
  return (
    textFrom(locale, namespace, key, values) ||
    textFrom(SOURCE_LOCALE, namespace, key, values) ||
    key
  )
}
