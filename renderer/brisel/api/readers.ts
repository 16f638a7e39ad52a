import { asRecord, recordsOf, textOf, textsOf } from '../../../shared/json'
import { saidOf } from '../lib/records'

/**
 * Takes a value from outside, whatever it is, and answers with the kind that the page relies on. What
 * the server says that it tells has to be of the kind `Told`, or the page does not compile.
 */
export interface Read<Value, Told = never> {
  (value: unknown): Value
  readonly reads?: (told: Told) => void
}
type Fields = Readonly<Record<string, Read<unknown>>>
type ToldFor<Reader> = Reader extends Read<unknown, infer Told> ? Told : unknown
type MayLack<Shape extends Fields> = {
  [Name in keyof Shape]: undefined extends ReturnType<Shape[Name]> ? Name : never
}[keyof Shape]

export type ReadRecord<Shape extends Fields> = {
  readonly [Name in Exclude<keyof Shape, MayLack<Shape>>]: ReturnType<Shape[Name]>
} & { readonly [Name in MayLack<Shape>]?: ReturnType<Shape[Name]> }

export const raw = (value: unknown): unknown => value
export const text: Read<string, string> = textOf
/** For people, in their language where that is known. */
export const said: Read<string, string> = saidOf
export const texts: Read<readonly string[], readonly string[]> = textsOf
export const flag: Read<boolean, boolean> = (value) => value === true
export const number: Read<number, number> = (value) => (Number.isFinite(value) ? Number(value) : 0)

/** Null counts as missing. */
export const maybe =
  <Value, Told>(read: Read<Value, Told>): Read<Value | undefined, Told | null> =>
  (value) =>
    value === undefined || value === null ? undefined : read(value)

export const listOf =
  <Value, Told>(read: Read<Value, Told>): Read<readonly Value[], readonly Told[]> =>
  (value) =>
    recordsOf(value).map(read)

export const mapOf =
  <Value, Told>(
    read: Read<Value, Told>,
  ): Read<Readonly<Record<string, Value>>, Readonly<Record<string, Told>>> =>
  (value) =>
    Object.fromEntries(Object.entries(asRecord(value)).map(([name, one]) => [name, read(one)]))

/** Several fields of one kind. */
export const all = <const Name extends string, Field>(
  read: Field,
  ...names: readonly Name[]
): Readonly<Record<Name, Field>> =>
  Object.fromEntries(names.map((name) => [name, read])) as Record<Name, Field>

/** The fields named here, and no others. */
export function recordOf<const Shape extends Fields>(
  shape: Shape,
): Read<ReadRecord<Shape>, { readonly [Name in keyof Shape]: ToldFor<Shape[Name]> }> {
  const fields = Object.entries(shape)
  return (value) => {
    const record = asRecord(value)
    const read = fields.map(([name, readField]) => [name, readField(record[name])])
    return Object.fromEntries(read) as ReadRecord<Shape>
  }
}

/** Some answers are an object for one thing's sake. */
export const only =
  <const Name extends string, Value, Told>(
    name: Name,
    read: Read<Value, Told>,
  ): Read<Value, Readonly<Record<Name, Told>>> =>
  (value) =>
    read(asRecord(value)[name])

export const itemsOf = <Value, Told>(read: Read<Value, Told>) => only('items', listOf(read))
export const textItems = only('items', texts)
