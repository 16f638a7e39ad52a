import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import recorded from './start-size.json'
import { journey } from './tools/app'

/** What a start may read before home can be used. Later screens load when nobody waits. */
const MOST_KB = 350
/** Less than this is nothing to name. */
const NOTABLE_KB = 0.5

const dist = join(import.meta.dirname, '../../dist')

/** The scripts that home waits for. What the page asks for later it reads while the welcome stands. */
const SCRIPTS = `(() => {
  const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
  const home = scripts.find(({ name }) => name.includes('/assets/home-'))
  const waitedFor = scripts.filter(({ startTime }) => startTime <= home.responseEnd)
  return waitedFor.map(({ name }) => new URL(name).pathname)
})()`

interface ModulePart {
  readonly file: string
  readonly module: string
  readonly length: number
  readonly importers: readonly string[]
}

const sizeOf = (file: string): number => gzipSync(readFileSync(join(dist, 'renderer', file))).length

/** A package, or a folder of the page. */
const groupOf = (module: string): string =>
  /node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(module)?.[1] ??
  module.split('/').slice(0, -1).slice(0, 4).join('/')

/** Each module's part of the file that it came in, in kilobytes. */
function weigh(files: readonly string[]): readonly (ModulePart & { readonly kb: number })[] {
  const parts: readonly ModulePart[] = JSON.parse(
    readFileSync(join(dist, 'renderer-start.json'), 'utf8'),
  )
  return files.flatMap((file) => {
    const inFile = parts.filter((part) => file.endsWith(part.file))
    const whole = inFile.reduce((sum, { length }) => sum + length, 0)
    return inFile.map((part) => ({ ...part, kb: (sizeOf(file) / 1000) * (part.length / whole) }))
  })
}

const rounded = (kb: number) => Math.round(kb * 10) / 10

function whatGrew(files: readonly string[]): string {
  const modules = weigh(files)
  const weights: Readonly<Record<string, number>> = recorded
  const isAtStart = new Set(modules.map(({ module }) => module))
  const names = [...new Set(modules.map(({ module }) => groupOf(module)))]
  const groups = names.map((name) => {
    const parts = modules.filter(({ module }) => groupOf(module) === name)
    const kb = rounded(parts.reduce((sum, part) => sum + part.kb, 0))
    const [largest] = parts.toSorted((one, other) => other.kb - one.kb)
    return { name, kb, by: rounded(kb - (weights[name] ?? 0)), largest }
  })
  const lines = groups
    .filter(({ by }) => by >= NOTABLE_KB)
    .toSorted((one, other) => other.by - one.by)
    .map(({ name, by, largest }) => {
      const importers = largest?.importers.filter((one) => isAtStart.has(one)).join(', ')
      return `+${by} KB ${name}, above all ${largest?.module}, imported by ${importers}`
    })
  const now = Object.fromEntries(
    groups.filter(({ kb }) => kb >= NOTABLE_KB).map(({ name, kb }) => [name, kb]),
  )
  return `${lines.join('\n')}\nTo record it as it is: ${JSON.stringify(now)}`
}

test('home waits for little script', async () => {
  let paths: readonly string[] = []
  await journey('start-size', { isSetUp: true }, async (app) => {
    await app.reload()
    await app.see('#root textarea')
    paths = await app.evaluate<string[]>(SCRIPTS)
  })
  const files = paths.filter((path) => existsSync(join(dist, 'renderer', path)))
  const kb = files.reduce((sum, file) => sum + sizeOf(file), 0) / 1000
  expect(kb).toBeGreaterThan(100)
  // To weigh each module takes longer than the journey.
  if (kb > MOST_KB) expect.fail(`${kb} KB, of ${MOST_KB}\n${whatGrew(files)}`)
})
