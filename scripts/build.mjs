// Builds what is older than its sources. `--force` builds everything.
import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensurePackages, root, run } from './setup.mjs'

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

/** @param {{ force?: boolean, web?: boolean }} [options] `web` also builds the hosted page */
export function build({ force = false, web = false } = {}) {
  for (const target of targets) {
    if (target.name === 'web' && !web) continue
    const stamp = join(root, 'dist', `${target.name}.built`)
    const startedAt = new Date()
    const changedAt = Math.max(...target.sources.map((source) => newest(join(root, source))))
    if (!force && existsSync(stamp) && statSync(stamp).mtimeMs >= changedAt) continue
    const vite = join(root, 'node_modules/vite/bin/vite.js')
    if (
      !run(process.execPath, [vite, 'build', '--config', target.config, '--logLevel', 'warn'], {
        shell: false,
        // The web page's settings are modules that the page reads too, which have no endings.
        env: { ...process.env, VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true' },
      })
    ) {
      console.error(`The ${target.name} could not be built.`)
      process.exit(1)
    }
    mkdirSync(join(root, 'dist'), { recursive: true })
    writeFileSync(stamp, `${startedAt.toISOString()}\n`)
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  ensurePackages()
  build({ force: process.argv.includes('--force'), web: true })
}
