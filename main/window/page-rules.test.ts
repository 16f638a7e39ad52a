/*
 * Checks that only two equal, non-empty addresses count as a reload; a differing hash is enough to
 * refuse.
 */
import { expect, test } from 'vitest'
import { isSelfReload } from './page-rules'

test.each([
  ['http://app.localhost/', 'http://app.localhost/', true],
  ['http://app.localhost/#a', 'http://app.localhost/', false],
  ['', '', false],
  [undefined, undefined, false],
])('%j is a reload of %j: %s', (address, current, expected) => {
  expect(isSelfReload(address, current)).toBe(expected)
})
