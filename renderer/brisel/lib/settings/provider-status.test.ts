/*
 * Checks how the stored outcome of a test and the facts about a provider become the state that is
 * shown, and how a failure becomes a sentence and a money notice. The state table runs against one
 * map in which both listed providers failed, so for those two a state other than 'fail' comes from
 * the facts alone.
 */
import { expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { billingNoticeFor, providerErrorText, providerStatusOf } from './provider-status'

const failed = { providerStatus: { openai: 'fail', 'quorl-cloud': 'fail' } }
const configured = { configured: true }

// 'gemini' has no entry in the map, so it stays 'untested' even while a save is being tested: only
// a stored failure can turn into 'testing'.
test.each([
  ['is tested at first', 'openai', { ...configured, initialTestDone: false }, 'testing'],
  ['is tested after a save', 'openai', { ...configured, testInProgress: true }, 'testing'],
  ['failed', 'openai', configured, 'fail'],
  ['has no key', 'openai', {}, 'untested'],
  ['was never tested', 'gemini', { ...configured, testInProgress: true }, 'untested'],
  ['knows who is signed in', 'quorl-cloud', { isSignedIn: true }, 'ok'],
])('a provider that %s', (_what, type, facts, shown) => {
  expect(providerStatusOf(type, failed, facts).shown).toBe(shown)
})

test.each([
  ['HTTP 401: bad key', 'Unauthorized — the API key was rejected.'],
  ['HTTP 502', 'Provider is currently unreachable (HTTP 502).'],
  ['HTTP 418', 'Provider rejected the request (HTTP 418).'],
  ['ConnectTimeout after 5 s', 'Could not reach the provider — network or DNS problem.'],
  ['unable to verify the first certificate', 'TLS / certificate problem reaching the provider.'],
  ['Out of paper', 'Out of paper'],
  ['', ''],
])('the answer "%s" is explained', (detail, text) => {
  expect(providerErrorText(detail)).toBe(text)
})

test('a reason that the server gives says more than its words', () => {
  const reason = { code: 'rate_limited', resetAt: '2027-01-01' }
  expect(providerErrorText('HTTP 429', reason)).toContain('Too many requests')
  expect(billingNoticeFor(reason, '')).toEqual({ kind: 'slow_down', resetsAt: '2027-01-01' })
  // An unknown code gives no notice although the words say quota, and neither does null; only
  // undefined lets the words decide.
  expect(billingNoticeFor({ code: 'else' }, 'quota')).toBeNull()
  expect(billingNoticeFor(null, 'quota')).toBeNull()
  expect(billingNoticeFor(undefined, 'Over QUOTA')?.kind).toBe('no_credits')
})
