/*
 * Checks how typed addresses are resolved, without any network or component. A small directory
 * with one colleague is varied by age and completeness, and each case looks at either the verdict
 * or the question that must be asked first.
 */
import { expect, test } from 'vitest'
import type { PeopleDirectory } from '../../../state/people/directory'
import { resolveTokens } from './verdicts'

const aino = { id: 'aino', name: 'Aino Salmi', email: 'aino@nordlicht.example' }
const directory: PeopleDirectory = {
  status: 'ready',
  people: [aino],
  truncated: false,
  loadedAt: Date.now(),
  refreshing: false,
  failure: null,
  addresses: new Map(),
  malformed: new Set(),
  lookingUp: false,
  lookupFailure: null,
}
const rules = { emailsOnly: false, allowExternal: true, ownEmail: 'mira@nordlicht.example' }
const held = (...tokens: string[]) => ({ tokens, isRefreshed: false, isLookedUp: false })
const other = 'tomas@nordlicht.example'

test('addresses become colleagues, guests, or the reason why nobody was added', () => {
  // Mixed capitals show that addresses are compared in small letters. What isn't an address is
  // refused as it was typed.
  const tokens = held('Aino@nordlicht.example', other, 'Mira@nordlicht.example', 'harbour')
  const said = {
    refused: [
      ['mira@nordlicht.example', 'self'],
      ['harbour', 'notEmail'],
    ],
  }
  expect(resolveTokens(tokens, directory, rules)).toMatchObject({
    verdict: { people: [aino], emails: [other], ...said },
  })
  expect(resolveTokens(held(other), directory, { ...rules, allowExternal: false })).toMatchObject({
    verdict: { emails: [], refused: [[other, 'notInOrg']] },
  })
})

test('nobody counts as a guest before the whole directory was asked', () => {
  // A load time of 0 makes the directory stale, so it has to be refreshed before the stranger is
  // judged.
  const stale = { ...directory, loadedAt: 0 }
  expect(resolveTokens(held(other), stale, rules)).toMatchObject({ ask: { kind: 'refresh' } })
  const truncated = { ...directory, truncated: true }
  expect(resolveTokens(held(other), truncated, rules)).toMatchObject({
    ask: { kind: 'lookUp', emails: [other] },
  })
  // The lookup was already tried and brought no answer. No second question follows, and the
  // address stays unchecked instead of becoming a guest.
  const unanswered = { ...held(other), isLookedUp: true }
  expect(resolveTokens(unanswered, truncated, rules)).toMatchObject({
    verdict: { emails: [], unchecked: [other] },
  })
})
