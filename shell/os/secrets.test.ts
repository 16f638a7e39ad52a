/*
 * Tries the secret store against real keychains, and its Windows byte form as plain functions.
 * Where the needed programs are installed, a private bus and an unlocked keychain run in a
 * temporary home, and the tests there share its entries, so their order matters. The round trip
 * through the Windows keychain runs on Windows alone. At the end, Linux gets a bus address that
 * leads nowhere, and storing and encrypting must fail.
 */
import { spawn, spawnSync } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { bytesForWindows, createSecretStore, secretOfWindows } from './secrets'

const isInstalled = (program: string) => !spawnSync(program, ['--help']).error
const programs = { bus: 'dbus-daemon', keychain: 'gnome-keyring-daemon', wait: 'gdbus' }
const hasKeychain = Object.values(programs).every(isInstalled)

describe.skipIf(!hasKeychain)('secrets in a keychain of their own', () => {
  const home = mkdtempSync(join(tmpdir(), 'brisel-keychain-'))
  const children: ChildProcess[] = []

  beforeAll(async () => {
    const bus = spawn(programs.bus, ['--session', '--nofork', '--print-address'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    children.push(bus)
    const [address] = (await once(bus.stdout, 'data')) as [Buffer]
    process.env.DBUS_SESSION_BUS_ADDRESS = address.toString().trim()
    const keyring = spawn(programs.keychain, ['--foreground', '--unlock', '--components=secrets'], {
      env: { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home },
    })
    children.push(keyring)
    keyring.stdin.end('password')
    // This exits once the keychain owns its name on the bus; a test that asked earlier could find
    // nobody there.
    await once(spawn(programs.wait, ['wait', '--session', 'org.freedesktop.secrets']), 'exit')
  })
  afterAll(() => {
    for (const child of children) child.kill()
    rmSync(home, { recursive: true, force: true })
  })

  it('are stored, listed and removed by service and account', async () => {
    const secrets = createSecretStore(() => 'brisel test')
    expect(await secrets.available()).toBe(true)
    expect(await secrets.get('mail', 'ann')).toBeNull()
    await secrets.set('mail', 'ann', 'päss')
    await secrets.set('mail', 'bob', 'other')
    expect(await secrets.get('mail', 'ann')).toBe('päss')
    expect(await secrets.remove('mail', 'bob')).toBe(true)
    expect(await secrets.remove('mail', 'bob')).toBe(false)
    expect(await secrets.list('mail')).toEqual([{ account: 'ann', secret: 'päss' }])
  })

  it('encrypt with a key that the next launch finds again', async () => {
    const text = 'a token — with “quotes”'
    // Both stores find the key that `available` stored in the test before. A fresh vector for each
    // call still makes the two results differ.
    const [data, other] = await Promise.all(
      [text, text].map((each) => createSecretStore(() => 'brisel test').encrypt(each)),
    )
    if (!data || !other) throw new Error('nothing was encrypted')
    expect(data).not.toEqual(other)
    expect(data.includes('token')).toBe(false)
    const later = createSecretStore(() => 'brisel test')
    expect(await later.decrypt(data)).toBe(text)
    const last = data.length - 1
    // Flips one bit of the sealed text, behind the 29 bytes of head, so the version passes and the
    // tag check fails.
    data.writeUInt8(data.readUInt8(last) ^ 1, last)
    await expect(later.decrypt(data)).rejects.toThrow()
    await expect(later.decrypt(Buffer.from('older'))).rejects.toThrow('not data')
    // Under this name there is no key yet, so a new one is made, and the tag doesn't fit it.
    await expect(createSecretStore(() => 'another').decrypt(other)).rejects.toThrow()
  })
})

// As text, 1281 letters would take 2562 bytes. As bytes they take 1281, and the blank makes that
// 1282.
it.each([1281, 2400])('Windows has room for %i letters, and can list them as text', (length) => {
  const secret = 'k'.repeat(length)
  const kept = bytesForWindows(secret)
  if (!kept) throw new Error('kept as text')
  expect(kept.length).toBeLessThanOrEqual(2560)
  // As text and back, which is how a list tells them.
  const listed = Buffer.from(kept.toString('utf16le'), 'utf16le')
  expect([secretOfWindows(kept), secretOfWindows(listed)]).toEqual([secret, secret])
})

// At 1280 letters text just fits, with 2560 bytes. Read back, that is long enough to pass for
// plain bytes, but the zero bytes beside `k` and the 0x93 in each 鍵 rule it out.
it.each(['', 'päss', 'k'.repeat(1280), '鍵'.repeat(1280)])(
  'Windows keeps others as text',
  (secret) => {
    expect(bytesForWindows(secret)).toBeNull()
    expect(secretOfWindows(Buffer.from(secret, 'utf16le'))).toBe(secret)
  },
)

describe.runIf(process.platform === 'win32')('secrets in the keychain of Windows', () => {
  // 900 letters go in as text, yet fill 1800 bytes, so on the way back the pattern decides and not
  // the length.
  it.each([0, 900, 1281, 2400])('come back whole with %i letters', async (length) => {
    const secrets = createSecretStore(() => 'brisel test')
    await secrets.set('brisel test', 'ann', 'k'.repeat(length))
    expect(await secrets.get('brisel test', 'ann')).toBe('k'.repeat(length))
    expect(await secrets.remove('brisel test', 'ann')).toBe(true)
    expect(await secrets.get('brisel test', 'ann')).toBeNull()
  })
})

// Last, because the process keeps the address of the first keychain that it asked.
describe.skipIf(process.platform !== 'linux')('secrets without a keychain', () => {
  it('are refused, never kept in the clear', async () => {
    process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
    const secrets = createSecretStore(() => 'brisel test')
    expect(await secrets.available()).toBe(false)
    await expect(secrets.set('a', 'b', 'c')).rejects.toThrow()
    await expect(secrets.encrypt('text')).rejects.toThrow()
  })
})
