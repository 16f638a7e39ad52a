// A crash, a full disk or a container can leave any of the app's small files in any state.
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storedPick, storePick } from '../account/hosted/organization-pick'
import { readAccountClaim, readActiveAccount, writeActiveAccountSync } from '../home/account-data'
import { briselEnvPath, readEnvFile } from '../home/brisel-home'
import { getInstallationId } from '../home/installation-id'
import { readActiveOrg, writeActiveOrgSync } from '../home/org-stores'
import { setFallbackPassword } from '../keychain/keychain-fallback'
import { openTokenFiles } from '../keychain/token-files'
import { lastServer, rememberServer } from '../server/launch/last-server'
import { serverOwnerSecret } from '../server/launch/owner'
import { openShellUpdateEvidence } from '../updates/shell/shell-update-evidence'
import { readSettings, saveSettings } from '../window/handlers/settings-handlers'

/**
 * Each test gets a new folder as its home, found through the environment variable, so what one
 * case damages cannot reach the next.
 */
let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-damage-'))
  vi.stubEnv('BRISEL_DEV_HOME', home)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(home, { recursive: true, force: true })
})

/**
 * Each damage takes the path of a file that is there already: one cuts what it reads, another
 * removes the file first. So a sound write has to come before.
 */
const damages = {
  'no bytes': (file: string) => writeFileSync(file, ''),
  'half of it': (file: string) => {
    const sound = readFileSync(file)
    // The end is rounded down: the 18 bytes of {"accountId":"me"} become the 9 of {"account.
    writeFileSync(file, sound.subarray(0, sound.length / 2))
  },
  'zero bytes': (file: string) => writeFileSync(file, Buffer.alloc(40)),
  'another program’s text': (file: string) => writeFileSync(file, '{"a\0b":[1,\n\0=x\r\n\x1b[2J'),
  'a folder': (file: string) => {
    rmSync(file)
    // The inner folder keeps this one from being empty, so a plain rmdir cannot clear it out of
    // the way either.
    mkdirSync(join(file, 'inside'), { recursive: true })
  },
}

/**
 * Encrypting and decrypting reject, so a token store that used them although no keychain is
 * available would fail here.
 */
const noKeychain = {
  available: async () => false,
  encrypt: () => Promise.reject(new Error('none')),
  decrypt: () => Promise.reject(new Error('none')),
}
const shell = { mode: 'auto', channel: 'prod', currentVersion: '2.1.1' } as const
/**
 * Opened anew on every call, like the token files below, so a read cannot answer from what the
 * writing instance still holds in memory.
 */
const shellEvidence = () => openShellUpdateEvidence(shell, join(home, 'shell-update-target.json'))
const tokenFiles = () => openTokenFiles({ userData: home, home, platform: 'linux' }, noKeychain)

interface StateFile {
  readonly path: string
  readonly write: () => unknown
  readonly read: () => unknown
  /** What reading it says while it holds nothing, and once it was written again. */
  readonly nothing: unknown
  readonly written: unknown
}

/**
 * Writing and reading go through the app's own functions, so a row also shows that both agree on
 * the file. What counts as nothing differs by reader: null, undefined or a kind of its own.
 */
const files: readonly StateFile[] = [
  {
    path: '.server_port',
    write: () => rememberServer({ port: 4000, pid: 7 }),
    read: lastServer,
    nothing: null,
    written: { port: 4000, pid: 7 },
  },
  {
    path: '.env',
    write: () => saveSettings('VEKKO_KEY=1'),
    read: () => readEnvFile().get('VEKKO_KEY'),
    nothing: undefined,
    written: '1',
  },
  {
    path: 'state.json',
    write: () => storePick('me', 'org_1'),
    read: () => storedPick('me'),
    nothing: null,
    written: 'org_1',
  },
  {
    path: 'active-account.json',
    write: () => writeActiveAccountSync(home, 'me'),
    read: () => readActiveAccount(home).kind,
    nothing: 'unknown',
    written: 'signed-in',
  },
  {
    path: 'active-org.json',
    write: () => writeActiveOrgSync(home, 'org_1'),
    read: () => readActiveOrg(home),
    nothing: null,
    written: 'org_1',
  },
  {
    path: 'refresh-token.dat',
    async write() {
      const tokens = tokenFiles()
      await tokens.load()
      tokens.save('token')
      // Saving hands back nothing that is awaited here; the flush is, so that the file is there
      // when the damage comes.
      await tokens.flush()
    },
    read: () => tokenFiles().load(),
    nothing: null,
    written: 'token',
  },
  {
    path: 'shell-update-target.json',
    // The target 2.1.2 differs from the running 2.1.1, and evidence opened afterwards reports it
    // as stranded.
    write: () =>
      shellEvidence().note({ ...shell, phase: 'ready-to-install', targetVersion: '2.1.2' }),
    read: () => shellEvidence().strandedTarget,
    nothing: undefined,
    written: '2.1.2',
  },
]

