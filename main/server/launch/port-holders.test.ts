import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { findPortHolders, parseNetstat, runsLocalServer } from './port-holders'

it.each([
  [['/home/ann/.brisel/uv/bin/brisel-server'], true],
  [['C:\\Users\\ann\\uv\\bin\\brisel-server.exe'], true],
  [['/usr/bin/python3', '/home/ann/bin/brisel-server'], true],
  [['/usr/bin/node', '--enable-source-maps', '/app/dist/brisel-server.js', '--port'], true],
  [['/usr/bin/python3', '-m', 'http.server', '/code/brisel-server'], false],
  [['/usr/bin/python3', 'serve.py', 'brisel-server'], false],
  [['/code/brisel-server/serve'], false],
  [[''], false],
])('%j is a local server: %s', (args, ours) => {
  expect(runsLocalServer(args)).toBe(ours)
})

it('reads a translated table of connections', () => {
  const table = [
    '  TCP    0.0.0.0:26866    0.0.0.0:0         IN ASCOLTO      41',
    '  TCP    [::]:26866       [::]:0            ABHÖREN         42',
    '  TCP    127.0.0.1:26866  127.0.0.1:50000   HERGESTELLT     43',
    '  TCP    0.0.0.0:6866     0.0.0.0:0         ABHÖREN         44',
    '  UDP    0.0.0.0:26866    *:*                               45',
  ].join('\r\n')
  expect(parseNetstat(table, 26866)).toEqual([41, 42])
})

it('finds who listens, with the usual tool and without it', async () => {
  const other = createServer()
  await new Promise<void>((resolve) => other.listen(0, '127.0.0.1', resolve))
  const { port } = other.address() as AddressInfo
  const path = process.env['PATH']
  try {
    expect(await findPortHolders(port)).toEqual([process.pid])
    if (process.platform !== 'linux') return
    process.env['PATH'] = ''
    expect(await findPortHolders(port)).toEqual([process.pid])
  } finally {
    process.env['PATH'] = path
    other.close()
  }
})
