// Opens the app from a fresh clone: installs what is missing, builds what is stale, and lets the
// built app meet the stand-ins, so that everything works without an account or a network.
import { createServer } from 'node:net'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { build } from './build.mjs'
import { ensureBrowser, root } from './setup.mjs'
import { prepareTrial, startHostedService } from './trial.mjs'

const help = `npm start -- [--headless] [--screenshot FILE] [--home DIR]

  --headless         run without a window
  --screenshot FILE  save what the window shows once it has settled, then quit
  --home DIR         keep all state in DIR
`

function readOptions() {
  try {
    return parseArgs({
      options: {
        headless: { type: 'boolean', default: false },
        screenshot: { type: 'string' },
        home: { type: 'string', default: join(homedir(), '.brisel-trial') },
        dev: { type: 'boolean', default: false },
        help: { type: 'boolean', default: false },
      },
    }).values
  } catch (error) {
    console.error(`${error.message}\n\n${help}`)
    process.exit(2)
  }
}

function hasDisplay() {
  if (process.platform !== 'linux') return true
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

/** The page with hot reload; answers its address. */
async function serveSources() {
  // As in a build: the settings read modules that have no endings.
  process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
  const vite = await import('vite')
  const port = await freePort()
  const server = await vite.createServer({
    configFile: join(root, 'vite.config.ts'),
    // The page comes through the app, and hears of changes here.
    server: { port, strictPort: true, ws: { host: 'localhost', clientPort: port } },
  })
  await server.listen()
  // It would end the process itself, in the middle of the app's own orderly end.
  process.removeAllListeners('SIGTERM')
  process.stdin.removeAllListeners('end')
  return server.resolvedUrls.local[0]
}

function freePort() {
  return new Promise((resolve) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address()
      probe.close(() => resolve(port))
    })
  })
}

/** Whoever ends npm ends the shell between it and us too, which passes nothing on. */
function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return
  const parent = process.ppid
  setInterval(() => {
    if (process.ppid !== parent) process.kill(process.pid, 'SIGTERM')
  }, 500).unref()
}

const options = readOptions()
if (options.help) {
  console.log(help)
  process.exit(0)
}

const browser = ensureBrowser()
await build()

const headless = options.headless || !hasDisplay()
if (headless && !options.headless)
  console.log('There is no display here: running without a window.')

const home = resolve(options.home)
const hostedUrl = await startHostedService(home)
const trial = prepareTrial(home, { hostedUrl, forPerson: !headless, keepsSecrets: true })
const env = { ...trial, BRISEL_BROWSER: browser }
// The terminal is for what a person should know.
env.LOG_LEVEL ??= 'ERROR'
if (headless) env.BRISEL_HEADLESS = '1'
if (options.screenshot) env.BRISEL_SCREENSHOT = resolve(options.screenshot)
if (options.dev) {
  env.VITE_DEV = '1'
  env.VITE_RENDERER_URL = await serveSources()
}

// The app takes this process over: one less to start, to keep and to pass signals on to.
for (const name of Object.keys(process.env)) if (!(name in env)) delete process.env[name]
Object.assign(process.env, env)
await import('../dist/node/main.js')
endWithNpm()
if (headless && !options.screenshot && !process.exitCode)
  console.log(`Brisel runs without a window, with its state in ${home}. Press Ctrl+C to end it.`)