// Every damage runs through the same home. The second write has to succeed over the damage itself,
// even over a folder that stands where the file belongs.
test.each(files)('$path counts as absent when it is damaged, and is written anew', async (file) => {
  const path = join(home, file.path)
  for (const [name, damage] of Object.entries(damages)) {
    await file.write()
    damage(path)
    expect(await file.read(), name).toEqual(file.nothing)
    await file.write()
    expect(await file.read(), name).toEqual(file.written)
  }
})

// Others write there too, and nobody can ask a person for all of it again.
test.each([
  ['state.json', () => storePick('me', 'org_1')],
  ['keychain-fallback.json', async () => setFallbackPassword('service', 'me', 'secret')],
])('%s is set aside when it is damaged, not replaced', async (name, write) => {
  await write()
  const path = join(home, name)
  // Without its last eight characters the JSON no longer closes, but most of what it held can
  // still be read by a person.
  const half = readFileSync(path, 'utf8').slice(0, -8)
  writeFileSync(path, half)
  await write()
  // The first write after the damage sets the broken file aside. The second meets a sound one and
  // must not set aside another, so exactly one neighbour with the broken text is expected.
  await write()
  const others = readdirSync(home).filter((one) => one.startsWith(`${name}.`))
  expect(others.map((one) => readFileSync(join(home, one), 'utf8'))).toEqual([half])
})

test.skipIf(process.platform === 'win32')(
  'settings that their person may not read give way to new ones, and stay',
  async () => {
    const path = join(home, '.env')
    writeFileSync(path, 'OLD=1', { mode: 0 })
    // A temporary folder is open to its owner alone. The user switched to below must be able to
    // create and rename files in it.
    chmodSync(home, 0o777)
    // Root may read everything.
    const isRoot = process.getuid?.() === 0
    // Only the effective user changes, which is why the process can become root again afterwards.
    // It has to, even when an expectation fails, or the cleanup would run with too few rights.
    if (isRoot) process.seteuid?.('nobody')
    try {
      expect(readSettings()).toEqual({})
      await saveSettings('NEW=1')
      expect(readSettings()).toEqual({ NEW: '1' })
    } finally {
      if (isRoot) process.seteuid?.(0)
    }
    expect(readdirSync(home).some((name) => name.startsWith('.env.aside-'))).toBe(true)
  },
)

test.each([
  ['.server_owner', serverOwnerSecret, 32],
  ['.installation_id', getInstallationId, 16],
])('%s gets new words when it is damaged', (name, read, length) => {
  for (const [index, [what, damage]] of Object.entries(damages).entries()) {
    // What was read is kept for as long as the home is the same.
    const own = join(home, String(index))
    vi.stubEnv('BRISEL_DEV_HOME', own)
    const path = join(own, name)
    mkdirSync(dirname(path))
    // Zeros of the right length are a sound value before the damage. Half of 32 and a line break
    // leaves 16 zeros, too few for the pattern below.
    writeFileSync(path, `${'0'.repeat(length)}\n`)
    damage(path)
    expect(read(), what).toMatch(new RegExp(`^[0-9a-f]{${length}}$`))
    // The second read must give the same words as the first, and the file must hold them with a
    // line break: a new value that was not stored would change at the next start.
    expect(readFileSync(path, 'utf8'), what).toBe(`${read()}\n`)
  }
})

test('a damaged claim is nobody’s to take', () => {
  for (const damage of Object.values(damages)) {
    const path = join(home, '.account')
    // In the first round there is nothing to remove yet, which force allows.
    rmSync(path, { recursive: true, force: true })
    writeFileSync(path, '{"accountId":"me"}')
    damage(path)
    expect(readAccountClaim(home)).toEqual({ kind: 'unreadable' })
  }
  // The last damage is still in place here. With a claim that cannot be read, settings must not
  // come from the file at the top of the home.
  expect(briselEnvPath()).not.toBe(join(home, '.env'))
})
