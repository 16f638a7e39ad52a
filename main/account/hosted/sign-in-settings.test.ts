/*
 * Pins down what a sign-in does to an account's env text and to its stored provider list. The env
 * cases compare whole strings, so the order of lines, dropped blank lines and the closing newline
 * count too.
 */
import { expect, test } from 'vitest'
import { buildQuorlEnvContent, withHostedProvider } from './sign-in-settings'

const HOST = 'https://api.verdile.example'
const HOSTED = `VEKKO_QUORL_ENABLED=true\nVEKKO_QUORL_URL=${HOST}\n`
const PROVIDERS = 'VEKKO_PLANNING_PROVIDER=quorl-cloud\nVEKKO_CODING_PROVIDER=quorl-cloud\n'

// The provider choice survives only in the third case, where the base URL is the person's own. In
// the fourth it belongs to the service address in the same env, so the old choice gives way,
// though the base URL line itself stays.
test.each([
  ['nothing', '', HOSTED + PROVIDERS],
  [
    'an old key of the service, and choices',
    'VEKKO_QUORL_API_KEY=vrd-1\n\nVEKKO_OPENAI_API_KEY=sk\nVEKKO_PLANNING_MODEL=m\nVEKKO_PLANNING_PROVIDER=openai\n',
    `VEKKO_OPENAI_API_KEY=sk\nVEKKO_PLANNING_MODEL=m\n${HOSTED}${PROVIDERS}`,
  ],
  [
    'a model server of one’s own',
    'VEKKO_OPENAI_BASE_URL=127.0.0.1:1234/v1\nVEKKO_PLANNING_PROVIDER=openai-compatible\n',
    `VEKKO_OPENAI_BASE_URL=127.0.0.1:1234/v1\nVEKKO_PLANNING_PROVIDER=openai-compatible\n${HOSTED}`,
  ],
  [
    'another environment of the service',
    'VEKKO_OPENAI_BASE_URL=http://10.0.0.1:8/v1\nVEKKO_QUORL_URL=http://10.0.0.1:8\nVEKKO_CODING_PROVIDER=openai\n',
    `VEKKO_OPENAI_BASE_URL=http://10.0.0.1:8/v1\n${HOSTED}${PROVIDERS}`,
  ],
])('a sign-in over %s', (_, before, after) => {
  expect(buildQuorlEnvContent(before, HOST)).toBe(after)
})

test('the hosted service becomes the only provider, and keeps what was set for it', () => {
  const before = {
    theme: 'dark',
    preferences: {
      tone: 'calm',
      providers: [
        { type: 'openai', isDefault: true },
        { type: 'quorl-cloud', limit: 3 },
      ],
    },
  }
  expect(withHostedProvider(before)).toEqual({
    theme: 'dark',
    preferences: {
      tone: 'calm',
      providers: [{ type: 'quorl-cloud', limit: 3, isDefault: true }],
    },
  })
  // With no preferences at all, the entry is made from scratch.
  expect(withHostedProvider({})).toEqual({
    preferences: { providers: [{ type: 'quorl-cloud', isDefault: true }] },
  })
})
