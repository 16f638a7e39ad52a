import * as memory from 'fake-indexeddb'
import { type KeptContent, lettersIn, MOST_KEPT_LETTERS } from '../../../../shared/page-memory'
import {
  contentOf,
  databaseOf,
  entryOf,
  fill,
  planOf,
  type Table,
  tableOf,
  type Tables,
  tablesOf,
} from './content'

type Told = Map<string, Map<string, string>>

/** What is kept of the tables themselves is counted only now and then. */
const MOST_LETTERS = MOST_KEPT_LETTERS - 20_000

/** Sees what the library makes for the page. */
function watch<Made>(
  method: 'createObjectStore' | 'transaction',
  see: (made: Made, database: IDBDatabase) => void,
): void {
  const { prototype } = memory.IDBDatabase
  const make = Reflect.get(prototype, method) as (...asked: readonly unknown[]) => Made
  Reflect.set(prototype, method, function (this: IDBDatabase, ...asked: readonly unknown[]) {
    const made = Reflect.apply(make, this, asked)
    see(made, this)
    return made
  })
}

/** Takes no more than can be kept: the page hears of it as in any browser whose disk is full. */
function limitTables(told: Told, lettersElsewhere: () => number): void {
  const exactly = (tables: Tables) =>
    [...new Map(told).set(tables.name, contentOf(tables)).values()]
      .map(lettersIn)
      .reduce((sum, letters) => sum + letters, 0)
  /** Never less than there are. */
  let letters = [...told.values()].reduce((sum, content) => sum + lettersIn(content), 0)
  const isFull = () => lettersElsewhere() + letters > MOST_LETTERS

  watch('createObjectStore', (made: IDBObjectStore) => {
    const table: Table = tableOf(made)
    const store = table.storeRecord.bind(table)
    table.storeRecord = (row, isNew, undo) => {
      const before = undo?.length
      const key = store(row, isNew, undo)
      if (!undo) return key
      try {
        letters += entryOf(table, row).join('').length
        if (isFull()) letters = exactly(table.rawDatabase)
        if (isFull()) throw new DOMException('There is no more room.', 'QuotaExceededError')
        return key
      } catch (error) {
        // The page may go on without what can't be kept.
        for (const takeBack of undo.slice(before)) takeBack()
        throw error
      }
    }
  })
}

/**
 * Gives the page databases where its frame has none. They lie in memory; what they hold is told, and found
 * again, as what the page keeps in its storage.
 * @param lettersElsewhere what the page keeps beside them: both share one limit
 */
export function keepDatabases(
  kept: KeptContent,
  lettersElsewhere: () => number,
  changed: (name: string, value: string | null) => void,
): void {
  /** As each database was told last, whatever other views have told since. */
  const told: Told = new Map()
  for (const [name, value] of kept) {
    const database = databaseOf(name)
    const content = told.get(database) ?? new Map<string, string>()
    told.set(database, content.set(name, value))
  }
  limitTables(told, lettersElsewhere)

  const tell = (database: string, content: Map<string, string>) => {
    const before = told.get(database) ?? new Map<string, string>()
    told.set(database, content)
    for (const [name, value] of content) if (before.get(name) !== value) changed(name, value)
    for (const name of before.keys()) if (!content.has(name)) changed(name, null)
  }
  /** Before the page hears of it, which may then begin anew at once. */
  const tellAfter = (transaction: IDBTransaction | null, database: IDBDatabase) => {
    const tables = tablesOf(database)
    transaction?.addEventListener('complete', () => tell(tables.name, contentOf(tables)))
  }
  watch('transaction', (begun: IDBTransaction, database) => {
    if (begun.mode !== 'readonly') tellAfter(begun, database)
  })

  class Databases extends memory.IDBFactory {
    readonly #areFilled = Promise.all([...told].map((one) => this.#fill(...one)))

    /** Whoever opens it meanwhile waits for that. */
    #fill(name: string, content: KeptContent): Promise<void> {
      const plan = planOf(name, content)
      if (!plan) return Promise.resolve()
      const request = super.open(name, plan.version)
      request.addEventListener('upgradeneeded', () => fill(request.result, plan, content))
      return new Promise((resolve) => {
        request.addEventListener('error', () => resolve())
        request.addEventListener('success', () => {
          request.result.close()
          resolve()
        })
      })
    }

    override open(name: string, version?: number): IDBOpenDBRequest {
      const request = super.open(name, version)
      request.addEventListener('upgradeneeded', () =>
        tellAfter(request.transaction, request.result),
      )
      return request
    }

    override deleteDatabase(name: string): IDBOpenDBRequest {
      const request = super.deleteDatabase(name)
      request.addEventListener('success', () => tell(name, new Map()))
      return request
    }

    override async databases(): Promise<IDBDatabaseInfo[]> {
      await this.#areFilled
      return super.databases()
    }
  }

  const { default: _unused, forceCloseDatabase: _alsoUnused, ...parts } = memory
  for (const [name, value] of Object.entries({ ...parts, indexedDB: new Databases() })) {
    Object.defineProperty(window, name, { value, configurable: true, writable: true })
  }
}
