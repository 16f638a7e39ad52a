/*
 * Checks that unpacking returns the content of good archives and refuses the others with the right
 * code. Archives are built in memory, and some are then changed byte by byte to lie about sizes,
 * to look encrypted or to be damaged. Small limits of a few MiB keep the cases for oversized
 * archives quick.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { DOCUMENT_PREVIEW_LIMITS } from '../../../shared/document-preview'
import { unpack } from './archive'

const MIB = 1024 * 1024
/**
 * The three limits are far enough apart for each case below to cross just the one it names.
 */
const limits = { maxInflatedBytes: 3 * MIB, maxZipEntryInflatedBytes: MIB, maxZipEntries: 5 }

const zip = (files: Record<string, Uint8Array>) => zipSync(files)
/**
 * One byte each, so that only the number of files can reach a limit.
 */
const emptyFiles = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`${index}`, new Uint8Array(1)]))

/** Says of its only file that it unpacks to a few bytes. */
function lying(): Uint8Array<ArrayBuffer> {
  const file = zip({ bomb: new Uint8Array(2 * MIB) })
  const view = new DataView(file.buffer)
  // Looks for the signatures at every offset, and stops before a read of four bytes would run past
  // the end.
  for (let at = 0; at < file.length - 4; at += 1) {
    // The size is stated twice, in the directory and in the file's own header. Both are set to 10,
    // so that neither gives the real 2 MiB away.
    if (view.getUint32(at, true) === 0x02014b50) view.setUint32(at + 24, 10, true)
    if (view.getUint32(at, true) === 0x04034b50) view.setUint32(at + 22, 10, true)
  }
  return file
}

// The second round puts the six letters of "before" in front, so each offset in the archive is six
// too small and has to be shifted.
test('gives what was packed, stored or not, whatever stands before it', async () => {
  const file = zipSync({ 'a/b.xml': strToU8('<a/>'), c: [strToU8('stored'), { level: 0 }] })
  for (const bytes of [file, new Uint8Array([...strToU8('before'), ...file])]) {
    const parts = await unpack(bytes, DOCUMENT_PREVIEW_LIMITS)
    const texts = [...parts].map(([name, part]) => [name, new TextDecoder().decode(part)])
    expect(texts).toEqual([
      ['a/b.xml', '<a/>'],
      ['c', 'stored'],
    ])
  }
})

// The four parts are exactly 1 MiB each, which the limit for a single part still allows; the
// fourth brings the sum to 4 MiB, above 3. Six files exceed the limit of five.
test.each([
  ['one huge part', zip({ bomb: new Uint8Array(2 * MIB) }), 'maxZipEntryInflatedBytes'],
  ['a part that lies', lying(), 'maxZipEntryInflatedBytes'],
  [
    'many parts',
    zip(Object.fromEntries(['a', 'b', 'c', 'd'].map((name) => [name, new Uint8Array(MIB)]))),
    'maxInflatedBytes',
  ],
  ['countless parts', zip(emptyFiles(6)), 'maxZipEntries'],
])('stops at %s', async (_, file, limit) => {
  await expect(unpack(file, limits)).rejects.toMatchObject({ code: 'zip-limit', limit })
})

const sound = zip({
  'a.xml': strToU8('some text that is long enough to be packed, packed, packed'),
})
/**
 * `slice` copies, so the changes below don't reach `sound`, which other cases use.
 */
const encrypted = sound.slice()
const directory = encrypted.findIndex(
  (_, at) => new DataView(encrypted.buffer).getUint32(at, true) === 0x02014b50,
)
// The lowest bit of the flags in a directory entry marks it as encrypted. The data itself stays
// readable, so the refusal comes from the flag alone.
encrypted[directory + 8] = 1

/** A stored letter, one sign of which is another one now. */
const changed = zipSync({ 'a.xml': [strToU8('<a/>'), { level: 0 }] })
// `<` becomes `>`. The part is stored and keeps its length, so unpacking has nothing to stumble
// over and only the checksum tells.
changed[changed.indexOf(60)] = 62

// Half an archive fails because the directory stands at the end. The old document needs its
// padding: the check for that format wants at least 22 bytes.
test.each([
  ['nothing', new Uint8Array(), 'parse-failed'],
  ['a letter with a wrong byte', changed, 'parse-failed'],
  ['a text', strToU8('x'.repeat(100)), 'parse-failed'],
  ['half an archive', sound.slice(0, sound.length / 2), 'parse-failed'],
  ['damaged data', sound.slice().fill(255, 40, 60), 'parse-failed'],
  ['an encrypted part', encrypted, 'protected'],
  [
    'an old or encrypted document',
    new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, ...new Uint8Array(600)]),
    'unsupported',
  ],
])('refuses %s', async (_, file, code) => {
  await expect(unpack(new Uint8Array(file), limits)).rejects.toMatchObject({ code })
})
