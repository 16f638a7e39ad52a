import { expect, test } from 'vitest'
import { isDevServerNavigation, isSelfReload } from './external-url'

test.each([
  ['http://localhost:5173/x', '5173', true],
  ['http://localhost:5173.example.com/', '5173', false],
  ['http://localhost:5173@example.com/', '5173', false],
  ['https://localhost:5173/', '5173', false],
  ['http://localhost:5174/', '5173', false],
  ['http://localhost:5173/', null, false],
  ['nonsense', '5173', false],
])('%s with the development port %s: %s', (address, port, expected) => {
  expect(isDevServerNavigation(address, port)).toBe(expected)
})

test.each([
  ['http://app.localhost/', 'http://app.localhost/', true],
  ['http://app.localhost/#a', 'http://app.localhost/', false],
  ['', '', false],
  [undefined, undefined, false],
])('%j is a reload of %j: %s', (address, current, expected) => {
  expect(isSelfReload(address, current)).toBe(expected)
})
