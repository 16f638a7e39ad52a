import { beforeEach, expect, test } from 'vitest'
import {
  claimLandingAttempt,
  detectOrganizationChange,
  landingTarget,
  recordOrgSwitchIntent,
} from './organization-visits'

const org = (id: string, isPersonal = false) => ({ id, name: id, displayName: id, isPersonal })
const [bakery, market, own] = [org('b'), org('m'), org('p', true)]

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

test.each([
  ['in a company', [bakery, own], 'b', 'm', null],
  ['in their own organisation, with a company', [bakery, market, own], 'p', null, 'b'],
  ['who was in another one last', [bakery, market, own], 'p', 'm', 'm'],
  ['who went to their own organisation by themselves', [bakery, own], 'p', 'p', null],
  ['without a company', [own], 'p', null, null],
  ['of whom nothing is known', [], null, null, null],
])('somebody %s begins there or is brought where they work', (_, orgs, active, last, target) => {
  expect(landingTarget(orgs, active, last)).toBe(target)
})

test('nobody is brought anywhere twice', () => {
  expect([claimLandingAttempt('me'), claimLandingAttempt('me')]).toEqual([true, false])
})

test('a change is told with its cause, if it was meant here and came soon', () => {
  const at = (id: typeof own, now?: number) => detectOrganizationChange('me', id, now)
  expect([at(own), at(own)]).toEqual([null, null])
  recordOrgSwitchIntent('me', 'b', 'menu')
  expect(at(bakery)).toEqual({ fromKind: 'personal', toKind: 'company', cause: 'menu' })
  expect(at(market)?.cause).toBe('outside_app')
  recordOrgSwitchIntent('me', 'b', 'menu')
  expect(at(bakery, Date.now() + 121_000)?.cause).toBe('outside_app')

  const withdrawOlder = recordOrgSwitchIntent('me', 'm', 'menu')
  recordOrgSwitchIntent('me', 'm', 'landing')
  withdrawOlder()
  expect(at(market)?.cause).toBe('landing')
})
