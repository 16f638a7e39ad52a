/** Addresses as people type and paste them. */
import { trimmed } from '../../../../shared/json'

const LETTER = String.raw`[a-z\d\u00a1-\uffff]`
const LABEL = `${LETTER}(?:[a-z\\d\\u00a1-\\uffff-]{0,61}${LETTER})?`
const ATOM = String.raw`[a-z\d!#$%&'*+/=?^_\x60{|}~\-]+`
/** A name of the highest level has no figures, unless it is written in their encoded form. */
const LAST = String.raw`(?!-)[a-z\u00a1-\uffff\-]{2,63}(?<!-)|xn--[a-z\d]{1,59}`
const ADDRESS = new RegExp(`^${ATOM}(?:\\.${ATOM})*@${LABEL}(?:\\.${LABEL})*\\.(?:${LAST})$`, 'iu')
const MAX_LENGTH = 320

export function isValidEmail(value: unknown): boolean {
  const address = trimmed(value)
  return address.length <= MAX_LENGTH && ADDRESS.test(address)
}

/** What parts addresses in a list. */
export const EMAIL_SEPARATORS = /[\s,;]+/

const NAME = String.raw`"[^"\n]*"\s*|(?:[^\s"<>,;@]+[^\S\n]+)*[^\s"<>,;@]*`
const NAMED_ADDRESS = new RegExp(`(?<![^\\s,;>])(?:${NAME})<([^<>\\s]+@[^<>\\s]+)>`, 'g')

/** Pieces of what was typed or pasted. Mail programs write a name before an address: `Mira Lund <mira@example.com>`. */
export const addressesIn = (text: string): readonly string[] =>
  text
    .replaceAll(NAMED_ADDRESS, ' $1 ')
    .split(EMAIL_SEPARATORS)
    .filter((piece) => piece !== '')

export interface ParsedEmails {
  readonly valid: readonly string[]
  readonly invalid: readonly string[]
}

/** Each address once, in small letters, in the order in which it was written. */
export function parseEmailList(text: string): ParsedEmails {
  const pieces = text.split(EMAIL_SEPARATORS).map((piece) => piece.toLowerCase())
  const written = [...new Set(pieces)].filter((piece) => piece !== '')
  return {
    valid: written.filter(isValidEmail),
    invalid: written.filter((piece) => !isValidEmail(piece)),
  }
}
