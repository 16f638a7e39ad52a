import { expect, test } from 'vitest'
import { BUILD_HOSTED_DOMAIN as DOMAIN } from '../build-channel.gen'
import { type BuildKind, checkChannelConsistency, normalizeBuildKind } from './channels'

test.each([
  [' PROD ', 'prod'],
  ['', 'prod'],
  ['  ', 'prod'],
  ['Stable', 'stable'],
])('the signal %j means %s', (raw, kind) => {
  expect(normalizeBuildKind(raw, 'a test')).toBe(kind)
})

test('an unknown kind never becomes production', () => {
  expect(() => normalizeBuildKind(' Staging', 'a test')).toThrow(
    '[channels] invalid build kind " Staging" from a test. Expected one of: dev, preview, stable, prod. Refusing to fall back to prod',
  )
})

const production = `https://api.${DOMAIN}`
const staging = `https://api.staging.${DOMAIN}`

test.each<[string, readonly BuildKind[], string]>([
  ['', ['prod'], ''],
  [production, ['prod'], ''],
  [`${production.toUpperCase()}/v1/`, ['prod'], ''],
  [staging, ['dev', 'preview', 'stable'], 'staging'],
  [`${staging}.evil.example`, [], ''],
  [`https://api.other.${DOMAIN}`, [], 'other'],
  ['http://127.0.0.1:4000', [], ''],
  ['not an address', [], ''],
])('the address %j suits %j', (actualApiHost, suited, actualSlug) => {
  for (const kind of ['dev', 'preview', 'stable', 'prod'] as const) {
    expect(checkChannelConsistency(kind, actualApiHost)).toMatchObject({
      ok: suited.includes(kind),
      actualSlug,
      actualApiHost,
    })
  }
})
