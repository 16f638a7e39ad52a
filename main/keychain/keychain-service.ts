import { createHash } from 'node:crypto'
import { diagnostic } from '../../shared/diagnostics'
import type { AccessMode } from '../../shared/ipc-records'
import type { SecretStore } from '../../shell/types'
import { buildKind } from '../home/brisel-home'
import {
  deleteFallbackPassword,
  getFallbackPassword,
  setFallbackPassword,
} from './keychain-fallback'
import { secrets } from './secrets'

/**
 * Names what this process keeps in the system's keychain. Where there is none, a sealed file takes
 * over without a word to the person.
 */
type Keychain = Pick<SecretStore, 'get' | 'set' | 'remove'>

/** Build kinds on one machine never share entries. */
export function serviceName(
  name: 'brisel-oauth' | 'brisel-mcp-access-mode' | 'brisel-custom-mcp',
): string {
  const kind = buildKind()
  return kind === 'prod' ? name : `${name}-${kind}`
}

const warn = (event: string, error: unknown) =>
  diagnostic('main.keychain-service', 'WARNING', event, error)

/**
 * An entry in the file is from a time without a keychain, and newer than the keychain's own: the next
 * one that the keychain takes removes it. Rejects where neither can say.
 */
async function readPassword(
  service: string,
  account: string,
  keychain: Keychain = secrets,
): Promise<string | null> {
  const newer = getFallbackPassword(service, account)
  return newer === null ? keychain.get(service, account) : newer || null
}

/** Never rejects. */
export const getPassword = (
  service: string,
  account: string,
  keychain: Keychain = secrets,
): Promise<string | null> =>
  readPassword(service, account, keychain).catch((error: unknown) => {
    warn('keychain_get_failed', error)
    return null
  })

export async function setPassword(
  service: string,
  account: string,
  value: string,
  keychain: Keychain = secrets,
): Promise<void> {
  try {
    await keychain.set(service, account, value)
  } catch (error) {
    warn('keychain_set_failed_using_the_fallback_store', error)
    return setFallbackPassword(service, account, value)
  }
  deleteFallbackPassword(service, account)
}

export async function deletePassword(
  service: string,
  account: string,
  keychain: Keychain = secrets,
): Promise<void> {
  try {
    await keychain.remove(service, account)
  } catch (error) {
    warn('keychain_delete_failed', error)
    // What it would not delete must not come back with it.
    return setFallbackPassword(service, account, '')
  }
  deleteFallbackPassword(service, account)
}

// --- Connectors ------------------------------------------------------------------------------

const oauth = () => serviceName('brisel-oauth')
const connectorAccount = (engine: string, email: string) => `${engine}:${email}`

/** Rejects where the keychain cannot say: only who has none needs to sign in again. */
export const getConnectorRefreshToken = (engine: string, email: string): Promise<string | null> =>
  readPassword(oauth(), connectorAccount(engine, email))
export const setConnectorRefreshToken = (
  engine: string,
  email: string,
  token: string,
): Promise<void> => setPassword(oauth(), connectorAccount(engine, email), token)
export const deleteConnectorRefreshToken = (engine: string, email: string): Promise<void> =>
  deletePassword(oauth(), connectorAccount(engine, email))

/** Client values that an installer brings for connectors. */
export const getStaticCredential = (name: string): Promise<string | null> =>
  getPassword(oauth(), name)
export const setStaticCredential = (name: string, value: string): Promise<void> =>
  setPassword(oauth(), name, value)

const GENERATION = '__generation__'
/** Names the set of client values that was stored last. */
export const getGenerationMarker = (): Promise<string | null> => getPassword(oauth(), GENERATION)
export const setGenerationMarker = (generation: string): Promise<void> =>
  setPassword(oauth(), GENERATION, generation)

// --- What tools of a connection may do -------------------------------------------------------

/** Stands for a store's folder in names. Every account and organisation has a vault of its own. */
export const storeScope = (storeRoot: string): string =>
  createHash('sha256').update(storeRoot).digest('hex').slice(0, 32)

/** Out of the vault's reach, so that no code of the agent can raise a connection's rights. */
const accessModes = () => serviceName('brisel-mcp-access-mode')
const connectionAccount = (storeRoot: string, engine: string, name: string) =>
  `${storeScope(storeRoot)}|${engine}:${name}`
const migrationAccount = (storeRoot: string) => `__migration_done__|${storeScope(storeRoot)}`

/** Rejects where the keychain cannot say: "unknown" must not read as "none is stored". */
export const getMcpAccessMode = (
  storeRoot: string,
  engine: string,
  name: string,
): Promise<string | null> => readPassword(accessModes(), connectionAccount(storeRoot, engine, name))
export const setMcpAccessMode = (
  storeRoot: string,
  engine: string,
  name: string,
  mode: AccessMode,
): Promise<void> => setPassword(accessModes(), connectionAccount(storeRoot, engine, name), mode)
export const deleteMcpAccessMode = (
  storeRoot: string,
  engine: string,
  name: string,
): Promise<void> => deletePassword(accessModes(), connectionAccount(storeRoot, engine, name))
/** Rejects where the keychain cannot say. */
export const isMcpAccessModeMigrated = async (storeRoot: string): Promise<boolean> =>
  (await readPassword(accessModes(), migrationAccount(storeRoot))) !== null
/** From then on the vault's own file has no say. */
export const markMcpAccessModeMigrated = (storeRoot: string): Promise<void> =>
  setPassword(accessModes(), migrationAccount(storeRoot), '1')

// --- The hosted key that a person typed ------------------------------------------------------

/** `rootScope` is the account's folder below the home, so the key follows its data. */
const quorlAccount = (rootScope: string | null) =>
  rootScope === null ? '__quorl__' : `quorl-account:${rootScope}`

export const getQuorlApiKey = (rootScope: string | null): Promise<string | null> =>
  getPassword(oauth(), quorlAccount(rootScope))
export const setQuorlApiKey = (rootScope: string | null, value: string): Promise<void> =>
  setPassword(oauth(), quorlAccount(rootScope), value)
export const deleteQuorlApiKey = (rootScope: string | null): Promise<void> =>
  deletePassword(oauth(), quorlAccount(rootScope))
