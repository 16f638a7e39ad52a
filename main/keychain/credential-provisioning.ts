import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import { asText, isRecord, type JsonRecord } from '../../shared/json'
import { isPackaged, resourcesPath } from '../../shell/application'
import { STATIC_CREDENTIAL_KEYS } from './connector-clients'
import {
  getGenerationMarker,
  getStaticCredential,
  setGenerationMarker,
  setStaticCredential,
} from './keychain-service'

/**
 * The connectors' client values come with the installer, in a file that must not stay. They are moved
 * into the keychain, and looked for at every start: an update may bring new ones.
 */
const FILE = 'server-credentials.json'

interface CredentialStore {
  readonly get: (name: string) => Promise<string | null>
  readonly set: (name: string, value: string) => Promise<void>
  readonly generation: () => Promise<string | null>
  readonly setGeneration: (generation: string) => Promise<void>
}
const keychain: CredentialStore = {
  get: getStaticCredential,
  set: setStaticCredential,
  generation: getGenerationMarker,
  setGeneration: setGenerationMarker,
}

const log = (level: 'WARNING' | 'ERROR', event: string, ...values: readonly unknown[]) =>
  diagnostic('main.credential-provisioning', level, event, ...values)

/** What a server's environment gets. Never fails: a start goes on with what is stored. */
export async function loadBundledServerCredentials(
  paths = getCandidateStagingPaths(),
  store = keychain,
): Promise<Readonly<Record<string, string>>> {
  try {
    await provisionCredentialsFromStaging(paths, store)
  } catch (error) {
    log('ERROR', 'credentials_unexpected_error_while_provisioning_from_staging', error)
  }
  // Where nothing ever came, a keychain that refuses is asked once and not for each value.
  const isStored = (await store.generation().catch(() => null)) !== null
  const values =
    isStored || findExistingStagingPath(paths) ? await loadStaticCredentials(store) : {}
  // Nobody installs a checkout.
  if (isPackaged && Object.keys(values).length === 0) {
    log(
      'WARNING',
      'credentials_no_oauth_credentials_are_provisioned_for_this_user_if_this_machine_was_set_up_by_a_diffe',
    )
  }
  return values
}

/** The most particular one first. */
export function getCandidateStagingPaths(
  platform = process.platform,
  home = homedir(),
): readonly string[] {
  const shipped = join(resourcesPath, FILE)
  if (platform === 'win32') return [shipped]
  const ofThisPerson = join(home, '.brisel-provision', FILE)
  if (platform !== 'darwin') return [ofThisPerson, shipped]
  return [ofThisPerson, join('/Library/Application Support/Verdile Brisel/.provision', FILE)]
}

const findExistingStagingPath = (paths: readonly string[]) => paths.find((path) => existsSync(path))

async function provisionCredentialsFromStaging(
  paths: readonly string[],
  store: CredentialStore,
): Promise<void> {
  const path = findExistingStagingPath(paths)
  if (path === undefined) return
  const staged = await readStaged(path)
  if (staged === null) return
  const generation = computeGeneration(staged)
  let stored: string | null
  try {
    stored = await store.generation()
  } catch (error) {
    const event = 'credentials_failed_to_read_the_stored_generation_marker_from_the_secure_store'
    return log('ERROR', event, error)
  }
  if (stored === generation) {
    const event = 'credentials_values_already_current_failed_to_remove_redundant_staged_file_at'
    return remove(path, event)
  }
  if (!(await writeAll(staged, store))) return
  try {
    await store.setGeneration(generation)
  } catch (error) {
    const event = 'credentials_wrote_all_values_but_failed_to_update_the_generation_marker'
    return log('ERROR', event, error)
  }
  await remove(path, 'credentials_provisioning_succeeded_but_failed_to_delete_staged_file_at')
}

async function readStaged(path: string): Promise<JsonRecord | null> {
  try {
    const value: unknown = JSON.parse(await readFile(path, 'utf8'))
    if (isRecord(value)) return value
    log('ERROR', 'credentials_staged_file_at_is_not_a_json_object_ignoring_it')
  } catch (error) {
    log('ERROR', 'credentials_failed_to_read_parse_staged_file_at', error)
  }
  return null
}

const valueIn = (staged: JsonRecord, name: string): string => {
  const value = staged[name]
  return asText(value)
}

/** Names a set of values, in whatever order a file has them. */
function computeGeneration(staged: JsonRecord): string {
  const lines = [...STATIC_CREDENTIAL_KEYS].sort().map((name) => `${name}=${valueIn(staged, name)}`)
  return createHash('sha256').update(lines.join('\n')).digest('hex')
}

/** A value that the file no longer has is emptied. */
async function writeAll(staged: JsonRecord, store: CredentialStore): Promise<boolean> {
  const writes = await Promise.allSettled(
    STATIC_CREDENTIAL_KEYS.map((name) => store.set(name, valueIn(staged, name))),
  )
  const failures = writes.flatMap((write) => (write.status === 'rejected' ? [write.reason] : []))
  if (failures.length === 0) return true
  const event =
    'credentials_failed_to_write_values_to_the_secure_store_leaving_the_staged_file_in_place_to_retry_nex'
  log('ERROR', event, { count: failures.length })
  for (const failure of failures) log('ERROR', 'credentials', failure)
  return false
}

async function remove(path: string, event: string): Promise<void> {
  try {
    await rm(path, { force: true })
  } catch (error) {
    log('ERROR', event, error)
  }
}

async function loadStaticCredentials(
  store: CredentialStore,
): Promise<Readonly<Record<string, string>>> {
  const entries = await Promise.all(
    STATIC_CREDENTIAL_KEYS.map(async (name) => {
      const value = await store.get(name).catch((error: unknown) => {
        log('ERROR', 'credentials', error)
        return null
      })
      return value === null ? [] : [[name, value] as const]
    }),
  )
  return Object.fromEntries(entries.flat())
}
