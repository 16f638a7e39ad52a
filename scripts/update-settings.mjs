// Writes what the shell's updater reads in a release: `resources/app-update.yml`, for the packaging step.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { runnerImport } from 'vite'
import { root } from './setup.mjs'

const { values } = parseArgs({
  options: {
    kind: { type: 'string', default: 'prod' },
    platform: { type: 'string', default: process.platform },
    out: { type: 'string', default: join(root, 'resources/app-update.yml') },
  },
})

const { module } = await runnerImport(join(root, 'shared/updates/shell-update-feed.ts'), {
  configFile: false,
  root,
  logLevel: 'error',
})
const feed = module.resolveShellUpdateFeed(values.kind, values.platform)
if (!feed) {
  console.error(`Builds of the kind "${values.kind}" for ${values.platform} get no new shells.`)
  process.exit(1)
}
const file = resolve(values.out)
mkdirSync(dirname(file), { recursive: true })
// The maker's certificate may get another name.
writeFileSync(file, module.appUpdateSettings(feed, process.env.BRISEL_WIN_PUBLISHER_CN))
console.log(file)
