import { isRecord, type JsonRecord } from '../../../shared/json'
import { PAGE_EPOCH, isPageCurrent, scopedStorageKey } from './organization-epoch'
import { readStoredJson, removeStored, writeStored } from '../storage'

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
