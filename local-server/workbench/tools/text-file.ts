import { SOURCE_LOCALE } from '../../../shared/i18n/locales'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import { decodeText } from '../../../shared/text/plain-text'
import { orIfMissing, readForeign } from '../../../node/files'

export type TextFile =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'none' }
  /** Not all of it would come back as it was: a picture, or a text in older letters. */
  | { readonly kind: 'other'; readonly text: string }

/** @param locale tells in which letters older files are written */
export async function readTextFile(
  path: string,
  locale: SupportedLocale = SOURCE_LOCALE,
): Promise<TextFile> {
  const bytes = await orIfMissing(readForeign(path), null)
  if (!bytes) return { kind: 'none' }
  const text = bytes.toString('utf8')
  const isWhole = !bytes.includes(0) && Buffer.from(text).equals(bytes)
  return isWhole
    ? { kind: 'text', text }
    : { kind: 'other', text: decodeText(bytes, locale) ?? text }
}
