import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startShell } from './index'
import type { AppWindow, ClosedPlaces, Json, Shell } from './types'

/** A browser of its own with one window, for tests of what only a real browser shows. */
export interface TestWindow {
  readonly shell: Shell
  readonly window: AppWindow
  readonly end: () => Promise<void>
}

export interface TestWindowOptions {
  /** The app's pages by path. */
  readonly pages: Readonly<Record<string, string>>
  /** The start-up script, and what it finds at each load. */
  readonly source: string
  readonly values: () => Json
  readonly apiPort?: number
  readonly closed?: ClosedPlaces
  readonly browser?: string
}

export async function openTestWindow(options: TestWindowOptions): Promise<TestWindow> {
  const userData = mkdtempSync(join(tmpdir(), 'brisel-shell-'))
  const shell = await startShell({
    userData,
    headless: true,
    windowSize: { width: 1000, height: 700 },
    browser: options.browser,
    closed: options.closed,
    // Nothing listens there unless a test sees to it.
    apiPort: options.apiPort ?? 26_866,
    async files(path) {
      const body = options.pages[path]
      return body === undefined ? null : { body, type: 'text/html; charset=utf-8' }
    },
  })
  const window = await shell.openWindow({
    title: 'Test',
    background: '#0a0a0f',
    main: {
      partition: shell.partition('app', { persistent: true }),
      startup: { source: options.source, values: options.values },
    },
  })
  return {
    shell,
    window,
    async end() {
      await shell.quit()
      rmSync(userData, { recursive: true, force: true })
    },
  }
}
