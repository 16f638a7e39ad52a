import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { pageFile, servePageFrom, servePageFromDevServer } from './page-files'

const folder = mkdtempSync(join(tmpdir(), 'brisel-page-'))
mkdirSync(join(folder, 'renderer/assets'), { recursive: true })
writeFileSync(join(folder, 'renderer/index.html'), 'index')
writeFileSync(join(folder, 'renderer/assets/a-1.js'), 'script')
writeFileSync(join(folder, 'secret.txt'), 'secret')
afterAll(() => rmSync(folder, { recursive: true }))

async function read(path: string) {
  const file = await pageFile(path)
  return file && { type: file.type, body: await text(file.body as Readable) }
}

test('serves the folder of the page and nothing beside it', async () => {
  servePageFrom(join(folder, 'renderer/index.html'))
  expect(await read('/')).toEqual({ type: 'text/html; charset=utf-8', body: 'index' })
  expect(await read('/assets/a-1.js')).toMatchObject({ body: 'script' })
  for (const path of ['/../secret.txt', '/assets', '/missing.js', '/assets/../../secret.txt']) {
    expect(await read(path)).toBeNull()
  }
})

test('passes on what a development server makes', async () => {
  const server = createServer((request, response) => {
    response.setHeader('content-type', 'text/javascript').end(`made of ${request.url}`)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  servePageFromDevServer(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  expect(await read('/main.tsx')).toEqual({ type: 'text/javascript', body: 'made of /main.tsx' })
  server.close()
})
