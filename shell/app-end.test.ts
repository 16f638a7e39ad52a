import { spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'brisel-end-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('However the app ends, no browser stays, and the next start works', async () => {
  const script = await bundleApp()
  const userData = join(folder, 'data')
  const start = async (end: NodeJS.Signals) => {
    const running = spawn(process.execPath, [script, userData], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const said = await new Promise((resolve) => running.stdout.once('data', resolve))
    running.kill(end)
    return String(said)
  }
  expect(await start('SIGKILL')).toBe('started')
  // At once, while the browser of the killed app may still be there.
  expect(await start('SIGTERM')).toBe('started')
  const browsers = () => spawnSync('pgrep', ['-f', userData]).stdout.toString()
  await expect.poll(browsers).toBe('')
  const locks = () =>
    readdirSync(join(userData, 'browser')).filter((name) => /Singleton/.test(name))
  expect(locks()).toEqual([])
  // As after a crash of the whole machine: the number belongs to another program by now.
  symlinkSync(`${hostname()}-1`, join(userData, 'browser/SingletonLock'))
  expect(await start('SIGINT')).toBe('started')
  await expect.poll(browsers).toBe('')
})

/** The smallest app: it opens a window, says so, and waits for its end. */
const app = `import { startShell } from './index.js'
  const shell = await startShell({
    userData: process.argv[2],
    headless: true,
    windowSize: { width: 800, height: 600 },
    apiPort: 26866,
    files: async () => ({ body: 'hello', type: 'text/html' }),
  })
  const main = { partition: shell.partition('app', { persistent: true }) }
  const window = await shell.openWindow({ title: 'Test', background: '#000', main })
  await window.main.load('http://app.localhost/')
  process.stdout.write('started')
  setInterval(() => undefined, 60_000)`

async function bundleApp(): Promise<string> {
  const ssr = join(import.meta.dirname, 'index.ts')
  const options = { ssr, outDir: folder, target: 'node20' }
  await build({ configFile: false, logLevel: 'silent', publicDir: false, build: options })
  writeFileSync(join(folder, 'package.json'), '{ "version": "1.0.0", "type": "module" }')
  writeFileSync(join(folder, 'app.js'), app)
  return join(folder, 'app.js')
}
