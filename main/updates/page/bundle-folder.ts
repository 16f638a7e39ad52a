/*
 * Checks a signed bundle from the outside in: the folder itself, then the manifest and its
 * signature, then the set of files, then the digest of each. The first half can be had alone, so
 * that a caller may ask cheap questions before the files are hashed. Single files are read later
 * against a manifest that the caller holds, and pass the same checks again on each read. Nothing
 * is remembered between calls, and failures of the disk come back as refusals, not as exceptions.
 */
import { createHash, type KeyObject } from 'node:crypto'
import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readdirSync,
  readFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { errorCode, isMissing } from '../../../node/fs-retry'
import {
  type BundleManifest,
  isSafeBundlePath,
  type Refused,
  refused,
  type SignatureRefusal,
  verifyManifest,
} from './ui-signature'

/**
 * A bundle of the page on the disk. Others can write there: no link is followed on any way, and what is
 * handed out are the very bytes that were compared.
 */
export const BUNDLE_MANIFEST_FILE = 'ota-manifest.json'
export const BUNDLE_SIGNATURE_FILE = 'ota-manifest.sig'

/**
 * Kept apart from the missing reasons because callers act on it: the cache keeps a bundle that is
 * merely `unreadable`.
 */
type EntryRefusal = 'non-regular-entry' | 'unreadable'
export type FolderRefusal =
  | SignatureRefusal
  | EntryRefusal
  | 'manifest-missing'
  | 'signature-missing'
  | 'missing-file'
  | 'extra-file'
  | 'hash-mismatch'

type Checked = { readonly ok: true } | Refused<FolderRefusal>
type Bytes = { readonly ok: true; readonly bytes: Buffer }
type WithManifest = { readonly ok: true; readonly manifest: BundleManifest }

export function readSignedBundleManifest(
  folder: string,
  keys: readonly KeyObject[],
): WithManifest | Refused<FolderRefusal> {
  // Comes before any join, since a link in the place of the folder would be followed by every path
  // below it. A folder that is absent reads as one without a manifest.
  const place = checkFolder(folder, 'manifest-missing')
  if (!place.ok) return place
  const manifest = readRegularFile(join(folder, BUNDLE_MANIFEST_FILE), 'manifest-missing')
  if (!manifest.ok) return manifest
  const signature = readRegularFile(join(folder, BUNDLE_SIGNATURE_FILE), 'signature-missing')
  if (!signature.ok) return signature
  // The manifest goes on as raw bytes, because the signature covers those. As latin1 each byte of
  // the signature becomes one character, so odd bytes reach the verifier unmerged.
  return verifyManifest(manifest.bytes, signature.bytes.toString('latin1'), keys)
}

/** Whether the folder holds every file of the manifest as it was signed, and no other. */
export function verifyBundleFiles(folder: string, { files }: BundleManifest): Checked {
  const place = checkFolder(folder)
  if (!place.ok) return place
  const listing = listFiles(folder)
  if (!listing.ok) return listing
  const present = new Set(listing.files)
  // These two carry the signed list and are not judged by it; without this they would count as
  // extra files.
  present.delete(BUNDLE_MANIFEST_FILE)
  present.delete(BUNDLE_SIGNATURE_FILE)
  // Names are compared before anything is hashed. With `a.js` renamed to `b.js` both loops would
  // refuse, and the extra `b.js` is what gets reported.
  for (const path of present) if (!files.has(path)) return refused('extra-file', path)
  for (const path of files.keys()) if (!present.has(path)) return refused('missing-file', path)
  for (const [path, sha256] of files) {
    // The listing proved only names and kinds at that time. The file is looked at anew here, so
    // one that has vanished or become a link since is still refused.
    const file = readSignedFile(join(folder, path), sha256)
    if (!file.ok) return refused(file.reason, path)
  }
  return { ok: true }
}

export function verifyBundleFolder(
  folder: string,
  keys: readonly KeyObject[],
): WithManifest | Refused<FolderRefusal> {
  const read = readSignedBundleManifest(folder, keys)
  if (!read.ok) return read
  const files = verifyBundleFiles(folder, read.manifest)
  return files.ok ? read : files
}

