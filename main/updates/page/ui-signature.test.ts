/*
 * Signs small documents with a key made for this run and compares the verdict on each. The refused
 * ones vary a single sound document, and those with faulty content are properly signed, so that
 * the refusal can't come from the signature. The last tests cover which keys are accepted and
 * which paths stay inside a bundle.
 */
import { generateKeyPairSync, type KeyObject, sign } from 'node:crypto'
import { expect, test } from 'vitest'
import {
  isSafeBundlePath,
  parseUiPublicKey,
  trustedUiPublicKeys,
  verifyLatestSignature,
} from './ui-signature'

const { privateKey, publicKey } = generateKeyPairSync('ed25519')
const textOf = (key: KeyObject) => key.export({ type: 'spki', format: 'der' }).toString('base64')
const keys = [publicKey]

const SHA256 = 'ab'.repeat(32)
const LATEST = {
  kind: 'brisel-ui-latest',
  schema: 1,
  version: '2.26.12.5.1',
  sha256: SHA256,
  minServerVersion: null,
}

/**
 * A string is signed as it stands, which allows bytes that `JSON.stringify` would not produce. The
 * signature covers the raw bytes, not their base64 form.
 */
function signed(document: unknown, key = privateKey) {
  const bytes = Buffer.from(typeof document === 'string' ? document : JSON.stringify(document))
  const signature = sign(null, bytes, key).toString('base64')
  return { signed: bytes.toString('base64'), signature }
}

test('trusts what a trusted key has signed', () => {
  const latest = { version: '2.26.12.5.1', sha256: SHA256, minServerVersion: null }
  expect(verifyLatestSignature(signed(LATEST), keys)).toEqual({ ok: true, latest })
  // `JSON.parse` rejects a leading byte order mark, so it has to be dropped after the signature
  // was checked over it.
  const withMark = signed(`\uFEFF${JSON.stringify(LATEST)}`)
  expect(verifyLatestSignature(withMark, keys)).toMatchObject({ ok: true })
})

/**
 * Null says that there is no floor and is accepted above; leaving the field out is refused.
 */
const { minServerVersion: _floor, ...withoutFloor } = LATEST
const sound = signed(LATEST)
const other = generateKeyPairSync('ed25519').privateKey

// 'AAAA' decodes to 3 bytes, where an Ed25519 signature has 64. Node's own base64 decoder skips
// line breaks and takes the letters of the URL alphabet, so those cases need a stricter look at
// the text.
test.each([
  ['no signature', { ...sound, signature: '' }, 'unsigned'],
  ['a short signature', { ...sound, signature: 'AAAA' }, 'malformed-signature'],
  [
    'a signature with a line break',
    { ...sound, signature: `${sound.signature.slice(0, 40)}\n${sound.signature.slice(40)}` },
    'malformed-signature',
  ],
  ['letters of another alphabet', { ...sound, signed: 'ab_-' }, 'malformed-signature'],
  ['another signer', signed(LATEST, other), 'bad-signature'],
  [
    'other words under the signature',
    { ...signed('{}'), signature: sound.signature },
    'bad-signature',
  ],
  ['a list', signed([]), 'malformed-document'],
  ['a bundle’s own list', signed({ ...LATEST, kind: 'brisel-ui-bundle' }), 'wrong-kind'],
  ['a schema in words', signed({ ...LATEST, schema: '1' }), 'unknown-schema'],
  ['no word of the server', signed(withoutFloor), 'malformed-document'],
  ['an empty floor', signed({ ...LATEST, minServerVersion: '' }), 'malformed-document'],
  ['a loud digest', signed({ ...LATEST, sha256: 'AB'.repeat(32) }), 'malformed-document'],
])('refuses %s', (_what, manifest, reason) =>
  expect(verifyLatestSignature(manifest, keys)).toEqual({ ok: false, reason }),
)

test('a key for trials counts in a development run alone', () => {
  // The space and the line break around the key must not keep it from being read.
  const testPublicKey = ` ${textOf(publicKey)}\n`
  expect(trustedUiPublicKeys({ isPackaged: true, testPublicKey })).toEqual([])
  const [key] = trustedUiPublicKeys({ isPackaged: false, testPublicKey })
  expect(key && textOf(key)).toBe(textOf(publicKey))
  // Exports in the same form as a signing key but can only agree on secrets, so the type of the
  // key has to be checked as well.
  const forExchange = generateKeyPairSync('x25519').publicKey
  expect(parseUiPublicKey(textOf(forExchange))).toBeNull()
})

// `%j` prints the path as JSON, which keeps the empty one and the null character visible in the
// test's name.
test.each(['', '/a', 'a/', 'a//b', 'a/../b', './a', 'a\\b', 'a\0'])(
  '%j leads out of a bundle',
  (path) => expect(isSafeBundlePath(path)).toBe(false),
)
