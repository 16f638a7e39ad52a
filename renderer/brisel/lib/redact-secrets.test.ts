/*
 * Runs redactSecrets over one sample per kind of credential, a harmless line and a null.
 */
import { expect, test } from 'vitest'
import { redactSecrets } from './redact-secrets'

// A bare value ends at the space, so " bar" stays. A quoted one takes the rest of its line along,
// here even the harmless "a".
test.each([
  ['postgres://me:hunter2@db/x', 'postgres://me:[redacted]@db/x'],
  ['Authorization: Bearer abc.def then more', 'Authorization: Bearer [redacted]'],
  ['sent bearer abcdefghijkl ok', 'sent bearer [redacted] ok'],
  ['with sk-abcdefgh12345 in it', 'with [redacted] in it'],
  ['OPENAI_API_KEY=foo bar', 'OPENAI_API_KEY=[redacted] bar'],
  ['{"api_key":"two words","a":1}', '{"api_key":"[redacted]'],
  ['listening on port: 80, 3 tokens', 'listening on port: 80, 3 tokens'],
  [null, ''],
])('%s', (text, shown) => {
  expect(redactSecrets(text)).toBe(shown)
})
