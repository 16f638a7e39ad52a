import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../../shell/find-browser'

const page = 'tests/benchmarks/sidebar-page'
const FELT_MS = 16

type Times = Readonly<Record<'open' | 'rename' | 'stream', number>>

/** Two thousand tasks in the sidebar, beside fifty. */
export async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-bench-'))
  const config = { configFile: false, root: page, logLevel: 'error' } as const
  await build({ ...config, build: { outDir: folder, emptyOutDir: true } })
  const server = await preview({
    ...config,
    build: { outDir: folder },
    preview: { port: 0, host: '127.0.0.1' },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const view = await browser.newPage({ viewport: { width: 1200, height: 800 } })
    await view.goto(server.resolvedUrls?.local[0] ?? '')
    await view.waitForFunction('window.measure')
    const few: Times = await view.evaluate('measure(50)')
    const many: Times = await view.evaluate('measure(2000)')
    return (['open', 'rename', 'stream'] as const).map((what) => ({
      name: `${what} a task among 2,000, beyond among 50, of a frame`,
      ratio: (many[what] - few[what]) / FELT_MS,
      atMost: 0.25,
    }))
  } finally {
    await browser.close()
    await server.close()
    await rm(folder, { recursive: true, force: true })
  }
}
