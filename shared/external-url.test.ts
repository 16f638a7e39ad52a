import { expect, test } from 'vitest'
import { normalizeExternalBrowserUrl } from './external-url'

test.each([
  ['https://example.com/a b', 'https://example.com/a%20b'],
  ['  http://example.com ', 'http://example.com/'],
  ['mailto:ann@example.com', 'mailto:ann@example.com'],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['ssh://example.com', null],
  ['example.com', null],
  ['   ', null],
  [undefined, null],
])('opens %j as %j', (value, opened) => {
  expect(normalizeExternalBrowserUrl(value)).toBe(opened)
})
