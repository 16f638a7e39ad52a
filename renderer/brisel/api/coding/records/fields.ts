import { asRecord, isRecord, recordsOf, textOf, textsOf } from '../../../../../shared/json'
import { saidOf } from '../../../lib/records'

/** Takes a value from outside, whatever it is, and answers with the kind that the page relies on. */
type Read<Value> = (value: unknown) => Value
type Fields = Readonly<Record<string, Read<unknown>>>
type MayLack<Shape extends Fields> = {
  [Name in keyof Shape]: undefined extends ReturnType<Shape[Name]> ? Name : never
}[keyof Shape]

export type ReadRecord<Shape extends Fields> = {
  readonly [Name in Exclude<keyof Shape, MayLack<Shape>>]: ReturnType<Shape[Name]>
} & { readonly [Name in MayLack<Shape>]?: ReturnType<Shape[Name]> }

export const text = textOf
/** For people, in their language where that is known. */
export const said = saidOf
export const texts = textsOf
export const flag = (value: unknown): boolean => value === true
export const number = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0)

/** Null counts as missing. */
export const maybe =
  <Value>(read: Read<Value>): Read<Value | undefined> =>
  (value) =>
    value === undefined || value === null ? undefined : read(value)

export const listOf =
  <Value>(read: Read<Value>): Read<readonly Value[]> =>
  (value) =>
    recordsOf(value).map(read)

export const mapOf =
  <Value>(read: Read<Value>): Read<Readonly<Record<string, Value>>> =>
  (value) =>
    Object.fromEntries(Object.entries(asRecord(value)).map(([name, one]) => [name, read(one)]))

/** The fields named here, and no others. */
export function recordOf<const Shape extends Fields>(shape: Shape): Read<ReadRecord<Shape>> {
  const fields = Object.entries(shape)
  return (value) => {
    const record = asRecord(value)
    const read = fields.map(([name, readField]) => [name, readField(record[name])])
    return Object.fromEntries(read) as ReadRecord<Shape>
  }
}

/** Lists come as the `items` of an object. */
export const itemsOf =
  <Value>(read: Read<Value>): Read<readonly Value[]> =>
  (value) =>
    listOf(read)(isRecord(value) ? value['items'] : undefined)
