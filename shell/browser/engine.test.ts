import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestWindow, type TestWindowOptions } from '../test-window'
import { findBrowser } from './find-browser.mjs'

const page: TestWindowOptions = {
  pages: { '/': '<a download="週報.txt" href="data:text/plain,Umsatz">Save</a>' },
  source: '',
  values: () => null,
}

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-browser-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

test.runIf(process.platform === 'linux')(
  'a file keeps its name where the person’s language is not installed',
  async () => {
    vi.stubEnv('LC_ALL', 'tlh_QO.UTF-8')
    const { shell, window, end } = await openTestWindow(page)
    const name = new Promise((resolve) =>
      shell.partition('app', { persistent: true }).onDownload((download) => {
        resolve(download.suggestedName)
        download.cancel()
      }),
    )
    await window.main.load('http://app.localhost/')
    await window.main.evaluate(`document.querySelector('a').click()`)
    expect(await name).toBe('週報.txt')
    await end()
  },
)

test.runIf(process.platform === 'linux')(
  'a snap, which may not open the app, comes last, and says which browsers can',
  async () => {
    const folder = temporaryFolder()
    const program = (name: string, text: string) => {
      writeFileSync(join(folder, name), `#!/bin/sh\n${text}\n`, { mode: 0o755 })
      return join(folder, name)
    }
    vi.stubEnv('PATH', folder)
    vi.stubEnv('BRISEL_BROWSER', '')
    symlinkSync(program('snap', 'echo Permission denied >&2; exit 21'), join(folder, 'chromium'))
    const script = program('chromium-browser', 'exec /snap/bin/chromium "$@"')
    const refused = openTestWindow({ ...page, browser: findBrowser() })
    await expect(refused).rejects.toThrow(/needs Chrome or Edge.* Permission denied/)
    rmSync(join(folder, 'chromium'))
    expect(findBrowser()).toBe(script)
    const chrome = program('google-chrome', 'exec /opt/google/chrome/chrome "$@"')
    expect(findBrowser()).toBe(chrome)
  },
)
