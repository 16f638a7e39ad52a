import { beforeEach, describe, expect, test } from 'vitest'
import {
  accountLegacyState,
  reconcileAccountLocalData,
  reconcileOrganizationLocalData,
  shouldReloadAfterAccountChange,
} from './account-data'
import { readUserClaims, userInitials, userKey } from './user'

beforeEach(() => {
  localStorage.clear()
  localStorage.setItem('vekko.theme', 'light')
  localStorage.setItem('vekko.composerDrafts.attachments', '{}')
  localStorage.setItem('vekko.settingsCache:organization:7', '{}')
  localStorage.setItem('brisel.artifactDraft.a1:of:o1', '{}')
})

describe('what is kept in the browser', () => {
  test.each([
    ['a first account keeps it', null, 'keep', false, 'me'],
    ['or finds it gone', null, 'purge', true, 'me'],
    ['or leaves it until somebody decides', null, 'undecided', false, null],
    ['the same account keeps it', 'me', 'purge', false, 'me'],
    ['another account never sees it', 'you', 'keep', true, 'me'],
  ] as const)('%s', (_, last, state, purged, remembered) => {
    if (last) localStorage.setItem('vekko.lastAccount', last)
    expect(reconcileAccountLocalData('me', state)).toBe(purged)
    expect(localStorage.getItem('vekko.lastAccount')).toBe(remembered)
    expect(localStorage.getItem('vekko.composerDrafts.attachments')).toBe(purged ? null : '{}')
    expect(localStorage.getItem('brisel.artifactDraft.a1:of:o1')).toBe(purged ? null : '{}')
    expect(localStorage.getItem('vekko.theme')).toBe('light')
  })

  test('what is not saved yet outlasts a change of organisation', () => {
    localStorage.setItem('vekko.lastOrganization', 'o1')
    expect(reconcileOrganizationLocalData('o2')).toBe(true)
    expect(localStorage.getItem('brisel.artifactDraft.a1:of:o1')).toBe('{}')
  })

  test('the desktop decides for the signed-in account alone', () => {
    const session = { accountId: 'me', legacyState: 'purge', organizationId: null } as const
    expect(accountLegacyState('me', session)).toBe('purge')
    expect(accountLegacyState('you', session)).toBe('undecided')
    expect(accountLegacyState('me', null)).toBe('keep')
  })

  test.each([
    [null, 'b', false, false],
    [null, 'b', true, true],
    ['a', 'b', false, true],
    ['b', 'b', false, false],
    ['a', null, true, false],
  ])('from %s to %s, purged %s: reload %s', (before, now, purged, reload) => {
    expect(shouldReloadAfterAccountChange(before, now, purged)).toBe(reload)
  })
})

describe('the signed-in person', () => {
  const token = (claims: object) => `x.${btoa(JSON.stringify(claims))}.x`

  test('belongs to the organisation that the token names', () => {
    const organization = JSON.stringify({ id: 'o1', name: 'halden', displayName: 'Halden' })
    const user = readUserClaims(
      token({ sub: 'u1', given_name: 'Mara', family_name: 'Okafor', organization }),
    )
    expect(user).toMatchObject({ name: 'Mara Okafor', org: 'Halden', orgId: 'o1' })
    expect([userInitials(user), userKey(user)]).toEqual(['MO', 'u1:o1'])
  })

  test.each([
    [{ sub: 'u1', organization: { name: 'personal_u1' } }, 'Personal', true],
    [{ sub: 'u2', organization: { name: 'personal_u1' } }, 'personal_u1', false],
    [{ sub: 'u1', organization: '{' }, null, false],
  ])('%o', (claims, org, orgIsPersonal) => {
    expect(readUserClaims(token(claims))).toMatchObject({ org, orgIsPersonal })
  })

  test('nobody', () => {
    expect(readUserClaims('nonsense')).toBeNull()
    expect([userInitials(null), userKey(null)]).toEqual(['?', 'signed-out'])
  })
})
