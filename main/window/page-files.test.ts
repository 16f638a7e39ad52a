/*
 * Tests how the page's files are found, described and sent, with a real temporary folder for the
 * build and a real local HTTP server for development. `read` turns a served file, whether stream
 * or buffer, into plain text so that results can be compared.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { pageFile, readPageFile, servePageFromDevServer, withScriptsAhead } from './page-files'

const folder = mkdtempSync(join(tmpdir(), 'brisel-page-'))
mkdirSync(join(folder, 'renderer/assets'), { recursive: true })
writeFileSync(join(folder, 'renderer/index.html'), 'index')
writeFileSync(join(folder, 'renderer/assets/a-1.js'), 'script')
// Lies one level above the folder that is served, as the target for paths that climb out.
writeFileSync(join(folder, 'secret.txt'), 'secret')
afterAll(() => rmSync(folder, { recursive: true }))

async function read(served: ReturnType<typeof pageFile>) {
  const file = await served
  if (!file) return null
  const { type, body } = file
  return { type, body: body instanceof Readable ? await text(body) : body.toString() }
}

test('serves the folder of the page and nothing beside it', async () => {
  const get = (path: string) => read(readPageFile(join(folder, 'renderer'), path))
  expect(await get('/index.html')).toEqual({ type: 'text/html; charset=utf-8', body: 'index' })
  expect(await get('/assets/a-1.js')).toMatchObject({ body: 'script' })
  // Both paths with `..` normalise to the secret file, which lacks the root's prefix. `/assets`
  // exists but is a folder, and `/missing.js` fails at `stat`; all four answer null.
  for (const path of ['/../secret.txt', '/assets', '/missing.js', '/assets/../../secret.txt']) {
    expect(await get(path)).toBeNull()
  }
})

test('names the scripts of the page ahead of it, and changes no other file', async () => {
  // The icon is a link too, but no module preload, so it must not turn up in the header. The other
  // two lose the dot before `/assets/`.
  const body = `<link rel="icon" href="./icon.svg" />
    <script type="module" crossorigin src="./assets/index-a1.js"></script>
    <link rel="modulepreload" crossorigin href="./assets/start-b_2.js">`
  const file = { body, type: 'text/html', headers: { 'cache-control': 'no-cache' } }
  const headers = {
    'cache-control': 'no-cache',
    link: '</assets/index-a1.js>; rel=modulepreload; crossorigin,</assets/start-b_2.js>; rel=modulepreload; crossorigin',
  }
  expect(await withScriptsAhead('/index.html', file)).toEqual({ ...file, headers })
  expect(await withScriptsAhead('/other.html', file)).toBe(file)
})

test('takes the page from a development server, which tells its files apart by queries', async () => {
  const server = createServer((request, response) => response.end(request.url))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // This setting belongs to the module and stays on afterwards. The tests above call functions
  // that don't look at it.
  servePageFromDevServer(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  // The server echoes the address it was asked for, so the body shows that the query arrived and
  // the space was encoded.
  expect((await read(pageFile('/icons/a b.svg', '?import&t=1')))?.body).toBe(
    '/icons/a%20b.svg?import&t=1',
  )
  server.close()
})
