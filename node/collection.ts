import { join } from 'node:path'
import { asList, isRecord, type JsonRecord, parseJson } from '../shared/json'
import { entriesLeftIn, readEntries } from './damaged'
import { writeJson } from './files'
import { writtenMap } from './written-map'

export type Item = JsonRecord & { readonly id: string }

/** A short list of records in one file: pins, projects, schedules and the like. */
export interface Collection<T extends Item = Item> {
  all(): readonly T[]
  get(id: string): T | undefined
  /** Replaces the record of that id, or adds it at the end. */
  put(item: T): Promise<T>
  /** The same for several, in one write. */
  putAll(items: readonly T[]): Promise<void>
  remove(test: (item: T) => boolean): Promise<number>
  /** How often that was done since the start. */
  changes(): number
}

/**
 * The records of a type are trusted to have its fields: nobody else writes the file.
 *
 * @param texts without which a record would break the list of all. One that has lost them counts as damaged.
 */
export function openCollection<T extends Item = Item>(
  root: string,
  name: string,
  texts: readonly (keyof T & string)[] = [],
): Collection<T> {
  const path = join(root, `${name}.json`)
  const isItem = (value: unknown): value is T =>
    isRecord(value) && ['id', ...texts].every((field) => typeof value[field] === 'string')
  const areItems = (value: unknown): value is readonly T[] =>
    Array.isArray(value) && value.every(isItem)
  const itemsLeftIn = (text: string): readonly T[] => {
    const list = parseJson(text)
    return (Array.isArray(list) ? asList(list) : entriesLeftIn(text)).filter(isItem)
  }
  const known = readEntries(path, areItems, itemsLeftIn) ?? []
  const items = writtenMap<T>(
    known.map((item) => [item.id, item]),
    (all) => writeJson(path, [...all.values()]),
  )

  return {
    changes: items.changes,
    all: () => [...items.all.values()],
    get: (id) => items.all.get(id),
    async put(item) {
      await items.change(new Map([[item.id, item]]))
      return item
    },
    async putAll(several) {
      if (several.length > 0) await items.change(new Map(several.map((item) => [item.id, item])))
    },
    async remove(test) {
      const gone = [...items.all.values()].filter(test)
      if (gone.length > 0) await items.change(new Map(gone.map(({ id }) => [id, undefined])))
      return gone.length
    },
  }
}