/** One file of a bundle whose manifest was verified before, and has been held since. */
export function readVerifiedBundleFile(
  folder: string,
  { files }: BundleManifest,
  path: string,
): Bytes | Refused<FolderRefusal | 'unsafe-path' | 'not-in-manifest'> {
  if (!isSafeBundlePath(path) || /^[a-z]:\//i.test(path)) return refused('unsafe-path')
  const sha256 = files.get(path)
  if (sha256 === undefined) return refused('not-in-manifest')
  let parent = folder
  // For `assets/a.js` this looks at the folder, then at `assets`. The flag used on opening guards
  // only the last part of a path, so a link higher up would otherwise be followed.
  for (const name of ['', ...path.split('/').slice(0, -1)]) {
    parent = join(parent, name)
    const place = checkFolder(parent)
    if (!place.ok) return place
  }
  return readSignedFile(join(folder, path), sha256)
}

// --- The disk --------------------------------------------------------------------------------

type MissingReason = 'missing-file' | 'manifest-missing' | 'signature-missing'

function readSignedFile(path: string, sha256: string): Bytes | Refused<FolderRefusal> {
  const file = readRegularFile(path)
  if (!file.ok) return file
  const digest = createHash('sha256').update(file.bytes).digest('hex')
  // `digest` is lower-case hex, so a manifest must spell its digests that way to match.
  return digest === sha256 ? file : refused('hash-mismatch')
}

/** Only what is surely not there counts as missing: a disk that fails says nothing about the bundle. */
function reasonFor<Missing extends MissingReason>(
  error: unknown,
  missing: Missing,
): Missing | EntryRefusal {
  if (isMissing(error)) return missing
  // On Linux and macOS, opening a link with `O_NOFOLLOW` fails with ELOOP: a link took the file's
  // place after the look before.
  return errorCode(error) === 'ELOOP' ? 'non-regular-entry' : 'unreadable'
}

function checkFolder(path: string, missing: MissingReason = 'missing-file'): Checked {
  try {
    // `lstatSync` describes a link itself and not its target, so a link to a folder is no
    // directory here.
    return lstatSync(path).isDirectory() ? { ok: true } : refused('non-regular-entry')
  } catch (error) {
    return refused(reasonFor(error, missing))
  }
}

/** Windows has no such flag, and there the look before must do. */
const READ_NO_LINK = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)

function readRegularFile(
  path: string,
  missing: MissingReason = 'missing-file',
): Bytes | Refused<FolderRefusal> {
  let file: number
  try {
    // To open a pipe would wait for whoever writes to it.
    if (!lstatSync(path).isFile()) return refused('non-regular-entry')
    file = openSync(path, READ_NO_LINK)
  } catch (error) {
    return refused(reasonFor(error, missing))
  }
  try {
    // Asks about what was opened, not about the path, which may have been swapped in between. From
    // here on the path no longer matters.
    if (!fstatSync(file).isFile()) return refused('non-regular-entry')
    return { ok: true, bytes: readFileSync(file) }
  } catch {
    return refused('unreadable')
  } finally {
    // Runs on the early returns too; `readFileSync` leaves open a descriptor that it was given.
    closeSync(file)
  }
}

function listFiles(
  root: string,
): { readonly ok: true; readonly files: readonly string[] } | Refused<EntryRefusal> {
  const files: string[] = []
  const folders = ['']
  // Compared with undefined, since the root is the empty string and a plain truth test would end
  // the walk before it began.
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    try {
      for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
        // Joined with a forward slash on every platform, because the keys of the manifest are
        // written so.
        const path = folder === '' ? entry.name : `${folder}/${entry.name}`
        if (entry.isDirectory()) folders.push(path)
        else if (entry.isFile()) files.push(path)
        else return refused('non-regular-entry', path)
      }
    } catch {
      return refused('unreadable', folder)
    }
  }
  return { ok: true, files }
}
