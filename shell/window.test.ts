import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startShell } from './index'
import type { AppWindow, Shell } from './types'

const folder = mkdtempSync(join(tmpdir(), 'brisel-shell-'))
const pages: Record<string, string> = {
  '/': '<title>App</title><body style="background:#123">hello',
}
let count = 0
let shell: Shell
let window: AppWindow

beforeAll(async () => {
  shell = await startShell({
    userData: folder,
    headless: true,
    apiPort: 26866,
    files: async (path) => (pages[path] ? { body: pages[path], type: 'text/html' } : null),
  })
  window = await shell.openWindow({
    bounds: { width: 1200, height: 800 },
    title: 'App',
    background: '#0a0a0f',
    main: {
      partition: shell.partition('app', { persistent: true }),
      startup: {
        source: `Object.defineProperty(window, 'app', { value: Object.freeze({
          load: bridge.values.load, ping: (...args) => bridge.request('ping', ...args) }) })`,
        values: () => ({ load: (count += 1) }),
      },
    },
  })
}, 20_000)
afterAll(async () => {
  await shell?.quit()
  rmSync(folder, { recursive: true, force: true })
})

test('loads', async () => {
  window.main.handle('ping', (_from, value) => ({ value }))
  expect(await window.main.load('http://app.localhost/')).toEqual({ ok: true })
  expect(await window.main.evaluate('[document.title, app.load]')).toEqual(['App', 1])
  expect(await window.main.evaluate('app.ping(5)')).toEqual({ value: 5 })
})
