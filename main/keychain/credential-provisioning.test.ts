import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getCandidateStagingPaths, loadBundledServerCredentials } from './credential-provisioning'

let folder: string
let staged: string
let refused: string | null
const values = new Map<string, string>()
const write = vi.fn()
const store = {
  get: async (name: string) => values.get(name) ?? null,
  async set(name: string, value: string) {
    write(name)
    if (name === refused) throw new Error('locked')
    values.set(name, value)
  },
  generation: async () => values.get('generation') ?? null,
  setGeneration: async (generation: string) => void values.set('generation', generation),
}
const load = () => loadBundledServerCredentials([join(folder, 'none'), staged], store)
const stage = (content: unknown) => writeFileSync(staged, JSON.stringify(content))

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'brisel-clients-'))
  staged = join(folder, 'server-credentials.json')
  refused = null
  values.clear()
  write.mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

test('what the installer brought moves into the keychain, and the file goes', async () => {
  stage({ GMAIL_CLIENT_ID: 'id', SLACK_CLIENT_ID: 's', unknown: 'x' })
  expect(await load()).toMatchObject({ GMAIL_CLIENT_ID: 'id', GMAIL_CLIENT_SECRET: '' })
  expect([existsSync(staged), write.mock.calls.length]).toEqual([false, 23])

  // The same values in another order are nothing new; a value that is gone is emptied.
  stage({ SLACK_CLIENT_ID: 's', GMAIL_CLIENT_ID: 'id' })
  await load()
  expect([existsSync(staged), write.mock.calls.length]).toEqual([false, 23])
  stage({ SLACK_CLIENT_ID: 's2' })
  expect(await load()).toMatchObject({ GMAIL_CLIENT_ID: '', SLACK_CLIENT_ID: 's2' })
  expect(console.error).not.toHaveBeenCalled()
})

test('a value that the keychain refuses is tried again at the next start', async () => {
  stage({ GMAIL_CLIENT_ID: 'id', SLACK_CLIENT_ID: 's' })
  refused = 'GMAIL_CLIENT_ID'
  const loaded = await load()
  expect(loaded).toMatchObject({ SLACK_CLIENT_ID: 's' })
  expect(loaded).not.toHaveProperty('GMAIL_CLIENT_ID')
  expect([existsSync(staged), values.has('generation')]).toEqual([true, false])
  refused = null
  expect(await load()).toMatchObject({ GMAIL_CLIENT_ID: 'id' })
  expect(existsSync(staged)).toBe(false)
})

test.each(['[]', '{"GMAIL', 'null'])('a file that holds %s stays as it is', async (text) => {
  writeFileSync(staged, text)
  expect(await load()).toEqual({})
  expect([existsSync(staged), write.mock.calls.length]).toEqual([true, 0])
})

test('each system has its own places for the file', () => {
  const places = (platform: NodeJS.Platform) => getCandidateStagingPaths(platform, '/home/ann')
  expect(places('linux')[0]).toBe('/home/ann/.brisel-provision/server-credentials.json')
  expect(places('win32')).toHaveLength(1)
  expect(places('darwin')[1]).toContain('/Library/Application Support/')
})
