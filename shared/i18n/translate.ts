import type { Messages } from './locales/messages'

export type Namespace = keyof Messages
export type TextKey<N extends Namespace> = keyof Messages[N] & string

/** The keys of the texts that need no arguments: for tables whose rows name their own text. */
export type PlainTextKey<N extends Namespace> = {
  [Key in TextKey<N>]: Messages[N][Key] extends null ? Key : never
}[TextKey<N>]

type Together<Union> = (Union extends unknown ? (one: Union) => void : never) extends (
  all: infer All,
) => void
  ? All
  : never

/** For a key that may be one of several, the arguments of all of them. */
type Variables<Needed> = [Needed] extends [null]
  ? readonly []
  : readonly [variables: Readonly<Together<Exclude<Needed, null>>>]

/**
 * Gives the text of a key of one namespace. Shared functions that word something for people take
 * one as their last argument, English by default: the page passes its own, in its language.
 */
export type Translate<N extends Namespace> = <Key extends TextKey<N>>(
  key: Key,
  ...variables: Variables<Messages[N][Key]>
) => string

export interface Catalogue {
  readonly [key: string]: string | Catalogue
}

type Value = string | number | boolean | Date | null | undefined
export type Values = Readonly<Record<string, Value>>

/** How a language writes what stands in its messages. */
export interface Notation {
  readonly plurals: Intl.PluralRules
  readonly count: (count: number) => string
  /** An argument by itself. Its type is "number", "date" or "time" where the message names one. */
  readonly argument: (name: string, value: Value, type?: string) => string
}

/** Enough for the shared texts, which name no types. */
const plainEnglish: Notation = {
  plurals: new Intl.PluralRules('en'),
  count: String,
  argument: (_, value, type) => (type === undefined ? String(value ?? '') : ''),
}

/** The text at a dotted key. Nothing for a missing key, or one that names a group. */
export function textAt(catalogue: Catalogue, key: string): string | undefined {
  let found: string | Catalogue | undefined = catalogue
  for (const segment of key.split('.')) {
    found = typeof found === 'object' && Object.hasOwn(found, segment) ? found[segment] : undefined
  }
  return typeof found === 'string' ? found : undefined
}

/** A translator over an English catalogue, for where there is no page to ask. */
export function sourceTranslator<N extends Namespace>(catalogue: Catalogue): Translate<N> {
  return (key, ...[variables]) => {
    const text = textAt(catalogue, key)
    return text === undefined ? key : formatMessage(text, (variables ?? {}) as Values)
  }
}

/**
 * Formats the part of ICU messages that our texts use: arguments, plurals and selections. The usual
 * libraries do more, but weigh as much as all texts of a screen, and are slow where many are drawn.
 */
export function formatMessage(
  message: string,
  values: Values,
  notation: Notation = plainEnglish,
  count?: string,
): string {
  let result = ''
  for (let at = 0; at < message.length; at += 1) {
    const character = message.charAt(at)
    if (character === '{') {
      const end = matchingBrace(message, at)
      result += formatArgument(message.slice(at + 1, end), values, notation, count)
      at = end
    } else {
      result += character === '#' && count !== undefined ? count : character
    }
  }
  return result
}

/** @param body what stands between the braces */
function formatArgument(body: string, values: Values, notation: Notation, count?: string): string {
  const [, name = '', type, cases = ''] =
    /^\s*(\S+?)\s*(?:,\s*(\w+)\s*(?:,(.*))?)?$/s.exec(body) ?? []
  const value = values[name]
  if (type !== 'plural' && type !== 'select') return notation.argument(name, value, type)
  const options = parseOptions(cases)
  if (type === 'select') {
    const chosen = options.get(String(value)) ?? options.get('other') ?? ''
    return formatMessage(chosen, values, notation, count)
  }
  const number = Number(value ?? Number.NaN)
  const chosen =
    options.get(`=${number}`) ??
    options.get(notation.plurals.select(number)) ??
    options.get('other')
  return formatMessage(chosen ?? '', values, notation, notation.count(number))
}

function matchingBrace(text: string, start: number): number {
  let depth = 0
  for (let at = start; at < text.length; at += 1) {
    const character = text.charAt(at)
    if (character === '{') depth += 1
    if (character === '}') depth -= 1
    if (depth === 0) return at
  }
  throw new Error(`Unbalanced braces in message: ${text}`)
}

/** Reads `one {...} other {...}` into its cases. */
function parseOptions(text: string): ReadonlyMap<string, string> {
  const options = new Map<string, string>()
  for (let at = 0, open = text.indexOf('{'); open >= 0; open = text.indexOf('{', at)) {
    const close = matchingBrace(text, open)
    options.set(text.slice(at, open).trim(), text.slice(open + 1, close))
    at = close + 1
  }
  return options
}
