import {
  isRecord,
  type JsonRecord,
  readText,
  recordsOf,
  textOf,
  textsOf,
} from '../../../shared/json'
import { inPageLanguage } from '../../lib/i18n'

/** A text that somebody outside the page wrote for people: in the page's language, where that is known. */
export function saidOf(value: unknown): string {
  const text = textOf(value)
  return inPageLanguage(text) ?? text
}

export type Identified = JsonRecord & { readonly id: string }

/** The entries of a list that have an id. */
export const identified = (value: unknown): readonly Identified[] =>
  recordsOf(value).flatMap((entry) => {
    const id = textOf(entry['id'])
    return id ? [{ ...entry, id }] : []
  })

const optional =
  <Value>(fits: (value: unknown) => value is Value) =>
  (value: unknown): Value | undefined =>
    fits(value) ? value : undefined

const READERS = {
  text: readText,
  /** For people, in their language where that is known. */
  said: (value: unknown) => (readText(value) === undefined ? undefined : saidOf(value)),
  number: optional((value): value is number => Number.isFinite(value)),
  /** A text or milliseconds. */
  time: optional(
    (value): value is string | number => typeof value === 'string' || Number.isFinite(value),
  ),
  flag: optional((value): value is boolean => typeof value === 'boolean'),
  record: optional(isRecord),
  records: (value: unknown) => (Array.isArray(value) ? recordsOf(value) : undefined),
  texts: (value: unknown) => (Array.isArray(value) ? textsOf(value) : undefined),
} as const

/** The fields of a record that the page relies on, with what each holds. */
type Shape = Readonly<Record<string, keyof typeof READERS>>

/** A record as it came, of which these fields are there in their kind or not at all. */
export type Shaped<Fields extends Shape> = JsonRecord & {
  readonly [Name in keyof Fields]?: NonNullable<ReturnType<(typeof READERS)[Fields[Name]]>>
}

/** Takes a record from outside. A field of another kind than expected counts as missing. */
export function shaped<const Fields extends Shape>(
  record: JsonRecord,
  shape: Fields,
): Shaped<Fields> {
  const known = Object.entries(shape).filter(([name]) => record[name] !== undefined)
  const read = known.map(([name, kind]) => [name, READERS[kind](record[name])])
  return { ...record, ...Object.fromEntries(read) }
}
