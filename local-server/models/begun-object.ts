import { asRecord, isRecord, isText, type JsonRecord, parseJson } from '../../shared/json'
import type { ModelCall } from './model'

/** The arguments of a call. What broke off must not be done by halves. */
export function readArgs(written: string): Pick<ModelCall, 'args' | 'begun'> {
  const value = parseLoosely(written) ?? parseLoosely(withoutSurroundings(written))
  // Some models write the object as a text.
  const args = isText(value) ? parseLoosely(value) : value
  return isRecord(args) ? { args } : { args: {}, begun: readBegunObject(written) }
}

/** Marks and braces that close what was never opened. */
const LEFT_OVER = /^(?:[\s`}]|<[^<>{}]*>)*$/

/** Some put the object into a fence, leave marks behind it, or write it twice. */
function withoutSurroundings(written: string): string {
  const text = written.replace(/^[\s`]*(?:json\s*)?(?=\{)/, '')
  const object = text.slice(0, lengthOfObject(text))
  const rest = text.slice(object.length)
  return LEFT_OVER.test(rest) || rest.trim() === object ? object : written
}

/** Reads a JSON object that broke off, with what had come of its last text. Empty where nothing can be made of it. */
export function readBegunObject(written: string): JsonRecord {
  const { end, missing } = lookThrough(written)
  return asRecord(parseLoosely(written.slice(0, end) + missing))
}

/** How long the object is that a text begins with. One that broke off takes all of it. */
export function lengthOfObject(written: string): number {
  const { end, missing } = lookThrough(written)
  return missing === '' ? end : written.length
}

/** Where the first object ends, or the last whole sign of one that broke off, and what would close it. */
function lookThrough(written: string): { readonly end: number; readonly missing: string } {
  const open: string[] = []
  let isInText = false
  for (let at = 0; at < written.length; at += 1) {
    const sign = written[at]
    if (isInText && sign === '\\') {
      const length = lengthOfSign(written.slice(at, at + 6))
      if (at + length > written.length) return { end: at, missing: `"${closing(open)}` }
      at += length - 1
    } else if (sign === '"') isInText = !isInText
    else if (isInText) continue
    else if (sign === '{') open.push('}')
    else if (sign === '[') open.push(']')
    else if ((sign === '}' || sign === ']') && open.pop() !== undefined && open.length === 0) {
      return { end: at + 1, missing: '' }
    }
  }
  return { end: written.length, missing: (isInText ? '"' : '') + closing(open) }
}

const closing = (open: readonly string[]) => open.toReversed().join('')

/** One beyond the first 65,536 is written as two, which mean nothing alone. */
const lengthOfSign = (escaped: string) =>
  escaped[1] !== 'u' ? 2 : /^\\ud[89ab]/i.test(escaped) ? 12 : 6

/** Also one without an end: else each quotation mark in it would be looked at as a beginning. */
const JSON_TEXT = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)/g
const LAST_COMMA = /("[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$))|,(?=\s*[}\]])/g
const ODD_SIGN = /(\\(?:["\\/bfnrt]|u[\da-fA-F]{4}))|\\'|[\\\p{Cc}]/gu

/** Small models write line breaks and backslashes into a text of JSON as they are, and a comma after the last entry. */
export const parseLoosely = (written: string): unknown =>
  parseJson(written) ??
  parseJson(
    written
      .replaceAll(JSON_TEXT, (text) =>
        text.replaceAll(
          ODD_SIGN,
          (sign, sound?: string) =>
            sound ?? (sign === "\\'" ? "'" : JSON.stringify(sign).slice(1, -1)),
        ),
      )
      .replaceAll(LAST_COMMA, (_, text?: string) => text ?? ''),
  )
