import { isUtf8 } from 'node:buffer'
import type { SupportedLocale } from '../../shared/i18n/locales'

/** How texts were written before all agreed. A western one fits any bytes, so it comes last. */
const OLDER: Readonly<Partial<Record<SupportedLocale, readonly string[]>>> = {
  ja: ['shift_jis', 'euc-jp'],
  ko: ['euc-kr'],
  'zh-CN': ['gb18030'],
}

/** The text that bytes stand for, or null where they are no text. */
export function decodeText(bytes: Buffer, locale: SupportedLocale): string | null {
  const mark = bytes.toString('latin1', 0, 2)
  if (mark === '\xff\xfe') return new TextDecoder('utf-16le').decode(bytes)
  if (mark === '\xfe\xff') return new TextDecoder('utf-16be').decode(bytes)
  if (bytes.some(isNoText)) return null
  const text = new TextDecoder().decode(bytes)
  if (isUtf8(bytes) || isDamaged(text, SURELY)) return text
  for (const encoding of OLDER[locale] ?? []) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes)
    } catch {
      // It was written in another way.
    }
  }
  return isDamaged(text, PROBABLY) ? text : decodeWestern(bytes)
}

/** How many letters are right for each that is not. In other encodings, hardly any are. */
const SURELY = 10
const PROBABLY = 1
const DAMAGED = 0xfffd

/** A wrong letter, or an end that was cut off, doesn't make another encoding of a text. */
function isDamaged(text: string, right: number): boolean {
  let wrong = 0
  let known = 0
  for (let at = 0; at < text.length; at += 1) {
    const code = text.charCodeAt(at)
    if (code === DAMAGED) wrong += 1
    else if (code > 0x7f) known += 1
  }
  return known >= wrong * right
}

export const decodeWestern = (bytes: Buffer): string =>
  bytes.toString('latin1').replaceAll(/[\x80-\x9f]/g, westernCharacter)

/** What Windows has at 80 to 9F. Some versions of Node decode it as Latin-1, which has nothing there. */
const WESTERN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'
const westernCharacter = (given: string) => WESTERN.charAt(given.charCodeAt(0) - 0x80)

const TAB = 9
const CARRIAGE_RETURN = 13
const ESCAPE = 27

const isNoText = (byte: number) =>
  byte < 32 && (byte < TAB || byte > CARRIAGE_RETURN) && byte !== ESCAPE
