import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, type Page, chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../../../shell/browser/find-browser.mjs'

export interface Measured {
  readonly name: string
  readonly ratio: number
  readonly atMost: number
}

/**
 * Builds a page of this folder as it would be shipped, and works in it.
 * @param ready the last of the functions that the page offers
 */
export async function withPage<Result>(
  folder: string,
  ready: string,
  work: (view: Page, browser: Browser) => Promise<Result>,
): Promise<Result> {
  const outDir = await mkdtemp(join(tmpdir(), 'brisel-bench-'))
  const config = {
    configFile: false,
    root: join(import.meta.dirname, '..', folder),
    logLevel: 'error',
  } as const
  await build({ ...config, build: { outDir, emptyOutDir: true } })
  const server = await preview({
    ...config,
    build: { outDir },
    preview: { port: 0, host: '127.0.0.1' },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const view = await browser.newPage({ viewport: { width: 1000, height: 800 } })
    await view.goto(server.resolvedUrls?.local[0] ?? '')
    await view.waitForFunction(`window.${ready}`)
    return await work(view, browser)
  } finally {
    await browser.close()
    await server.close()
    await rm(outDir, { recursive: true, force: true })
  }
}
