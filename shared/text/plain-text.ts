import type { SupportedLocale } from '../i18n/locales'

/** How texts were written before all agreed. A western one fits any bytes, so it comes last. */
const OLDER: Readonly<Partial<Record<SupportedLocale, readonly string[]>>> = {
  ja: ['shift_jis', 'euc-jp'],
  ko: ['euc-kr'],
  'zh-CN': ['gb18030'],
}

const decodeAs = (encoding: string, bytes: Uint8Array): string | null => {
  try {
    const decoder = new TextDecoder(encoding, { fatal: true })
    return decoder.encoding === 'windows-1252' ? decodeWestern(bytes) : decoder.decode(bytes)
  } catch {
    // It was written in another way.
    return null
  }
}

/** The text that bytes stand for, or null where they are no text. */
export function decodeText(bytes: Uint8Array, locale: SupportedLocale): string | null {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  if (isBinary(bytes)) return null
  const text = decodeAs('utf-8', bytes)
  if (text !== null) return text
  const damaged = new TextDecoder().decode(bytes)
  if (isDamaged(damaged, SURELY)) return damaged
  const said = saidIn(bytes)
  for (const encoding of [...(said ? [said] : []), ...(OLDER[locale] ?? [])]) {
    const older = decodeAs(encoding, bytes)
    if (older !== null) return older
  }
  return isDamaged(damaged, PROBABLY) ? damaged : decodeWestern(bytes)
}

/** Pages, styles and XML say at their beginning how they are written. Who can read that much has no UTF-16. */
const SAID =
  /(?:^\s*@charset "|^<\?xml[^>]+encoding=["']|<meta[^>]+charset=["']?)(?!utf-16)(?<encoding>[\w-]+)/i
const LONGEST_START = 4096

const saidIn = (bytes: Uint8Array): string | undefined =>
  SAID.exec(decodeWestern(bytes.subarray(0, LONGEST_START)))?.groups?.encoding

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

export const decodeWestern = (bytes: Uint8Array): string =>
  new TextDecoder('latin1').decode(bytes).replaceAll(/[\x80-\x9f]/g, westernCharacter)

/** What Windows has at 80 to 9F. Some versions of Node decode it as Latin-1, which has nothing there. */
const WESTERN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'
const westernCharacter = (given: string) => WESTERN.charAt(given.charCodeAt(0) - 0x80)

const TAB = 9
const CARRIAGE_RETURN = 13
const ESCAPE = 27

/** Logs and old files have a few of them. Of anything packed or compiled they are a tenth and more. */
const MOST_NO_TEXT = 0.01

function isBinary(bytes: Uint8Array): boolean {
  const most = bytes.length * MOST_NO_TEXT
  let count = 0
  // Of a long log, an iterator or a call for each byte would take a second and more.
  for (let at = 0; at < bytes.length; at += 1) if (isNoText(bytes[at] ?? 0)) count += 1
  return count > most
}

const isNoText = (byte: number) =>
  byte < 32 && (byte < TAB || byte > CARRIAGE_RETURN) && byte !== ESCAPE
