import { asText, type JsonRecord, recordsOf } from '../../shared/json'
import type { Collection, Item } from '../../node/collection'

/** What a person connected, with what it was connected with. */
export interface Connection extends Item {
  readonly engine: string
  readonly name: string
  readonly user_label: string
  readonly method: string
  readonly created_at?: string
  readonly updated_at: string
  readonly fields: JsonRecord
}

/** Stands for a secret that stays where it is. */
const KEEP = 'VEKKO_VAULT_KEEP'
const KEEP_MARKS: readonly unknown[] = [KEEP, '__vekko_vault_keep__']
const SECRET = /(?:password|secret|token|key)$|^(?:auth_type|token_url)$/

export interface NewConnection {
  readonly engine: string
  readonly method: string
  /** Empty for a new one. */
  readonly name: string
  readonly values: JsonRecord
}

export interface Connections {
  readonly all: () => readonly Connection[]
  readonly find: (engine: string, name: string) => Connection | undefined
  readonly save: (connection: NewConnection) => Promise<Connection>
  readonly change: (connection: Connection, fields: JsonRecord) => Promise<Connection>
  readonly remove: (engine: string, name: string) => Promise<boolean>
}

export function openConnections(records: Collection<Connection>): Connections {
  const all = () => records.all()
  const find = (engine: string, name: string) =>
    all().find((known) => known.engine === engine && known.name === name)
  return {
    all,
    find,
    async save({ engine, method, name, values }) {
      const account = asText(values['account_email'])
      const label =
        asText(values['user_label']) || asText(values['label']) || asText(values['account_name'])
      const known =
        find(engine, name) ??
        all().find(
          (other) =>
            other.engine === engine && account && other.fields['account_email'] === account,
        )
      const saved = known?.name ?? freeName(name || label || account || engine)
      const kept = Object.entries(values).filter(
        ([field, value]) => field !== 'user_label' && !KEEP_MARKS.includes(value),
      )
      return records.put({
        id: `${engine}:${saved}`,
        engine,
        name: saved,
        user_label: label || known?.user_label || '',
        method,
        created_at: known?.created_at ?? new Date().toISOString(),
        updated_at: new Date().toISOString(),
        fields: { ...known?.fields, status: undefined, ...Object.fromEntries(kept) },
      })

      function freeName(wanted: string): string {
        const plain = wanted
          .toLowerCase()
          .replaceAll(/[^a-z0-9]+/g, '-')
          .replaceAll(/^-|-$/g, '')
        const base = plain || engine
        const isFree = (candidate: string) => !find(engine, candidate)
        for (let count = 2; ; count += 1) {
          const candidate = count === 2 ? base : `${base}-${count - 1}`
          if (isFree(candidate)) return candidate
        }
      }
    },
    change: (connection, fields) =>
      records.put({
        ...connection,
        updated_at: new Date().toISOString(),
        fields: { ...connection.fields, ...fields },
      }),
    remove: async (engine, name) =>
      (await records.remove((known) => known.engine === engine && known.name === name)) > 0,
  }
}

const statusOf = ({ fields }: Connection) => asText(fields['status']) || 'connected'

/** As lists show it. */
export const rowOf = (connection: Connection) => {
  const { engine, name, user_label, method, created_at, updated_at, fields } = connection
  const mode = method === 'mcp' ? { access_mode: asText(fields['_access_mode']) || 'read' } : {}
  // An account is called by its address, a database by what the person named it.
  const display_name = asText(fields['account_email']).split(':')[0] || undefined
  const times = { created_at, updated_at }
  const status = statusOf(connection)
  return { engine, name, user_label, display_name, method, ...times, status, ...mode }
}

/** With its fields, of which the secret ones are only named. */
export const detailOf = (connection: Connection) => ({
  ...rowOf(connection),
  fields: Object.fromEntries(
    Object.entries(connection.fields).map(([name, value]) => [
      name,
      SECRET.test(name) && value ? KEEP : value,
    ]),
  ),
})

/** What was picked for a connection, an entry each. */
export function pickedIn({ fields }: Connection): readonly JsonRecord[] {
  try {
    const value: unknown = JSON.parse(asText(fields['_picked_files']) || '[]')
    return recordsOf(value)
  } catch {
    return []
  }
}
