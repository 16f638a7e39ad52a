import { expect, test } from 'vitest'
import { trustedAuthImageUrl } from './brand-image-url'

test.each([
  ['https://AUTH.verdile.example:443/a.png?v=1', 'https://auth.verdile.example/a.png?v=1'],
  ['http://auth.verdile.example/a.png', null],
  ['https://me@auth.verdile.example/a.png', null],
  ['https://auth.verdile.example:8443/a.png', null],
  ['https://auth.verdile.example.test/a.png', null],
  [7, null],
])('%s', (url, expected) => {
  expect(trustedAuthImageUrl(url, 'Auth.Verdile.Example')).toBe(expected)
})
