import { randomBytes } from 'node:crypto'
import { linkSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { trimmedOrNull } from '../../shared/json'
import { errorCode } from '../../node/fs-retry'
import { createFileSync, replaceFileSync, withTemporary } from '../../node/write-file-atomic'

/**
 * What account roots and organisation roots have in common: how their folders are named, how their
 * small records are read and written, and how one of them is claimed.
 */
export const QUARANTINE_PREFIX = '_unresolved-'

/** Each process has its own, so two sessions that cannot be named never share a folder. */
export const quarantineName = `${QUARANTINE_PREFIX}${randomBytes(4).toString('hex')}`

export const isQuarantineName = (name: string): boolean => name.startsWith(QUARANTINE_PREFIX)

/** Ids come from outside: only these may name a folder. */
export function isUsableAsPathSegment(id: string): boolean {
  return /^[A-Za-z0-9._-]{1,128}$/.test(id) && id !== '.' && id !== '..'
}

export function assertUsableAsPathSegment(id: string): void {
  if (isUsableAsPathSegment(id)) return
  throw new Error('[account-data] refusing to derive a data root from an unexpected account id')
}

/** The folders in a folder, quarantined ones included; none where it cannot be listed. */
export function foldersIn(path: string): readonly string[] {
  try {
    const entries = readdirSync(path, { withFileTypes: true })
    return entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name)
  } catch {
    return []
  }
}

// --- Records ---------------------------------------------------------------------------------

type JsonObject = Readonly<Record<string, unknown>>

/** The object that a file holds; null for a file that is missing, unreadable or something else. */
export function readRecord(path: string): JsonObject | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'))
    return typeof value === 'object' && value !== null ? (value as JsonObject) : null
  } catch {
    return null
  }
}

export const recordText = (record: object): string => `${JSON.stringify(record)}\n`

/** Replaces a record as a whole, or throws and leaves the old one. */
export function writeRecord(path: string, record: object): void {
  makePrivateFolder(dirname(path))
  replaceFileSync(path, recordText(record))
}

/** Only a folder that did not exist gets the owner's mode. */
export function makePrivateFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 })
}

// --- Claims ----------------------------------------------------------------------------------

/** Who owns a root's stores. A broken claim is never free. */
export type Claim<Key extends string> =
  | ({ readonly kind: 'claimed' } & { readonly [Name in Key]: string })
  | { readonly kind: 'unclaimed' }
  | { readonly kind: 'unreadable' }

/** The file in a root that says who claims it, and the key under which it does. */
export interface ClaimFile<Key extends string> {
  readonly name: string
  readonly key: Key
}

const claimedBy = <Key extends string>({ key }: ClaimFile<Key>, id: string): Claim<Key> =>
  ({ kind: 'claimed', [key]: id }) as Claim<Key>

export function readClaim<Key extends string>(root: string, file: ClaimFile<Key>): Claim<Key> {
  try {
    const record: unknown = JSON.parse(readFileSync(join(root, file.name), 'utf8'))
    const id = trimmedOrNull((record as JsonObject | null)?.[file.key])
    return id === null ? { kind: 'unreadable' } : claimedBy(file, id)
  } catch (error) {
    return { kind: errorCode(error) === 'ENOENT' ? 'unclaimed' : 'unreadable' }
  }
}

/**
 * Claims a root that nobody has claimed. Two launches may race: the file system lets one of them
 * create the file, and both get the winner. Never replaces a claim and never throws: whoever gets
 * no clear answer takes a root of its own.
 */
export function writeClaimRecord<Key extends string>(
  root: string,
  file: ClaimFile<Key>,
  id: string,
): Claim<Key> {
  const path = join(root, file.name)
  const text = recordText({ [file.key]: id })
  try {
    makePrivateFolder(root)
    // A link shows the claim only once it is written.
    withTemporary(path, text, (temporary) => {
      try {
        linkSync(temporary, path)
      } catch (error) {
        if (errorCode(error) === 'EEXIST') throw error
        createFileSync(path, text)
      }
    })
    return claimedBy(file, id)
  } catch (error) {
    return errorCode(error) === 'EEXIST' ? readClaim(root, file) : { kind: 'unreadable' }
  }
}
