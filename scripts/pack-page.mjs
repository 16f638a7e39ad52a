// Makes a release of the built page: a signed bundle, and the `latest.json` that apps look for.
import { createPrivateKey, createPublicKey, generateKeyPairSync } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { build } from './build.mjs'
import { ensurePackages, root } from './setup.mjs'

const help = `node scripts/pack-page.mjs --version 2.26.12.5.1 --key FILE --out DIR --host URL | --serve PORT

  --version          of the page: year, month, day and number, as "2.26.12.5.1"
  --key FILE         the private key that signs it; where there is none, a new one is made
  --out DIR          gets the bundle and latest.json
  --host URL         the address at which DIR will be served; or
  --serve PORT       serves DIR on this machine, and says how to start an app that looks there
  --min-server       the oldest local server with which the page works
  --shell-version    the newest version of the app itself
  --page DIR         a built page; otherwise this one is built
`

/**
 * Parsing is strict, so an unknown option or a stray word throws here. Each value arrives as a
 * string, which is why the port goes through Number.
 */
const { values } = parseArgs({
  options: {
    version: { type: 'string' },
    key: { type: 'string' },
    out: { type: 'string' },
    host: { type: 'string' },
    serve: { type: 'string' },
    'min-server': { type: 'string' },
    'shell-version': { type: 'string' },
    page: { type: 'string' },
  },
})
const host = values.host ?? (values.serve && `http://127.0.0.1:${Number(values.serve)}`)
if (!values.version || !values.key || !values.out || !host) {
  console.error(help)
  process.exit(2)
}

if (!existsSync(values.key)) {
  const { privateKey } = generateKeyPairSync('ed25519')
  // The flag `wx` makes the write fail if the file has appeared since the check, so an existing
  // key is never replaced. Mode 0o600 leaves it to its owner.
  writeFileSync(values.key, privateKey.export({ type: 'pkcs8', format: 'pem' }), {
    mode: 0o600,
    flag: 'wx',
  })
}
const key = createPrivateKey(readFileSync(values.key))

// Even with a page built earlier, vite has to be installed for the imports below.
if (values.page) ensurePackages()
else await build()
/**
 * A static import would be resolved before the packages could be installed.
 */
const { runnerImport } = await import('vite')
const load = async (file) =>
  (await runnerImport(join(root, file), { configFile: false, root, logLevel: 'error' })).module
const { packRelease } = await load('main/updates/page/pack-release.ts')
// A relative --page or --out counts from the working directory, the default page from the root.
// One trailing slash goes from the host, so that adding `/latest.json` doesn't double it.
packRelease(
  resolve(values.page ?? join(root, 'dist/renderer')),
  resolve(values.out),
  host.replace(/\/$/, ''),
  {
    version: values.version,
    minServerVersion: values['min-server'],
    shellVersion: values['shell-version'],
  },
  key,
)
const publicKey = createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')
console.log(`${join(values.out, 'latest.json')} offers ${values.version}.
Apps that trust this key take it: ${publicKey}`)

if (values.serve) {
  const { releaseHost } = await load('stand-ins/release-host/index.ts')
  // The open server keeps the process running.
  releaseHost(resolve(values.out)).listen(Number(values.serve), '127.0.0.1')
  console.log(`It is served at ${host} until this ends. To try it:
OTA_UI=on BRISEL_OTA_MANIFEST_URL=${host}/latest.json BRISEL_OTA_TEST_PUBLIC_KEY=${publicKey} npm start`)
}
