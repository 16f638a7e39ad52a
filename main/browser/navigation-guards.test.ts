import { expect, test } from 'vitest'
import { closedBy } from '../../shell/host-page/closed-places.js'
import { guardNavigation, navigationAllowed, refusedDestination } from './navigation-guards'

const OWN = "Tasmery's sign-in and app hosts are blocked in this browser"
const LINK_LOCAL = 'link-local and cloud metadata addresses are blocked in this browser'

test.each([
  ['nowhere', 'that is not a valid address'],
  ['https://auth.verdile.example/', OWN],
  ['wss://AUTH.verdile.example./', OWN],
  ['https://vrd.example/', OWN],
  ['https://verdile.example/', null],
  ['https://docs.verdile.example/', null],
  ['https://auth.verdile.example.other.test/', null],
  ['https://notverdile.example/', null],
  ['http://169.254.169.254/', LINK_LOCAL],
  ['http://2852039166/', LINK_LOCAL],
  ['http://[::ffff:a9fe:a9fe]/', LINK_LOCAL],
  ['http://[fe80::1]/', LINK_LOCAL],
  ['http://[fd00:ec2::254]/', LINK_LOCAL],
  ['http://[fd00:ec2::255]/', null],
  ['http://metadata.google.internal/', LINK_LOCAL],
  ['http://192.168.1.1/', null],
  ['http://127.0.0.1:26866/', null],
])('%s is refused with %j', (address, refusal) => {
  expect(refusedDestination(address)).toBe(refusal)
})

test.each([
  ['http://LOCALHOST.:4000/', 'port'],
  ['http://127.0.0.2:4000/', 'port'],
  ['http://0:4000/', 'port'],
  ['http://[::1]:4000/', 'port'],
  ['http://[::ffff:7f00:1]:4000/', 'port'],
  ['ws://any.localhost:4000/', 'port'],
  ['wss://localhost/', 'port'],
  ['http://127.0.0.1:8080/', null],
  ['http://192.168.1.1:4000/', null],
])('A guarded port of this machine is closed: %s', (address, reason) => {
  expect(closedBy(address, { ports: [4000, 443], domains: [], hosts: [] })).toBe(reason)
})

test('A tab shows sites and blank pages, wherever their names lead', async () => {
  expect(
    ['about:blank', 'http://a.test/', 'https://a.test/', 'file:///etc/passwd', 'data:,x'].map(
      navigationAllowed,
    ),
  ).toEqual([true, true, true, false, false])
  const names: Record<string, string> = {
    'meta.test': '169.254.0.10',
    'here.test': '127.0.0.1',
    'far.test': '203.0.113.1',
  }
  const judge = guardNavigation(
    () => [4000],
    async (host) => {
      const ip = names[host]
      if (ip === undefined) throw new Error('ENOTFOUND')
      return [ip]
    },
  )
  const frame = { frameId: 'f', parentId: null, name: '', url: '' }
  const verdict = (url: string, isMainFrame = true) =>
    judge({ url, isMainFrame, frame, initiatorFrameId: null })
  expect(
    await Promise.all(
      [
        'http://meta.test/',
        'http://here.test:4000/',
        'http://here.test/',
        'http://far.test:4000/',
        'http://gone.test/',
        'blob:http://a.test/1',
      ].map((url) => verdict(url)),
    ),
  ).toEqual(['block', 'block', 'allow', 'allow', 'allow', 'deny'])
  expect(await verdict('blob:http://a.test/1', false)).toBe('allow')
})
