// Builds what is older than its sources. `--force` builds everything.
import { existsSync, mkdirSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensurePackages, giveUp, root, run, vite } from './setup.mjs'
import { inTurn } from './turn.mjs'

const targets = [
  {
    name: 'frames',
    config: 'vite.frames.config.ts',
    sources: ['renderer/frames', 'shared', 'vite.frames.config.ts', 'package-lock.json'],
  },
  {
    name: 'page',
    config: 'vite.config.ts',
    sources: ['renderer', 'shared', 'vite.config.ts', 'vite.stages.ts', 'package-lock.json'],
  },
  {
    name: 'web',
    config: 'vite.web.config.ts',
    sources: ['renderer', 'shared', 'vite.web.config.ts', 'vite.stages.ts', 'package-lock.json'],
  },
  {
    name: 'node',
    config: 'vite.node.config.ts',
    sources: [
      'main',
      'shell',
      'node',
      'local-server',
      'stand-ins',
      'renderer/frames',
      'shared',
      'vite.node.config.ts',
      'package-lock.json',
    ],
  },
]

function newest(path) {
  const stat = statSync(path)
  if (!stat.isDirectory()) return stat.mtimeMs
  return readdirSync(path).reduce(
    (latest, name) => Math.max(latest, newest(join(path, name))),
    stat.mtimeMs,
  )
}

function isStale({ name, sources }) {
  const changedAt = Math.max(...sources.map((source) => newest(join(root, source))))
  const stamp = stampOf(name)
  return !existsSync(stamp) || statSync(stamp).mtimeMs < changedAt
}

const stampOf = (name) => join(root, 'dist', `${name}.built`)

/**
 * Installs the packages first where they are missing.
 * @param {{ force?: boolean, web?: boolean }} [options] `web` also builds the hosted page
 */
export const build = (options) => inTurn(() => buildStale(options))

function buildStale({ force = false, web = false } = {}) {
  const wanted = targets.filter((target) => target.name !== 'web' || web)
  const stale = wanted.filter((target) => force || isStale(target))
  ensurePackages({ toBuild: stale.length > 0 })
  if (stale.length > 0) console.log('Building the app…')
  for (const { name, config } of stale) {
    const startedAt = new Date()
    const isBuilt = run(
      process.execPath,
      [vite, 'build', '--config', config, '--logLevel', 'warn'],
      {
        shell: false,
        env: {
          ...process.env,
          // People's own may say "development".
          NODE_ENV: 'production',
          // The web page's settings are modules that the page reads too, which have no endings.
          VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
        },
      },
    )
    if (!isBuilt) giveUp(`The ${name} could not be built.`)
    mkdirSync(join(root, 'dist'), { recursive: true })
    writeFileSync(stampOf(name), '')
    // What has changed since then is built next time.
    utimesSync(stampOf(name), startedAt, startedAt)
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await build({ force: process.argv.includes('--force'), web: true })
}
