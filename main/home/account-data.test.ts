import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  accountDataHome,
  accountOwnerToken,
  type ActiveAccount,
  clearActiveAccountRecord,
  clearInMemorySessionQuarantine,
  markActiveAccountUnresolved,
  markSessionUnresolvedInMemory,
  readAccountClaim,
  readActiveAccount,
  resolveAccountRoot,
  sidecarEnvForSession,
  writeActiveAccountSync,
  writeClaim,
} from './account-data'
import { quarantineName } from './claims'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-accounts-'))
})
afterEach(() => {
  clearInMemorySessionQuarantine()
  rmSync(home, { recursive: true, force: true })
})
const put = (name: string, text: string) => writeFileSync(join(home, name), text)

describe('the active account', () => {
  test.each<[string, ActiveAccount]>([
    ['{"unresolved":true,"accountId":"a"}', { kind: 'unresolved' }],
    ['{"accountId":null}', { kind: 'signed-out', lastAccountId: null }],
    ['{"accountId":null,"lastAccountId":" b "}', { kind: 'signed-out', lastAccountId: 'b' }],
    ['{"accountId":" a "}', { kind: 'signed-in', accountId: 'a' }],
    ['{"accountId":"  "}', { kind: 'unknown' }],
    ['{"accountId":5}', { kind: 'unknown' }],
    ['null', { kind: 'unknown' }],
    ['{"accountId"', { kind: 'unknown' }],
  ])('%s reads as %j', (text, reading) => {
    put('active-account.json', text)
    expect(readActiveAccount(home)).toEqual(reading)
  })

  test('a sign-out remembers who it was, also the second time', () => {
    writeActiveAccountSync(home, ' ann ')
    expect(readFileSync(join(home, 'active-account.json'), 'utf8')).toBe(
      '{"accountId":"ann","lastAccountId":"ann"}\n',
    )
    writeActiveAccountSync(home, null)
    writeActiveAccountSync(home, null)
    expect(readActiveAccount(home)).toEqual({ kind: 'signed-out', lastAccountId: 'ann' })
    expect(readdirSync(home)).toEqual(['active-account.json'])
  })

  test('a session that cannot be named stays so through a sign-out', () => {
    markActiveAccountUnresolved(home)
    writeActiveAccountSync(home, null)
    expect(readActiveAccount(home)).toEqual({ kind: 'unresolved' })
    clearActiveAccountRecord(home)
    clearActiveAccountRecord(home)
    expect(readActiveAccount(home)).toEqual({ kind: 'unknown' })
  })

  test('the quarantine in memory outweighs the record', () => {
    writeActiveAccountSync(home, 'ann')
    markSessionUnresolvedInMemory()
    expect(readActiveAccount(home)).toEqual({ kind: 'unresolved' })
  })

  test.each(['a/b', '..', '.', '', 'a b', 'é', 'a'.repeat(129)])('%j names no account', (id) => {
    writeActiveAccountSync(home, '...')
    expect(() => writeActiveAccountSync(home, id)).toThrow(
      '[account-data] refusing to derive a data root from an unexpected account id',
    )
    expect(readActiveAccount(home)).toEqual({ kind: 'signed-in', accountId: '...' })
  })
})

describe('the claim of the default root', () => {
  test('the first one stays, and everybody learns whose it is', () => {
    expect(readAccountClaim(home)).toEqual({ kind: 'unclaimed' })
    expect(writeClaim(home, 'ann')).toEqual({ kind: 'claimed', accountId: 'ann' })
    expect(writeClaim(home, 'bob')).toEqual({ kind: 'claimed', accountId: 'ann' })
    expect(readdirSync(home)).toEqual(['.account'])
  })

  test.each(['{"accountId":""}', '{"other":"ann"}', 'null', ''])(
    '%j is broken, not free',
    (text) => {
      put('.account', text)
      expect(readAccountClaim(home)).toEqual({ kind: 'unreadable' })
      expect(writeClaim(home, 'ann')).toEqual({ kind: 'unreadable' })
      expect(readFileSync(join(home, '.account'), 'utf8')).toBe(text)
    },
  )

  test('a home that cannot be written gives no claim', () => {
    put('file', '')
    expect(writeClaim(join(home, 'file'), 'ann')).toEqual({ kind: 'unreadable' })
  })
})

