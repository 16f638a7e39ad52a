import { expect, test } from 'vitest'
import { BUILD_HOSTED_DOMAIN as hosted, BUILD_HOSTED_SHORT_DOMAIN } from '../build-channel.gen'
import {
  endpointHost,
  isQuorlBaseUrl,
  quorlApiRoot,
  quorlServesOpenAiCompatible,
} from './quorl-endpoint'

test.each([
  [`api.${hosted}/v1`, '', true],
  [`https://API.${BUILD_HOSTED_SHORT_DOMAIN}/v1`, '', true],
  [`https://${hosted}.example.test`, '', false],
  [`https://my${hosted}`, '', false],
  ['192.168.1.5:1234', 'http://192.168.1.5:8080', false],
  ['192.168.1.5:8080', 'http://192.168.1.5:8080/v1', true],
  ['', `https://api.${hosted}`, false],
])('the endpoint %s beside %s is hosted: %s', (base, stored, expected) => {
  expect(isQuorlBaseUrl(base, stored)).toBe(expected)
})

test('an endpoint without an address is hosted unless another key says otherwise', () => {
  expect(quorlServesOpenAiCompatible({ baseUrl: ' ' })).toBe(true)
  expect(quorlServesOpenAiCompatible({ openAiApiKey: '***' })).toBe(false)
})

test('addresses are named and stored in one form', () => {
  expect(endpointHost('localhost:1234/v1')).toBe('localhost:1234')
  expect(endpointHost('https://models.example/v1')).toBe('models.example')
  expect(endpointHost('http://')).toBe('')
  expect(quorlApiRoot(' https://api.example/v1// ')).toBe('https://api.example')
  expect(quorlApiRoot(' ')).toBe('')
})
