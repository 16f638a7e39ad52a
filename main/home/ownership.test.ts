import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readAccountClaim, readActiveAccount, writeActiveAccountSync } from './account-data'
import { markActiveAccountUnresolved } from './account-data'
import { quarantineName } from './claims'
import {
  adoptDefaultRootAsIncumbent,
  claimDefaultRoot,
  claimForRecordedIncumbent,
  needsOwnershipDecision,
  observePreExistingData,
  rendererAccountSession,
  rootHoldsUserData,
  settleOwnership,
  sweepStaleQuarantineRoots,
} from './ownership'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-owner-'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  rmSync(home, { recursive: true, force: true })
  vi.restoreAllMocks()
})

function put(name: string, text = ''): void {
  const path = join(home, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}
const signIn = (accountId: string) => {
  writeActiveAccountSync(home, accountId)
  return claimDefaultRoot(home, accountId)
}

test.each<[string, string, boolean]>([
  ['brisel.db', '', true],
  ['state.json', '', true],
  ['memory/note', '', true],
  ['logs/server.log', '', false],
  ['projects', 'a file in the place of the folder', false],
  ['.env', 'VEKKO_TERMS_CONSENT=true\n#VEKKO_OPENAI_API_KEY=sk\nVEKKO_GEMINI_API_KEY= \n', false],
  ['.env', 'DEV=1\n VEKKO_OPENAI_API_KEY = a=b\n', true],
])('%s with %j is data: %s', (name, text, isData) => {
  for (const folder of ['projects', 'files']) if (name !== folder) mkdirSync(join(home, folder))
  put(name, text)
  expect(rootHoldsUserData(home)).toBe(isData)
})

test('a fresh install belongs to whoever signs in first, and nobody is asked', () => {
  observePreExistingData(home, 'ann')
  expect(readFileSync(join(home, '.pre-existing-data'), 'utf8')).toBe(
    '{"hadData":false,"incumbent":null}\n',
  )
  put('brisel.db')
  observePreExistingData(home, 'bob')
  expect(claimForRecordedIncumbent(home)).toBeNull()
  expect(signIn('ann')).toEqual({ kind: 'claimed', accountId: 'ann' })
  expect(rendererAccountSession(home)).toEqual({ accountId: 'ann', legacyState: 'keep' })
  expect(signIn('bob')).toEqual({ kind: 'claimed', accountId: 'ann' })
  expect(rendererAccountSession(home)).toEqual({ accountId: 'bob', legacyState: 'purge' })
})

test('old data goes to the session that survived the upgrade', () => {
  put('brisel.db')
  observePreExistingData(home, 'ann')
  writeActiveAccountSync(home, 'bob')
  expect(needsOwnershipDecision(home, readActiveAccount(home))).toBe(false)
  expect(claimForRecordedIncumbent(home)).toBe('ann')
  expect(claimForRecordedIncumbent(home)).toBe('ann')
  expect(signIn('bob')).toEqual({ kind: 'claimed', accountId: 'ann' })
})

test('old data of nobody is offered until one person answers', () => {
  put('brisel.db')
  observePreExistingData(home, '../ann')
  expect(signIn('ann')).toEqual({ kind: 'unclaimed' })
  expect(rendererAccountSession(home).legacyState).toBe('undecided')
  settleOwnership(home)
  expect(rendererAccountSession(home)).toEqual({ accountId: 'ann', legacyState: 'purge' })
  signIn('bob')
  expect(rendererAccountSession(home).legacyState).toBe('purge')
})

test('a person may keep old data, and a folder in the place of the answer is an answer', () => {
  put('brisel.db')
  observePreExistingData(home)
  signIn('ann')
  expect(adoptDefaultRootAsIncumbent(home, ' ann ')).toEqual({ kind: 'claimed', accountId: 'ann' })
  expect(rendererAccountSession(home).legacyState).toBe('keep')
  rmSync(join(home, '.account'))
  mkdirSync(join(home, '.ownership-settled'))
  expect(rendererAccountSession(home).legacyState).toBe('purge')
  expect(() => adoptDefaultRootAsIncumbent(home, '../ann')).toThrow('[account-data] refusing')
  expect(readAccountClaim(home)).toEqual({ kind: 'unclaimed' })
})

test('a session without a name has a key of its own', () => {
  markActiveAccountUnresolved(home)
  expect(rendererAccountSession(home)).toEqual({ accountId: quarantineName, legacyState: 'purge' })
})

test('only empty quarantines of ended processes are swept', () => {
  const gone = [
    'accounts/_unresolved-00000001',
    'accounts/ann/orgs/_unresolved-00000002',
    'orgs/_unresolved-00000003',
  ]
  const kept = [
    'accounts/_unresolved-00000004',
    'accounts/_unresolved-00000005',
    `accounts/${quarantineName}`,
    'accounts/bob',
    'orgs/acme',
  ]
  for (const folder of [...gone, ...kept])
    mkdirSync(join(home, folder, 'files'), { recursive: true })
  put('accounts/_unresolved-00000004/brisel.db')
  put('accounts/_unresolved-00000005/orgs/acme/brisel.db')
  sweepStaleQuarantineRoots(home)
  const isThere = (folder: string) => existsSync(join(home, folder))
  expect(gone.filter(isThere)).toEqual([])
  expect(kept.filter(isThere)).toEqual(kept)
  expect(console.warn).toHaveBeenCalledTimes(2)
})
