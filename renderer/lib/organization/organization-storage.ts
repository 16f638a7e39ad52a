import { isRecord, type JsonRecord } from '../../../shared/json'
import { PAGE_EPOCH, isPageCurrent, scopedStorageKey } from './organization-epoch'
import { readStored, readStoredJson, removeStored, writeStored } from '../storage'
import { LAST_ACCOUNT_KEY, LAST_ORGANIZATION_KEY, ownerOf } from './page-owners'

/** One record in the browser's storage that belongs to the organisation of this page. */
export interface OrganizationRecord {
  /** What was written under this page's organisation, or null. */
  readonly read: (field: string) => unknown
  /** Whether it was kept. Nothing is written once another organisation is in force. */
  readonly write: (fields: JsonRecord) => boolean
  readonly remove: () => void
  /** The record as an older version wrote it, without a scope. */
  readonly readBare: () => unknown
  readonly key: string
}

export function organizationRecord(base: string): OrganizationRecord {
  const key = scopedStorageKey(base, PAGE_EPOCH)
  return {
    key,
    read(field) {
      const record = readStoredJson(key)
      if (!isRecord(record) || record['version'] !== 1) return null
      return record['organizationEpoch'] === PAGE_EPOCH ? record[field] : null
    },
    readBare() {
      const record = readStoredJson(key)
      const scoped = isRecord(record) && record['version'] === 1 && 'organizationEpoch' in record
      return PAGE_EPOCH === null && !scoped ? record : null
    },
    write(fields) {
      const record = { version: 1, organizationEpoch: PAGE_EPOCH, ...fields }
      return isPageCurrent() && writeStored(key, JSON.stringify(record))
    },
    remove: () => removeStored(key),
  }
}

/** One record that somebody's change of organisation does not end. */
export type LastingRecord = Pick<OrganizationRecord, 'read' | 'write' | 'remove'>

/**
 * What a person has made and not saved yet. It is there again when they come back to the organisation,
 * and a tab that is about to leave that can still write it.
 */
export function lastingRecord(base: string): LastingRecord {
  const organization = ownerOf(LAST_ORGANIZATION_KEY)
  const key = organization ? `${base}:of:${encodeURIComponent(organization)}` : base
  /** Written before such records had a name of their own. */
  const older = organizationRecord(base)
  return {
    read(field) {
      const record = readStoredJson(key)
      return isRecord(record) && record['version'] === 1 ? record[field] : older.read(field)
    },
    write(fields) {
      const [account, last] = [ownerOf(LAST_ACCOUNT_KEY), readStored(LAST_ACCOUNT_KEY)]
      if (account !== null && last !== null && last !== account) return false
      const record = { version: 1, organizationEpoch: PAGE_EPOCH, ...fields }
      return writeStored(key, JSON.stringify(record))
    },
    remove() {
      removeStored(key)
      older.remove()
    },
  }
}
