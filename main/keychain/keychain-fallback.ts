import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import { isRecord, type JsonRecord } from '../../shared/json'
import { isMissing } from '../../node/fs-retry'
import { setAside } from '../../node/set-aside'
import { replaceFileSync } from '../../node/write-file-atomic'
import { briselHome } from '../home/brisel-home'
import { makePrivateFolder } from '../home/claims'
import { openSealedText, sealText } from './sealed-text'

/** What the keychain would hold, on machines that have none. Each entry is sealed by itself. */
const LOG = 'main.keychain-fallback'
const SEED = 'brisel keychain fallback entries.'

const storeFile = () => join(briselHome(), 'keychain-fallback.json')

/** Both names as one text that no name can imitate. */
const entryOf = (service: string, account: string) => JSON.stringify([service, account])

/** Null for a store that is there and cannot be read. */
function readStore(): JsonRecord | null {
  let text: string
  try {
    text = readFileSync(storeFile(), 'utf8')
  } catch (error) {
    if (isMissing(error)) return {}
    const event = 'keychain_fallback_could_not_read_fallback_store_treating_as_empty'
    diagnostic(LOG, 'WARNING', event, error)
    return null
  }
  try {
    const store: unknown = JSON.parse(text)
    return isRecord(store) ? store : null
  } catch (error) {
    const event = 'keychain_fallback_fallback_store_is_not_valid_json_treating_as_empty'
    diagnostic(LOG, 'WARNING', event, error)
    return null
  }
}

function writeStore(entries: JsonRecord): void {
  makePrivateFolder(briselHome())
  replaceFileSync(storeFile(), JSON.stringify(entries))
}

export function getFallbackPassword(service: string, account: string): string | null {
  const sealed = readStore()?.[entryOf(service, account)]
  if (typeof sealed !== 'string') return null
  try {
    return openSealedText(Buffer.from(sealed, 'base64'), SEED)
  } catch (error) {
    diagnostic(LOG, 'WARNING', 'keychain_fallback_could_not_decrypt_entry_for', error)
    return null
  }
}

export function setFallbackPassword(service: string, account: string, value: string): void {
  const sealed = sealText(value, SEED).toString('base64')
  const store = readStore()
  if (store === null) setAside(storeFile())
  writeStore({ ...store, [entryOf(service, account)]: sealed })
}

export function deleteFallbackPassword(service: string, account: string): void {
  const { [entryOf(service, account)]: removed, ...others } = readStore() ?? {}
  if (removed !== undefined) writeStore(others)
}
