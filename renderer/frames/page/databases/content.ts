import { asList, asText, parseJson } from '../../../../shared/json'
import type { KeptContent } from '../../../../shared/page-memory'
import { fromText, toText } from './value-text'

/** What databases hold is kept beside what the page wrote into its storage, under names of its own. */
const MARK = 'brisel-database:'
export const isOfDatabase = (name: string): boolean => name.startsWith(MARK)

const nameOf = (...parts: readonly string[]): string => MARK + JSON.stringify(parts)
const partsOf = (name: string): readonly string[] =>
  asList(parseJson(name.slice(MARK.length))).map(asText)
export const databaseOf = (name: string): string => partsOf(name)[0] ?? ''

interface Row {
  readonly key: unknown
  readonly value: unknown
}
interface Index {
  readonly keyPath: string | string[]
  readonly multiEntry: boolean
  readonly unique: boolean
}

/** What the library holds of a table. It can be read before the page hears that all is stored. */
export interface Table {
  readonly name: string
  readonly rawDatabase: Tables
  readonly keyPath: string | string[] | null
  readonly autoIncrement: boolean
  readonly keyGenerator: { num: number } | null
  readonly records: { values(): Iterable<Row> }
  readonly rawIndexes: ReadonlyMap<string, Index>
  /** @param undo left out where something is taken back */
  storeRecord: (row: Row, isNew: boolean, undo?: readonly (() => void)[]) => unknown
}
export interface Tables {
  readonly name: string
  readonly version: number
  readonly rawObjectStores: ReadonlyMap<string, Table>
}
export const tablesOf = (database: IDBDatabase) => Reflect.get(database, '_rawDatabase') as Tables
export const tableOf = (store: IDBObjectStore) => Reflect.get(store, '_rawObjectStore') as Table

const indexPlan = ([name, { keyPath, multiEntry, unique }]: readonly [string, Index]) => ({
  name,
  keyPath,
  multiEntry,
  unique,
})
const tablePlan = ([name, table]: readonly [string, Table]) => ({
  name,
  keyPath: table.keyPath,
  autoIncrement: table.autoIncrement,
  lastKey: table.keyGenerator?.num ?? 0,
  indexes: [...table.rawIndexes].map(indexPlan),
})
interface Plan {
  readonly version: number
  readonly tables: readonly ReturnType<typeof tablePlan>[]
}

/** A row that stays as it is is written once. */
const written = new WeakMap<Row, readonly [key: string, value: string]>()

/** What is kept of a row, and under which name. */
export function entryOf({ rawDatabase, name }: Table, row: Row): readonly [string, string] {
  const texts = written.get(row) ?? [toText(row.key), toText(row.value)]
  written.set(row, texts)
  const [key, value] = texts
  return [nameOf(rawDatabase.name, name, key), value]
}

/** Each row by itself, so that two views of a page that add something don't write over each other. */
export function contentOf({ name, version, rawObjectStores }: Tables): Map<string, string> {
  const plan: Plan = { version, tables: [...rawObjectStores].map(tablePlan) }
  const content = new Map([[nameOf(name), JSON.stringify(plan)]])
  for (const table of rawObjectStores.values()) {
    for (const row of table.records.values()) content.set(...entryOf(table, row))
  }
  return content
}

export const planOf = (database: string, content: KeptContent): Plan | null =>
  parseJson(content.get(nameOf(database)) ?? '') as Plan | null

/** Makes a database again that has just been created. */
export function fill(database: IDBDatabase, plan: Plan, content: KeptContent): void {
  const tables = new Map<string | undefined, Table>()
  for (const { name, keyPath, autoIncrement, lastKey, indexes } of plan.tables) {
    const store = database.createObjectStore(name, { keyPath, autoIncrement })
    for (const index of indexes) store.createIndex(index.name, index.keyPath, index)
    const table = tableOf(store)
    if (table.keyGenerator) table.keyGenerator.num = lastKey
    tables.set(name, table)
  }
  for (const [name, value] of content) {
    const [, table, key] = partsOf(name)
    if (key) tables.get(table)?.storeRecord({ key: fromText(key), value: fromText(value) }, false)
  }
}