const ann: ActiveAccount = { kind: 'signed-in', accountId: 'ann' }
const annLeft: ActiveAccount = { kind: 'signed-out', lastAccountId: 'ann' }
const nobody: ActiveAccount = { kind: 'signed-out', lastAccountId: null }
const unknown: ActiveAccount = { kind: 'unknown' }
const unresolved: ActiveAccount = { kind: 'unresolved' }

const HOME = 'home'
const OWN = 'own'
const QUARANTINE = 'quarantine'

/** What stands on the disk, then where each session goes: named, signed out, unnamed, unresolved. */
const resolutions: readonly (readonly [
  string,
  Readonly<Record<string, string>>,
  string,
  string,
])[] = [
  ['nothing', {}, OWN, HOME],
  ['a fresh install', { '.pre-existing-data': '{"hadData":false}' }, HOME, HOME],
  [
    'a fresh install with accounts',
    { '.pre-existing-data': '{"hadData":false}', 'accounts/bob/x': '' },
    HOME,
    HOME,
  ],
  ['old data', { '.pre-existing-data': '{"hadData":true}' }, OWN, HOME],
  ['old data and only quarantines', { 'accounts/_unresolved-00000000/x': '' }, OWN, HOME],
  ['old data and a second account', { 'accounts/bob/x': '' }, OWN, QUARANTINE],
  [
    'a broken observation',
    { '.pre-existing-data': '{"hadData":0}', 'accounts/bob/x': '' },
    OWN,
    QUARANTINE,
  ],
  ['the own claim', { '.account': '{"accountId":"ann"}' }, HOME, QUARANTINE],
  [
    'the own claim as incumbent',
    { '.account': '{"accountId":"ann"}', '.pre-existing-data': '{"incumbent":"ann"}' },
    HOME,
    HOME,
  ],
  ["another's claim", { '.account': '{"accountId":"bob"}' }, OWN, QUARANTINE],
  [
    "another's claim as incumbent",
    { '.account': '{"accountId":"bob"}', '.pre-existing-data': '{"incumbent":"bob"}' },
    OWN,
    HOME,
  ],
  [
    'a broken claim',
    { '.account': '{}', '.pre-existing-data': '{"hadData":false}' },
    OWN,
    QUARANTINE,
  ],
]

test.each(resolutions)('with %s', (_name, files, named, unnamed) => {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(join(home, name, '..'), { recursive: true })
    put(name, text)
  }
  const before = readdirSync(home, { recursive: true })
  const places: Readonly<Record<string, string | null>> = {
    [HOME]: null,
    [OWN]: 'ann',
    [QUARANTINE]: quarantineName,
  }
  const rootOf = (session: ActiveAccount) => resolveAccountRoot(home, session)
  expect(new Set([ann, annLeft].map(rootOf))).toEqual(new Set([places[named]]))
  expect(new Set([nobody, unknown].map(rootOf))).toEqual(new Set([places[unnamed]]))
  expect(rootOf(unresolved)).toBe(quarantineName)
  expect(rootOf({ kind: 'signed-in', accountId: '../bob' })).toBe(quarantineName)
  expect(readdirSync(home, { recursive: true })).toEqual(before)
})

test('one variable moves the server, unless the session owns the home', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeClaim(home, 'ann')
  expect(sidecarEnvForSession(home, ann)).toEqual({})
  const bob: ActiveAccount = { kind: 'signed-in', accountId: 'bob' }
  expect(sidecarEnvForSession(home, bob)).toEqual({ BRISEL_HOME: join(home, 'accounts', 'bob') })
  expect(warn).not.toHaveBeenCalled()
  expect(sidecarEnvForSession(home, unresolved)).toEqual({
    BRISEL_HOME: join(home, 'accounts', quarantineName),
  })
  expect(warn).toHaveBeenCalledOnce()
  expect(existsSync(accountDataHome(home, bob))).toBe(false)
})

test('only accounts with a root of their own get a token of their own', () => {
  expect(accountOwnerToken('secret', null)).toBe('secret')
  expect(accountOwnerToken('secret', '')).toBe('secret')
  expect(accountOwnerToken('secret', 'ann')).toMatch(/^[0-9a-f]{64}$/)
})
