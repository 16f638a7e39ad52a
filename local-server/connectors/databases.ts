import { connect } from 'node:net'
import { asText, type JsonRecord } from '../../shared/json'
import { type Login, logInToPostgres } from './postgres'

const TEST_TIMEOUT_MS = 4000

/** What stands between a person and their database. */
export interface DatabaseFault {
  readonly code: 'connection_failed' | 'authentication_failed'
  readonly words: string
}

export const isLoginTried = (engine: string) => engine === 'postgres'

/** Logs in to a PostgreSQL, and only knocks at others. Null: it is right. */
export async function tryDatabase(
  engine: string,
  values: JsonRecord,
  /** Where the host was found. Another look-up may say otherwise. */
  address?: string,
): Promise<DatabaseFault | null> {
  const [host = '', database = '', username = '', password = ''] = [
    'host',
    'database',
    'username',
    'password',
  ].map((name) => asText(values[name]))
  const login = { host: host.trim(), address, port: portOf(values), database, username, password }
  const words = await reach(login)
  if (words) return { code: 'connection_failed', words }
  if (!isLoginTried(engine)) return null
  return logInToPostgres(login, TEST_TIMEOUT_MS).then(
    () => null,
    (error: Error) => ({ code: 'authentication_failed', words: error.message }),
  )
}

export const portOf = ({ port }: JsonRecord): number => Number(port) || 5432

const isPort = (port: number): boolean => Number.isInteger(port) && port > 0 && port < 65_536

type Place = Pick<Login, 'host' | 'address' | 'port'>

/** Why nobody answers there. Null: somebody does. */
const reach = ({ host, address = host, port }: Place): Promise<string | null> =>
  new Promise((resolve) => {
    const nobody = `Nothing answers at ${host}, port ${port}. Check both, and that the database runs.`
    if (!isPort(port)) return resolve(nobody)
    const socket = connect({ host: address, port, timeout: TEST_TIMEOUT_MS })
    const end = (fault: string | null) => {
      socket.destroy()
      resolve(fault)
    }
    socket.on('connect', () => end(null))
    socket.on('timeout', () => end(`${host} did not answer in time.`))
    socket.on('error', (error) => {
      const isUnknown = 'code' in error && error.code === 'ENOTFOUND'
      end(isUnknown ? `There is no ${host}. Check the spelling of the host.` : nobody)
    })
  })
