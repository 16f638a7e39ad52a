import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { previewAddress } from './preview-address'

test.each([
  ['http://localhost:5173/seats?a=1', true],
  ['http://127.0.0.1:5173/', true],
  ['https://preview.example/', true],
  ['http://127.0.0.1:26866/', false],
  ['http://localhost:26866/api', false],
  ['http://LOCALHOST.:26866/', false],
  ['http://127.1:26866/', false],
  ['http://2130706433:26866/', false],
  ['http://[::1]:26866/', false],
  ['http://[::ffff:127.0.0.1]:26866/', false],
  ['http://0.0.0.0:26866/', false],
  ['http://anything.localhost:26866/', false],
  ['http://server.app.localhost:5173/', false],
  ['http://app.localhost/', false],
  ['file:///etc/passwd', false],
  ['localhost:5173', false],
  [null, false],
])('%s can be looked at: %s', (url, isShown) => {
  vi.spyOn(host, 'getApiOrigin').mockReturnValue('http://127.0.0.1:26866')
  expect(previewAddress(url)).toBe(isShown ? url : undefined)
})
