/*
 * Runs the folder checks against a real bundle on disk. Before each test a fresh temporary home
 * gets a two-file bundle, signed with a key pair made for this run. The table pairs one damage
 * with the refusal it must cause, while the last test holds a manifest verified earlier and reads
 * through it as the folder changes.
 */
import { generateKeyPairSync } from 'node:crypto'
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readVerifiedBundleFile, verifyBundleFolder } from './bundle-folder'
import { signBundle } from './pack-release'

const { privateKey, publicKey } = generateKeyPairSync('ed25519')
let home: string
let folder: string
const at = (path: string) => join(folder, path)
const check = () => verifyBundleFolder(folder, [publicKey])

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-bundle-'))
  // One level below `home`, so that what a test moves out of the bundle is still removed with
  // `home`.
  folder = join(home, 'bundle')
  mkdirSync(at('assets'), { recursive: true })
  writeFileSync(at('index.html'), 'page')
  writeFileSync(at('assets/a.js'), 'script')
  signBundle(folder, { version: '2.26.12.5.1' }, privateKey)
})
afterEach(() => rmSync(home, { recursive: true }))

const damages: readonly (readonly [string, () => void, object])[] = [
  ['a changed file', () => writeFileSync(at('assets/a.js'), 'Script'), { reason: 'hash-mismatch' }],
  ['a missing file', () => rmSync(at('assets/a.js')), { reason: 'missing-file' }],
  [
    'a file too many, before one that is missing',
    () => renameSync(at('assets/a.js'), at('assets/b.js')),
    { reason: 'extra-file', entry: 'assets/b.js' },
  ],
  [
    'a link to a file',
    () => {
      // The content stays the same and its digest would still match; only the kind of the entry
      // gives it away.
      renameSync(at('assets/a.js'), join(home, 'a.js'))
      symlinkSync(join(home, 'a.js'), at('assets/a.js'))
    },
    { reason: 'non-regular-entry', entry: 'assets/a.js' },
  ],
  [
    'a link to a sound bundle',
    () => {
      // All behind the link is intact and signed, so the look at the folder itself must refuse.
      renameSync(folder, join(home, 'elsewhere'))
      symlinkSync(join(home, 'elsewhere'), folder)
    },
    { reason: 'non-regular-entry' },
  ],
  [
    'a changed manifest',
    () => appendFileSync(at('ota-manifest.json'), ' '),
    { reason: 'bad-signature' },
  ],
  ['no signature', () => rmSync(at('ota-manifest.sig')), { reason: 'signature-missing' }],
  ['nothing', () => rmSync(folder, { recursive: true }), { reason: 'manifest-missing' }],
]

test.each(damages)('refuses %s', (_what, damage, refusal) => {
  // Shows that the bundle was sound, so the refusal below comes from the damage alone.
  expect(check()).toMatchObject({ ok: true })
  damage()
  expect(check()).toMatchObject({ ok: false, ...refusal })
})

test('an empty folder does no harm', () => {
  mkdirSync(at('assets/empty'))
  expect(check()).toMatchObject({ ok: true })
})

test('hands out only what was signed, whatever happened to the folder since', () => {
  const checked = check()
  if (!checked.ok) throw new Error(checked.reason)
  const read = (path: string) => readVerifiedBundleFile(folder, checked.manifest, path)
  expect(read('assets/a.js')).toEqual({ ok: true, bytes: Buffer.from('script') })
  expect(read('C:/x')).toMatchObject({ reason: 'unsafe-path' })
  expect(read('../index.html')).toMatchObject({ reason: 'unsafe-path' })

  // As long as 'script', six bytes, so only the digest can tell them apart.
  writeFileSync(at('assets/a.js'), 'forged')
  // Now the folder agrees with itself under a foreign key, but reads go by the manifest held from
  // before.
  signBundle(folder, { version: '2.26.12.5.1' }, generateKeyPairSync('ed25519').privateKey)
  expect(read('assets/a.js')).toMatchObject({ reason: 'hash-mismatch' })
  expect(read('ota-manifest.json')).toMatchObject({ reason: 'not-in-manifest' })
  // The file would now fail as a mismatch, so this reason proves that its parents are looked at
  // first.
  renameSync(at('assets'), join(home, 'assets'))
  symlinkSync(join(home, 'assets'), at('assets'))
  expect(read('assets/a.js')).toMatchObject({ reason: 'non-regular-entry' })
})
