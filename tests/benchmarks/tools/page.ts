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

export interface ServedPage {
  readonly browser: Browser
  /** A new window on the page, once it offers what is named. */
  readonly open: (ready: string) => Promise<Page>
  readonly close: () => Promise<void>
}

/** Builds a page of the benchmarks as it would be shipped. */
export async function servePage(folder: string): Promise<ServedPage> {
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
  return {
    browser,
    async open(ready) {
      const view = await browser.newPage({ viewport: { width: 1000, height: 800 } })
      await view.goto(server.resolvedUrls?.local[0] ?? '')
      await view.waitForFunction(`window.${ready}`)
      return view
    },
    async close() {
      await browser.close()
      await server.close()
      await rm(outDir, { recursive: true, force: true })
    },
  }
}

/**
 * Works in a page of the benchmarks.
 * @param ready the last of the functions that the page offers
 */
export async function withPage<Result>(
  folder: string,
  ready: string,
  work: (view: Page, browser: Browser) => Promise<Result>,
): Promise<Result> {
  const page = await servePage(folder)
  try {
    return await work(await page.open(ready), page.browser)
  } finally {
    await page.close()
  }
}
