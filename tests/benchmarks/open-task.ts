import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Page, chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../../shell/find-browser'

const page = 'tests/benchmarks/task-page'
const ROUNDS = 5

const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

async function compare(view: Page): Promise<number> {
  const ours: number[] = []
  const plain: number[] = []
  for (let round = 0; round <= ROUNDS; round += 1) {
    ours.push(await view.evaluate('openTask()'))
    plain.push(await view.evaluate('openPlain()'))
  }
  // The first round loads and warms up.
  return median(ours.slice(1)) / median(plain.slice(1))
}

/** What it takes to open a task of 500 exchanges, beside a page that just holds them. */
export async function run(): Promise<
  readonly { readonly name: string; readonly ratio: number; readonly atMost: number }[]
> {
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
    const view = await browser.newPage({ viewport: { width: 1000, height: 800 } })
    await view.goto(server.resolvedUrls?.local[0] ?? '')
    await view.waitForFunction('window.scrollUp')
    const ratio = await compare(view)
    const { blanks, screens } = await view.evaluate<{ blanks: number; screens: number }>(
      'scrollUp()',
    )
    const busy = (exchanges: number) => view.evaluate<number>(`answerIn(${exchanges})`)
    await busy(2)
    const answering = [await busy(2), await busy(500)] as const
    return [
      { name: 'a long task, to its newest screen, beside a plain page', ratio, atMost: 2 },
      {
        name: `blank screens among ${screens} on the way to its beginning`,
        ratio: blanks,
        atMost: 0,
      },
      {
        name: 'an answer in a long task, beside one in a short task',
        ratio: answering[1] / answering[0],
        atMost: 3,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
    await rm(folder, { recursive: true, force: true })
  }
}
