import { expect, test } from 'vitest'
import german from '../i18n/locales/de/app.json'
import { sourceTranslator } from '../i18n/translate'
import {
  brandIconFromAttributes,
  chooseQuorlOrg,
  isIdOrganizationName,
  needsOrgPick,
  orgDisplayName,
  organizationLabel,
  rankQuorlOrgs,
  readOrgPreference,
  toQuorlOrg,
  writeOrgPreference,
} from './quorl-orgs'

const personal = toQuorlOrg({ id: 'p', slug: 'personal_u1', name: 'Personal Organization' }, 'u1')
const acme = toQuorlOrg({ id: 'a', slug: 'acme', name: 'Acme Ltd' }, 'u1')
const bare = toQuorlOrg({ id: 'b' }, 'u1')

test('companies come before the personal organisation, and only they are a choice', () => {
  expect(rankQuorlOrgs([personal, acme, bare])).toEqual([acme, bare, personal])
  expect([needsOrgPick([personal, acme]), needsOrgPick([acme, bare])]).toEqual([false, true])
  expect(bare).toEqual({ id: 'b', name: 'b', displayName: 'b', isPersonal: false })
})

test.each([
  ['Personal Organization', 'Personal'],
  [' ', 'Personal'],
  ['personal_u1', 'Personal'],
  ["ann@example.com's organization", 'Personal'],
  ['The lab', 'The lab'],
])('a personal organisation named %j reads %j', (displayName, label) =>
  expect(organizationLabel({ ...personal, displayName })).toBe(label),
)

test('account data keeps the English word, and people read theirs', () => {
  const t = sourceTranslator<'app'>(german)
  expect([orgDisplayName('Personal', t), orgDisplayName('Acme', t), orgDisplayName('', t)]).toEqual(
    ['Persönlich', 'Acme', null],
  )
})

test('reads the icon of an organisation, and knows a name that is an id', () => {
  expect(brandIconFromAttributes({ brand_icon_url: [' https://x/i.png '] })).toBe('https://x/i.png')
  expect(brandIconFromAttributes({ brand_icon_url: [' ', 'https://x/i.png'] })).toBeUndefined()
  expect(brandIconFromAttributes([{ brand_icon_url: 'https://x/i.png' }])).toBeUndefined()
  const id = 'personal_0F8FAD5B-D9CB-469F-A165-70867728950E'
  expect([id, 'personal_12', `an ${id}`].map(isIdOrganizationName)).toEqual([true, false, false])
})

test('a pick counts for its own account, while the person belongs there', () => {
  const before = { theme: 'dark', preferences: { tone: 'calm' } }
  const state = writeOrgPreference(before, 'u1', { orgId: 'b', chosenByUser: true })
  expect(state).toMatchObject(before)
  expect(readOrgPreference(state, 'u1')).toEqual({ orgId: 'b', chosenByUser: true })
  expect(readOrgPreference(state, 'u2')).toBeNull()
  const older = { preferences: { quorlOrganization: { sub: 'u1', orgId: 'b' } } }
  expect(readOrgPreference(older, 'u1')?.chosenByUser).toBe(true)
  expect(chooseQuorlOrg([personal, acme, bare], 'b')).toBe(bare)
  expect(chooseQuorlOrg([personal, acme, bare], 'left')).toBe(acme)
  expect(chooseQuorlOrg([], 'b')).toBeNull()
})
