import { execFile } from 'node:child_process'
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { releaseHost } from '../release-host'
import { publishServer } from './testing/publish-server'
import { runUv } from './uv'

async function inNewHome(env: Readonly<Record<string, string>> = {}) {
  const root = await mkdtemp(join(tmpdir(), 'brisel-uv-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const bin = join(root, 'bin')
  const stopping = new AbortController()
  const run = async (...args: readonly string[]) => {
    const lines: string[] = []
    const code = await runUv(args, {
      env: {
        UV_TOOL_DIR: join(root, 'tools'),
        UV_TOOL_BIN_DIR: bin,
        BRISEL_TRIAL_INSTALL_SPEED: '1000',
        ...env,
      },
      signal: stopping.signal,
      out: (line) => lines.push(line),
      note: () => {},
    })
    return { code, lines }
  }
  return { root, bin, run, stop: () => stopping.abort() }
}

test('installs the server, lists it with its version and takes it away', async () => {
  const { bin, run, root } = await inNewHome()
  expect(await run('tool', 'list')).toEqual({ code: 0, lines: [] })
  const script = ['run', '--no-project', 'install.py', '--uv', 'uv', '--']
  expect((await run(...script, 'tool', 'install', 'brisel-server==1.2.3', '--force')).code).toBe(0)
  expect((await run('tool', 'list')).lines).toEqual(['brisel-server v1.2.3', '- brisel-server'])
  expect((await stat(join(bin, 'brisel-server'))).mode & 0o111).toBeGreaterThan(0)
  const packages = join(root, 'tools/brisel-server/lib/python3.13/site-packages')
  expect(await readdir(packages)).toContain('brisel_server-1.2.3.dist-info')
  await run('tool', 'uninstall', 'brisel-server')
  expect((await run('tool', 'list')).lines).toEqual([])
})

test('installs what an index for package tools lists, the newest if nobody names one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-index-'))
  const host = releaseHost(folder)
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  onTestFinished(async () => {
    host.close()
    await rm(folder, { recursive: true, force: true })
  })
  const url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  publishServer(folder, url, [{ version: '1.2' }, { version: '1.3' }], 'server.js')
  const { run } = await inNewHome({ UV_INDEX: `${url}/simple http://127.0.0.1:1` })
  for (const [requirement, version] of [
    ['brisel-server==1.2', '1.2'],
    ['brisel-server', '1.3'],
  ] as const) {
    expect((await run('tool', 'install', requirement)).code).toBe(0)
    expect((await run('tool', 'list')).lines[0]).toBe(`brisel-server v${version}`)
  }
  expect((await run('tool', 'install', 'brisel-server==2.0')).code).toBe(1)
})

test.each([
  ['fail', 1],
  ['refuse', 2],
])('can %s on request, and changes nothing then', async (wish, code) => {
  const { run } = await inNewHome({ BRISEL_TRIAL_INSTALL: wish })
  expect((await run('tool', 'install', 'brisel-server')).code).toBe(code)
  expect((await run('tool', 'list')).lines).toEqual([])
})

test('stops when it is told to', async () => {
  const { run, stop } = await inNewHome({ BRISEL_TRIAL_INSTALL_SPEED: '1' })
  const installing = run('tool', 'install', 'brisel-server')
  stop()
  expect((await installing).code).toBe(130)
  expect((await run('tool', 'list')).lines).toEqual([])
})

test('the installed program runs whatever its path holds', async () => {
  const { bin, run } = await inNewHome()
  await run('tool', 'install', 'brisel-server')
  // The server itself is not built here: what counts is that the shell finds Node and the script.
  const failure = await promisify(execFile)(join(bin, 'brisel-server')).catch((error) => error)
  expect(String(failure.stderr)).toContain('brisel-server.js')
})
