import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deletePassword, getPassword, setPassword } from './keychain-service'

let home: string
let isThere: boolean
const entries = new Map<string, string>()
const reach = () => {
  if (!isThere) throw new Error('no secret service')
}
const keychain = {
  get: async (_service: string, account: string) => {
    reach()
    return entries.get(account) ?? null
  },
  set: async (_service: string, account: string, value: string) => {
    reach()
    entries.set(account, value)
  },
  remove: async (_service: string, account: string) => {
    reach()
    return entries.delete(account)
  },
}
const file = () => join(home, 'keychain-fallback.json')

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-keys-'))
  vi.stubEnv('BRISEL_DEV_HOME', home)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  entries.clear()
})
afterEach(() => {
  rmSync(home, { recursive: true, force: true })
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

test('without a keychain a sealed file keeps the entry, until the keychain is back', async () => {
  isThere = false
  await setPassword('s', 'ann', 'secret', keychain)
  expect(readFileSync(file(), 'utf8')).not.toContain('secret')
  isThere = true
  expect(await getPassword('s', 'ann', keychain)).toBe('secret')
  expect(await getPassword('other', 'ann', keychain)).toBeNull()
  await setPassword('s', 'ann', 'newer', keychain)
  expect(readFileSync(file(), 'utf8')).toBe('{}')

  await deletePassword('s', 'ann', keychain)
  expect(await getPassword('s', 'ann', keychain)).toBeNull()
})

test('what a keychain refused to change does not come back with it', async () => {
  isThere = true
  await setPassword('s', 'ann', 'old', keychain)
  isThere = false
  await setPassword('s', 'ann', 'new', keychain)
  isThere = true
  expect(await getPassword('s', 'ann', keychain)).toBe('new')

  await setPassword('s', 'ann', 'old', keychain)
  isThere = false
  await deletePassword('s', 'ann', keychain)
  isThere = true
  expect(await getPassword('s', 'ann', keychain)).toBeNull()
  await setPassword('s', 'ann', 'newest', keychain)
  expect(await getPassword('s', 'ann', keychain)).toBe('newest')
})

test.each(['[]', 'null', 'broken', '{"[\\"s\\",\\"ann\\"]":"AAAA"}'])(
  'a file that holds %s is as good as empty',
  async (text) => {
    isThere = true
    await deletePassword('s', 'ann', keychain)
    expect(existsSync(file())).toBe(false)
    isThere = false
    writeFileSync(file(), text)
    expect(await getPassword('s', 'ann', keychain)).toBeNull()
    await setPassword('s', 'ann', 'secret', keychain)
    expect(await getPassword('s', 'ann', keychain)).toBe('secret')
  },
)
