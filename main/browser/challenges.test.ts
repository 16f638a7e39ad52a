/*
 * Pins down which frame addresses count as a check for humans, and which of those are reported as
 * visible to the person.
 */
import { expect, test } from 'vitest'
import { challengeKind, challengesFrom } from './challenges'

// The near misses matter as much as the hits: "nothcaptcha.com" ends in the right letters but not
// after a dot.
test.each([
  ['https://challenges.cloudflare.com/cdn-cgi/a', 'cloudflare'],
  ['https://www.google.com/recaptcha/api2/anchor?size=normal', 'recaptcha'],
  ['https://www.google.com/recaptcha/api2/anchor?size=invisible', null],
  ['https://www.google.com/maps', null],
  ['https://newassets.hcaptcha.com/x', 'hcaptcha'],
  ['https://nothcaptcha.com/', null],
  ['http://challenges.cloudflare.com/', null],
  ['about:blank', null],
])('%s is the check %s', (address, kind) => expect(challengeKind(address)).toBe(kind))

test('tells the checks that can be seen, once for each host', () => {
  const address = 'https://a.hcaptcha.com/1'
  const seen = [{ host: 'a.hcaptcha.com', kind: 'hcaptcha' }]
  expect(challengesFrom([address, address], [])).toEqual(seen)
  expect(challengesFrom([address], [{ url: address, visible: false }])).toEqual([])
  const both = [
    { url: address, visible: false },
    { url: 'https://a.hcaptcha.com/2', visible: true },
  ]
  // One visible frame of the host is enough, although the frame with the listed address is hidden.
  expect(challengesFrom([address], both)).toEqual(seen)
})
