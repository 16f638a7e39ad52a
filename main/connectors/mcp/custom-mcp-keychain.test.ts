/*
 * Checks that values survive the trip through the keychain in pieces, that torn values read as
 * null, and that removals are complete or fail loudly. Calls go through the module's own
 * functions, while `keychain.entries` shows what lies stored and `keychain.state.reach` makes
 * chosen accesses throw. `beforeEach` restores the mocks before it sets up the keychain again, so
 * no hook of an earlier test lives on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  checkKeychain,
  deleteConnection,
  deletePart,
  listConnectionIds,
  readPart,
  writePart,
} from './custom-mcp-keychain'
import { useMemoryKeychain } from './testing'

const ID = `cm-${'a'.repeat(32)}`
const OTHER = `cm-${'b'.repeat(32)}`
let keychain: ReturnType<typeof useMemoryKeychain>
beforeEach(() => {
  vi.restoreAllMocks()
  keychain = useMemoryKeychain()
})

const write = (value: string, root = '/store') => writePart(root, ID, 'settings', value)
const read = (root = '/store') => readPart(root, ID, 'settings')
/** The part's own entry, which names its pieces. */
const ownEntry = () => [...keychain.entries.keys()].find((key) => key.endsWith('|settings')) ?? ''

test('a value of any length comes back whole, from pieces that every keychain takes', async () => {
  const values = ['', 'a'.repeat(1800), 'a'.repeat(1801), 'ß€😀'.repeat(1000)]
  const counts: number[] = []
  for (const value of values) {
    await write(value)
    expect(await read()).toBe(value)
    counts.push(keychain.entries.size - 1)
  }
  // An empty value still takes one piece, and 1801 bytes need a second. The last text has 9 bytes
  // of UTF-8 per round, so 9000 bytes, which makes 5 pieces. Subtracting one leaves out the part's
  // own entry; the counts hold only because each write removes the pieces before it.
  expect(counts).toEqual([1, 1, 2, 5])
  // 1800 bytes become 2400 letters of base 64.
  expect(Math.max(...[...keychain.entries.values()].map((entry) => entry.length))).toBe(2400)
})

test('a torn value is none, and a failed write leaves the one before', async () => {
  await write('first')
  // 'first' takes two entries, so the first of three new pieces still goes in and the second
  // throws. The own entry is not yet rewritten and goes on naming the old piece.
  keychain.state.reach = (what) => {
    if (what === 'write' && keychain.entries.size > 2) throw new Error('locked')
  }
  await expect(write('x'.repeat(4000))).rejects.toThrow('the keychain could not be written')
  expect(await read()).toBe('first')
  keychain.state.reach = () => {}

  // None of these passes the count pattern: empty, zero pieces, capital letters, five digits.
  for (const count of ['', '0123456789abcdef:0', '0123456789ABCDEF:1', '0123456789abcdef:10000']) {
    keychain.entries.set(ownEntry(), count)
    expect(await read()).toBeNull()
  }
  await write('y'.repeat(2000))
  const lastPiece = [...keychain.entries.keys()].findLast((key) => key.endsWith('#1')) ?? ''
  // The spaces break the pattern. Node's decoder would skip them without an error, so the check
  // must come before decoding.
  keychain.entries.set(lastPiece, 'no base 64')
  expect(await read()).toBeNull()
})

test('connections are kept apart by store, and removed with all that they have', async () => {
  await write('mine')
  await write('theirs', '/other')
  await writePart('/store', OTHER, 'access', 'token')
  await writePart('/store', OTHER, 'secret', 's')
  await deletePart('/store', OTHER, 'secret')
  expect(await readPart('/store', OTHER, 'secret')).toBeNull()
  // The same id under '/other' doesn't show up here.
  expect(await listConnectionIds('/store')).toEqual([ID, OTHER])

  await deleteConnection('/store', ID)
  expect(await listConnectionIds('/store')).toEqual([OTHER])
  expect(await read('/other')).toBe('theirs')
  await deleteConnection('/store', OTHER)
  await deleteConnection('/other', ID)
  expect(keychain.entries.size).toBe(0)
})

test('a removal that did not happen is never reported as one', async () => {
  await write('mine')
  keychain.state.reach = (what) => {
    if (what === 'remove') throw new Error('locked')
  }
  await expect(deleteConnection('/store', ID)).rejects.toMatchObject({
    name: 'CustomMcpKeychainError',
    message: 'the keychain could not delete an entry',
  })
  // Here listing throws too, which is the one access that `checkKeychain` makes.
  keychain.state.reach = () => {
    throw new Error('no secret service')
  }
  await expect(checkKeychain()).rejects.toThrow('the keychain could not be read')
})
