// Runs every benchmark and holds its ratios to their limits. `npm run bench -- NAME` runs one.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { build } from './build.mjs'
import { ensureBrowser, root } from './setup.mjs'

process.env.BRISEL_BROWSER = ensureBrowser()
// Pages that benchmarks build are built as they are shipped.
process.env.NODE_ENV = 'production'
await build()

const { runnerImport } = await import('vite')
const folder = join(root, 'tests/benchmarks')
const wanted = process.argv[2] ?? ''
let over = 0
for (const file of readdirSync(folder)) {
  if (!/\.tsx?$/.test(file) || !file.includes(wanted)) continue
  const { module } = await runnerImport(join(folder, file), {
    configFile: false,
    root,
    logLevel: 'error',
  })
  if (typeof module.run !== 'function') continue
  for (const { name, ratio, atMost } of await module.run()) {
    const held = ratio <= atMost
    if (!held) over += 1
    console.log(`${held ? 'ok  ' : 'OVER'} ${ratio.toFixed(2).padStart(6)} of ${atMost}  ${name}`)
  }
}
process.exit(over === 0 ? 0 : 1)
