// A picture of a screen, on a fresh state.
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { build } from './build.mjs'
import { ensureBrowser, root } from './setup.mjs'

const help = `npm run shot -- SCREEN [--light] [--size WxH] [--out FILE] [--lang CODE]

  SCREEN is "home", "first run", "kit", or "chat NAME" for a scene of the scripted agent.
`

function readOptions() {
  try {
    return parseArgs({
      allowPositionals: true,
      options: {
        light: { type: 'boolean', default: false },
        size: { type: 'string', default: '1200x800' },
        out: { type: 'string', default: 'shot.png' },
        lang: { type: 'string', default: 'en' },
      },
    })
  } catch {
    return stop()
  }
}

/**
 * Ends the process with code 2, so readOptions never hands its caller an undefined result to
 * destructure.
 */
function stop() {
  console.error(help)
  process.exit(2)
}

const { values, positionals } = readOptions()
/**
 * Unquoted words arrive as separate positionals: `first run` comes as two and is joined to "first
 * run", and none at all means "home".
 */
const screen = positionals.join(' ') || 'home'
// A chat takes exactly one name without blanks. This check comes before the browser and the build,
// so a mistyped screen fails at once.
if (!/^(?:home|first run|kit|chat \S+)$/.test(screen)) stop()

process.env.BRISEL_BROWSER = ensureBrowser()
await build()

const [width, height] = values.size.split('x').map(Number)
const { runnerImport } = await import('vite')
/**
 * Vite transforms the TypeScript module for this plain script, without reading the project's own
 * Vite config.
 */
const { module } = await runnerImport(join(root, 'tests/journeys/tools/picture.ts'), {
  configFile: false,
  root,
  logLevel: 'error',
})
await module.takePicture({
  screen,
  file: resolve(values.out),
  theme: values.light ? 'light' : 'dark',
  language: values.lang,
  size: { width, height },
})
console.log(values.out)
