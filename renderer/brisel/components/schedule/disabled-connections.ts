/** Which connections the runs of a schedule may not use. */
import { type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { connectionKey } from '../../lib/disabled-connections'

/** As the server keeps it. */
export interface DisabledConnection extends JsonRecord {
  readonly engine: string
  readonly name: string
  /** Of a database, which may get another name. */
  readonly datasource_id?: number
}

function normalized(entry: JsonRecord): DisabledConnection | null {
  const engine = textOf(entry['engine']).trim()
  const name = textOf(entry['name']).trim()
  if (engine === '' || name === '') return null
  const id = datasourceIdOf(entry)
  return { engine, name, ...(id === null ? {} : { datasource_id: id }) }
}

function datasourceIdOf(entry: JsonRecord): number | null {
  const id = Number(entry['datasource_id'] ?? entry['datasourceId'])
  return Number.isSafeInteger(id) && id > 0 ? id : null
}

export const normalizeDisabledConnections = (list: unknown): readonly DisabledConnection[] =>
  recordsOf(list).flatMap((entry) => normalized(entry) ?? [])

const keyOf = ({ engine, name }: JsonRecord): string => connectionKey(textOf(engine), textOf(name))

/** A database is known by its id, and by its name once no other of its kind has that id. */
function isMeant(
  entry: DisabledConnection,
  connection: JsonRecord,
  all: readonly JsonRecord[],
): boolean {
  const id = entry.datasource_id
  if (id === undefined) return keyOf(entry) === keyOf(connection)
  if (entry.engine !== connection['engine']) return false
  if (datasourceIdOf(connection) === id) return true
  const isThere = all.some((one) => one['engine'] === entry.engine && datasourceIdOf(one) === id)
  return !isThere && keyOf(entry) === keyOf(connection)
}

export const isConnectionDisabled = (
  list: readonly DisabledConnection[],
  connection: JsonRecord,
  all: readonly JsonRecord[],
): boolean => list.some((entry) => isMeant(entry, connection, all))

export function toggleDisabledConnection(
  list: readonly DisabledConnection[],
  connection: JsonRecord,
  isAllowed: boolean,
  all: readonly JsonRecord[],
): readonly DisabledConnection[] {
  const others = list.filter((entry) => !isMeant(entry, connection, all))
  const own = isAllowed ? null : normalized(connection)
  return own ? [...others, own] : others
}
