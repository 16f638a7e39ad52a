import { expect, test } from 'vitest'
import { BUILD_HOSTED_DOMAIN as D, BUILD_HOSTED_SHORT_DOMAIN } from '../../shared/build-channel.gen'
import { hostedServiceUrl } from '../../shared/hosted/hosted-services'
import { envSlugOf, isQuorlHost, resolveApiHost } from './quorl-urls'

test.each([
  [` https://api.staging.${D}/v1/ `, '', `https://api.staging.${D}`],
  [' ', `https://api.${D}/`, `https://api.${D}`],
  ['', '', `https://api.staging.${D}`],
  ['http://127.0.0.1:9/x', '', 'http://127.0.0.1:9'],
])('override %j over build %j', (override, built, expected) => {
  expect(resolveApiHost(override, built, 'dev')).toBe(expected)
})

test.each([
  [
    `https://api.staging.${D}`,
    `https://auth.staging.${D}`,
    `https://console.staging.${D}`,
    'staging',
  ],
  [`https://api-pr-42.dev.${D}`, `https://auth-pr-42.dev.${D}`, `https://pr-42.dev.${D}`, 'dev'],
  [`https://api.${D}`, `https://auth.${D}`, `https://console.${D}`, ''],
  ['http://127.0.0.1:9', 'http://127.0.0.1:9', 'http://127.0.0.1:9', ''],
])('%s', (apiHost, authHost, consoleHost, slug) => {
  expect(hostedServiceUrl('auth', apiHost)).toBe(authHost)
  expect(hostedServiceUrl('console', apiHost)).toBe(consoleHost)
  expect(envSlugOf(apiHost)).toBe(slug)
})

test.each([
  [`api.${D}/v1`, true],
  [`https://${D}`, true],
  [`gateway.${BUILD_HOSTED_SHORT_DOMAIN}`, true],
  [`https://${D}.example.test`, false],
  [`https://example.test/?to=api.${D}`, false],
  [`https://not${D}`, false],
  ['', false],
])('%s is hosted: %s', (url, expected) => {
  expect(isQuorlHost(url)).toBe(expected)
})
