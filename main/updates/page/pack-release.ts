import { execFileSync } from 'node:child_process'
import { createHash, type KeyObject, sign } from 'node:crypto'
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { BUNDLE_MANIFEST_FILE, BUNDLE_SIGNATURE_FILE } from './bundle-folder'

/** Makes what the release host serves: a signed bundle of the built page, and the word of it. */
export interface PageRelease {
  readonly version: string
  readonly minServerVersion?: string | null
  /** The newest shell, for those whose own cannot update itself. */
  readonly shellVersion?: string
}

const sha256 = (bytes: Buffer): string => createHash('sha256').update(bytes).digest('hex')
const signature = (bytes: Buffer, key: KeyObject): string =>
  sign(null, bytes, key).toString('base64')

/** Lists every file of the folder with its digest, and signs the list. */
export function signBundle(folder: string, release: PageRelease, key: KeyObject): void {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .toSorted()
  const manifest = {
    kind: 'brisel-ui-bundle',
    schema: 1,
    version: release.version,
    minServerVersion: release.minServerVersion ?? null,
    files: Object.fromEntries(
      files.map((file) => [
        relative(folder, file).split(sep).join('/'),
        sha256(readFileSync(file)),
      ]),
    ),
  }
  const bytes = Buffer.from(JSON.stringify(manifest, null, 1))
  writeFileSync(join(folder, BUNDLE_MANIFEST_FILE), bytes)
  writeFileSync(join(folder, BUNDLE_SIGNATURE_FILE), `${signature(bytes, key)}\n`)
}

/** Names an archive, and signs the word of it that all apps read. */
export function announceRelease(
  archive: Buffer,
  url: string,
  release: PageRelease,
  key: KeyObject,
): string {
  const minServerVersion = release.minServerVersion ?? null
  const word = { version: release.version, sha256: sha256(archive), minServerVersion }
  const signed = Buffer.from(JSON.stringify({ kind: 'brisel-ui-latest', schema: 1, ...word }))
  return JSON.stringify(
    {
      ...word,
      url,
      shellVersion: release.shellVersion,
      signed: signed.toString('base64'),
      signature: signature(signed, key),
    },
    null,
    2,
  )
}

/**
 * Writes the archive and `latest.json` into `out`.
 * @param host the address at which `out` is served
 */
export function packRelease(
  page: string,
  out: string,
  host: string,
  release: PageRelease,
  key: KeyObject,
): void {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-bundle-'))
  const name = `page-${release.version}.tar.gz`
  try {
    cpSync(page, folder, { recursive: true })
    signBundle(folder, release, key)
    mkdirSync(out, { recursive: true })
    execFileSync('tar', ['czf', join(out, name), '-C', folder, '.'])
    const archive = readFileSync(join(out, name))
    const latest = announceRelease(archive, `${host}/${name}`, release, key)
    writeFileSync(join(out, 'latest.json'), `${latest}\n`)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
