import { expect, test } from 'vitest'
import { decodeTokenPayload } from './token-payload'

const encode = (value: unknown) => {
  const bytes = new TextEncoder().encode(JSON.stringify(value))
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}

test('reads names in any script', () => {
  const claims = { name: 'Łukasz 山田 ÿÿ?>' }
  expect(decodeTokenPayload(`h.${encode(claims)}.s`)).toEqual(claims)
})

test.each([null, 'no dots', 'h..s', 'h.abcde.s', `h.${encode(['list'])}.s`, 'h._w.s'])(
  '%j has no claims',
  (token) => expect(decodeTokenPayload(token)).toBeNull(),
)
