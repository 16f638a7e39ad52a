/** What the page lists: connections of three kinds as one list, with what they are found and sorted by. */
import type { SavedConnection } from '../../api/connections/connectors'
import { compareNames } from '../../lib/compare-names'
import { matchesSearch } from '../../lib/matches-search'
import { type ConnectionIdentity, describeConnection } from '../../lib/connection-identity'
import { timeOf } from '../../lib/relative-time'
import type { CustomConnection, DatasourceConnection } from '../../state/data/connections'

/**
 * Checking kind narrows connection to the matching type, which disconnect and factsOf rely on to
 * reach fields of saved connections.
 */
type Kind =
  | { readonly kind: 'saved'; readonly connection: SavedConnection }
  /** A database that an organisation's server connects to. */
  | { readonly kind: 'datasource'; readonly connection: DatasourceConnection }
  /** An organisation's connection by a connector that the agent built. */
  | { readonly kind: 'custom'; readonly connection: CustomConnection }

/**
 * The key is what the removing store and the drawn lists know an entry by.
 */
export type ConnectionEntry = Kind & ConnectionIdentity & { readonly key: string }

interface Lists {
  readonly saved: readonly SavedConnection[]
  readonly datasources: readonly DatasourceConnection[]
  readonly custom: readonly CustomConnection[]
}

/**
 * Each connection is tagged with its kind, then given the texts of describeConnection and a key. A
 * saved postgres connection named till gets the key 'saved postgres-till'; the kind in front keeps
 * it apart from a datasource with the same engine and name.
 */
export const connectionEntries = ({
  saved,
  datasources,
  custom,
}: Lists): readonly ConnectionEntry[] =>
  [
    ...saved.map((connection) => ({ kind: 'saved', connection }) as const),
    ...datasources.map((connection) => ({ kind: 'datasource', connection }) as const),
    ...custom.map((connection) => ({ kind: 'custom', connection }) as const),
  ].map((entry) => ({
    ...entry,
    ...describeConnection(entry.connection),
    key: `${entry.kind} ${entry.connection.engine}-${entry.connection.name}`,
  }))

export type ConnectionSort = 'recent' | 'name' | 'engine'

/**
 * The recent order subtracts these numbers, so they have to stay comparable for missing or
 * unreadable dates too: a NaN would upset the sorting.
 */
const changedAt = ({ connection }: ConnectionEntry): number => timeOf(connection.updatedAt)

const ORDERS: Readonly<
  Record<ConnectionSort, (one: ConnectionEntry, other: ConnectionEntry) => number>
> = {
  // Newest first: for times 200 and 100 the result is 100 - 200 = -100, which puts the 200 in
  // front.
  recent: (one, other) => changedAt(other) - changedAt(one),
  // Equal titles compare as 0, which lets the subtitles decide.
  name: (one, other) =>
    compareNames(one.title, other.title) || compareNames(one.subtitle, other.subtitle),
  // Entries of the same engine keep the order they came in, as toSorted is stable.
  engine: (one, other) => compareNames(one.connection.engine, other.connection.engine),
}

/**
 * Gives a new array and leaves the one passed in as it was, which the page remembers between
 * renders.
 */
export const sortConnections = (
  entries: readonly ConnectionEntry[],
  sort: ConnectionSort,
): readonly ConnectionEntry[] => entries.toSorted(ORDERS[sort])

/**
 * Searches the stored name and engine besides the shown title and subtitle, and keeps the order of
 * the entries.
 */
export const findConnections = (
  entries: readonly ConnectionEntry[],
  query: string,
): readonly ConnectionEntry[] =>
  entries.filter(({ connection: { name, engine }, title, subtitle }) =>
    matchesSearch(query, name, engine, title, subtitle),
  )
