import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTokenFiles } from './token-files'

let folder: string
let hasKeychain: boolean
const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})

/** A keychain that turns texts around. */
const keychain = {
  available: async () => hasKeychain,
  encrypt: vi.fn(async (text: string) => Buffer.from(text).reverse()),
  decrypt: async (data: Buffer) => {
    if (data.length === 0) throw new Error('broken')
    return data.reverse().toString()
  },
}

const launch = (platform: NodeJS.Platform = 'linux') =>
  openTokenFiles({ userData: join(folder, 'user'), home: join(folder, 'home'), platform }, keychain)
const secure = () => join(folder, 'user/verdile-refresh.bin')
const fallback = () => join(folder, 'home/refresh-token.dat')
const present = () => [secure(), fallback()].map((file) => existsSync(file))
const wrote = (file: string, at: number) => utimesSync(file, at, at)

async function keep(token: string): Promise<void> {
  const files = launch()
  await files.load()
  files.save(token)
  await files.flush()
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'brisel-token-'))
  hasKeychain = true
  vi.clearAllMocks()
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test.each([true, false])('a session outlives the process (keychain: %s)', async (available) => {
  hasKeychain = available
  await keep('token')
  expect(present()).toEqual([available, !available])
  const file = available ? secure() : fallback()
  expect(readFileSync(file, 'latin1')).not.toContain('token')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(await launch().load()).toBe('token')
})

test('a token moves with the keychain, and never stands in both places', async () => {
  hasKeychain = false
  await keep('token')
  hasKeychain = true
  const files = launch()
  expect(await files.load()).toBe('token')
  await files.flush()
  expect(present()).toEqual([true, false])
  files.save('token')
  await files.flush()
  expect(keychain.encrypt).toHaveBeenCalledOnce()
})

test('a keychain that is missing for now costs nothing but this launch', async () => {
  await keep('newer')
  hasKeychain = false
  expect(await launch().load()).toBeNull()
  hasKeychain = true
  expect(await launch().load()).toBe('newer')
})

test('the newer file counts, and a broken one is passed over', async () => {
  await keep('secure')
  const kept = readFileSync(secure())
  hasKeychain = false
  await keep('fallback')
  mkdirSync(join(folder, 'user'), { recursive: true })
  writeFileSync(secure(), kept)
  wrote(secure(), 1000)
  wrote(fallback(), 1000)
  expect(await launch().load()).toBe('fallback')
  expect(present()).toEqual([true, true])

  hasKeychain = true
  writeFileSync(secure(), '')
  const files = launch()
  expect(await files.load()).toBe('fallback')
  await files.flush()
  expect(present()).toEqual([true, false])
})

test('a sign-out leaves nothing, also of what still waits to be written', async () => {
  await keep('token')
  const files = launch()
  const loading = files.load()
  files.save('late')
  files.clear()
  expect(await loading).toBeNull()
  await files.flush()
  expect(present()).toEqual([false, false])
})

test('a person who refused the keychain is not asked again', async () => {
  hasKeychain = false
  const files = launch('darwin')
  await files.load()
  files.save('token')
  await files.flush()
  hasKeychain = true
  expect(await launch('darwin').load()).toBe('token')
  expect(present()).toEqual([false, true])
  expect(warnings).toHaveBeenCalled()
})
