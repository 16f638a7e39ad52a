// A picture of a screen: npm run shot -- SCREEN [--light] [--size WxH] [--out FILE] [--lang CODE]
// SCREEN is "kit", "first run", "home", or "chat NAME" for a scene of the scripted agent.
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { build } from './build.mjs'
import { ensureBrowser, root } from './setup.mjs'

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    light: { type: 'boolean', default: false },
    size: { type: 'string', default: '1200x800' },
    out: { type: 'string', default: 'shot.png' },
    lang: { type: 'string', default: 'en' },
  },
})

process.env.BRISEL_BROWSER = ensureBrowser()
await build()

const [width, height] = values.size.split('x').map(Number)
const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'tests/journeys/tools/picture.ts'), {
  configFile: false,
  root,
  logLevel: 'error',
})
await module.takePicture({
  screen: positionals.join(' ') || 'home',
  file: resolve(values.out),
  theme: values.light ? 'light' : 'dark',
  language: values.lang,
  size: { width, height },
})
console.log(values.out)
