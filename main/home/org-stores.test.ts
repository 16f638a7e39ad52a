import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { quarantineName } from './claims'
import {
  awaitOrganization,
  claimOrgRoot,
  markOrganizationUnresolvedInMemory,
  orgStoreEnv,
  orgStoreRoot,
  readActiveOrg,
  signedInOrg,
  writeActiveOrgSync,
} from './org-stores'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'brisel-orgs-'))
})
afterEach(() => rmSync(root, { recursive: true, force: true }))

const ROOT = 'root'
const OWN = 'own'
const BUCKET = 'bucket'

/** The claim, a folder below "orgs", and where a session goes with an organisation and without. */
test.each([
  ['none', null, null, ROOT, ROOT],
  ['none', null, '_unresolved-00000000', ROOT, ROOT],
  ['none', null, 'other', OWN, BUCKET],
  ['the own', '{"orgId":"acme"}', 'other', ROOT, BUCKET],
  ["another's", '{"orgId":"other"}', null, OWN, BUCKET],
  ['a broken', '{"orgId":""}', null, OWN, ROOT],
  ['a broken', '{"orgId":""}', 'other', OWN, BUCKET],
])('with %s claim (%s) and the folder %s', (_name, claim, folder, named, unnamed) => {
  if (claim) writeFileSync(join(root, '.organization'), claim)
  if (folder) mkdirSync(join(root, 'orgs', folder), { recursive: true })
  const places: Readonly<Record<string, string>> = {
    [ROOT]: root,
    [OWN]: join(root, 'orgs', 'acme'),
    [BUCKET]: join(root, 'orgs', quarantineName),
  }
  expect(orgStoreRoot(root, 'acme')).toBe(places[named])
  expect(orgStoreRoot(root, null)).toBe(places[unnamed])
  expect(orgStoreRoot(root, '../acme')).toBe(places[BUCKET])
})

test('the first organisation takes the root, and no later one takes it away', () => {
  expect(claimOrgRoot(root, ' acme ')).toEqual({ kind: 'claimed', orgId: 'acme' })
  expect(claimOrgRoot(root, 'other')).toEqual({ kind: 'claimed', orgId: 'acme' })
  expect(claimOrgRoot(root, 'a/b')).toEqual({ kind: 'unreadable' })
  writeFileSync(join(root, '.organization'), '{"orgId":""}')
  expect(claimOrgRoot(root, 'other')).toEqual({ kind: 'unreadable' })
  expect(readFileSync(join(root, '.organization'), 'utf8')).toBe('{"orgId":""}')
})

test('an organisation of its own folder moves every store of the server', () => {
  claimOrgRoot(root, 'acme')
  expect(orgStoreEnv(root, 'acme')).toEqual({})
  const env = orgStoreEnv(root, 'other')
  const stores = join(root, 'orgs', 'other')
  expect(Object.keys(env)).toHaveLength(10)
  expect(Object.values(env).every((value) => value.includes(stores))).toBe(true)
  expect(env).toMatchObject({
    DATABASE_URI: `sqlite:///${stores}/brisel.db`,
    VEKKO_SKILLS_ROOT_DIR: join(stores, 'vekko', 'skills'),
    VEKKO_BRISEL_STATE_DIR: stores,
  })
})

test('a record that cannot be trusted sends everybody to the bucket until one lands', () => {
  writeActiveOrgSync(root, 'acme')
  expect(readActiveOrg(root)).toBe('acme')
  markOrganizationUnresolvedInMemory()
  writeActiveOrgSync(root, null)
  expect(orgStoreRoot(root, 'acme')).toBe(join(root, 'orgs', quarantineName))
  expect(() => writeActiveOrgSync(root, ' acme')).toThrow('[account-data] refusing')
  expect(readdirSync(root)).toEqual([])
  writeActiveOrgSync(root, 'acme')
  expect(orgStoreRoot(root, 'acme')).toBe(root)
  writeActiveOrgSync(root, null)
  writeActiveOrgSync(root, null)
})

test('until a sign-in ends, the organisation that was named first counts', () => {
  // As older versions wrote it.
  writeFileSync(join(root, 'active-org.json'), '{"orgId":null}')
  expect(signedInOrg(root)).toBeNull()
  for (const named of [null, 'acme', 'other', null]) awaitOrganization(root, named)
  expect(signedInOrg(root)).toBe('acme')
  expect(readActiveOrg(root)).toBeNull()
  claimOrgRoot(root, 'other')
  expect(signedInOrg(root)).toBeNull()
})

test.each([
  ['{"orgId":".."}', null],
  ['{"orgId":7}', null],
  ['{"orgId":" acme "}', 'acme'],
])('the record %s names %j', (text, orgId) => {
  writeFileSync(join(root, 'active-org.json'), text)
  expect(readActiveOrg(root)).toBe(orgId)
})
