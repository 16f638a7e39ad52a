/*
 * Feeds hand-built, unsigned tokens to the claim readers and checks the account id, label or
 * organisation id they return, and the null they give for broken or blank input.
 */
import { expect, test } from 'vitest'
import {
  accountIdFromToken,
  accountLabelFromToken,
  activeOrgIdFromToken,
  decodeJwtPayload,
} from './jwt'

const token = (payload: unknown) =>
  `e30.${Buffer.from(JSON.stringify(payload)).toString('base64url')}.signature`

test.each(['', 'one', 'a.', 'a.%%%.c', `a.${Buffer.from('{').toString('base64')}.c`])(
  '%j holds no claims',
  (text) => {
    expect(decodeJwtPayload(text)).toBeNull()
    expect([accountIdFromToken(text), activeOrgIdFromToken(text)]).toEqual([null, null])
  },
)

test('an account has an id and a label', () => {
  const ann = token({ sub: ' ann ', email: ' ', preferred_username: 'Ann ✓?>' })
  expect([accountIdFromToken(ann), accountLabelFromToken(ann)]).toEqual(['ann', 'Ann ✓?>'])
  expect(accountIdFromToken(token({ sub: ' ' }))).toBeNull()
})

// The fourth row is unwrapped twice: the outer text parses to an object whose organization is
// again a text, and that parses to an object with org_id "deep". An array passes as an object but
// has none of the id keys, hence null.
test.each<[unknown, string | null]>([
  [{ active_organization: 'acme', organization: 'other' }, 'acme'],
  [{ activate_organization: { keycloak_id: 'k', name: 'n' } }, 'k'],
  [{ organization: { organization: { id: 7 } } }, '7'],
  [{ organization: '{"organization":"{\\"org_id\\":\\"deep\\"}"}' }, 'deep'],
  [{ organization: '  ' }, null],
  [{ organization: ['acme'] }, null],
  [{ organization: true }, null],
  [null, null],
])('%j works as %j', (payload, orgId) => {
  expect(activeOrgIdFromToken(token(payload))).toBe(orgId)
})
