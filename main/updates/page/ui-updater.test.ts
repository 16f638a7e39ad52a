/*
 * Runs the updater and the page cache against a local HTTP host and a temporary home folder, with
 * real archives and signatures. Each test publishes a release into the host's folder, starts an
 * app whose modules are loaded afresh, and then asks which page that app would show. A page's
 * whole content is its version, so one read tells which build is served. The host, the folder and
 * the environment are made before each test and removed after it, so that only the key pair and
 * the version constants are shared.
 */
import { generateKeyPairSync } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BUILD_APP_VERSION } from '../../../shared/build-channel.gen'
import { packRelease, type PageRelease, signBundle } from './pack-release'

/**
 * The private half signs what the tests publish. The public half reaches the app through the
 * environment as base64 of SPKI DER, the form that `parseUiPublicKey` accepts.
 */
const { privateKey, publicKey } = generateKeyPairSync('ed25519')

/** The app's own page is of this build, whatever that is by now. */
const OWN = BUILD_APP_VERSION
/**
 * Only the fourth part moves: from 0.26.12.5.1, one day later is 0.26.12.6.1, and -1 gives
 * 0.26.12.4.1.
 */
const daysLater = (days: number) =>
  OWN.split('.')
    .map((part, at) => (at === 3 ? Number(part) + days : part))
    .join('.')
const NEWER = daysLater(1)
const NEWEST = daysLater(2)

let home: string
let host: Server
let url: string
let requests: string[]
const cache = (path: string) => join(home, 'ui-cache', path)

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'brisel-ui-cache-'))
  mkdirSync(join(home, 'page'))
  mkdirSync(join(home, 'host'))
  requests = []
  host = createServer((request, response) => {
    const file = join(home, 'host', request.url ?? '')
    requests.push(request.url ?? '')
    response.statusCode = existsSync(file) ? 200 : 404
    response.end(existsSync(file) ? readFileSync(file) : '')
  })
  // Port 0 lets the system pick a free port, which is known only once the host listens. So the
  // address is read after this wait.
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  vi.stubEnv('BRISEL_DEV_HOME', home)
  vi.stubEnv('OTA_UI', 'on')
  vi.stubEnv('BRISEL_OTA_MANIFEST_URL', `${url}/latest.json`)
  vi.stubEnv(
    'BRISEL_OTA_TEST_PUBLIC_KEY',
    publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
  )
})
afterEach(() => {
  vi.unstubAllEnvs()
  host.close()
  rmSync(home, { recursive: true, force: true })
})

function publish(release: PageRelease): void {
  writeFileSync(join(home, 'page/index.html'), release.version)
  packRelease(join(home, 'page'), join(home, 'host'), url, release, privateKey)
}

/** A started app: it remembers nothing but what lies on the disk. */
async function startApp() {
  // The updater keeps `applying` and `attempted` in module variables. Without this reset a second
  // start would get the same modules back, and a restart would prove nothing.
  vi.resetModules()
  const app = {
    ...(await import('./ui-cache')),
    ...(await import('./server-compat')),
    ...(await import('./ui-updater')),
  }
  // The order matters: resolving picks the page, and reading serves from what was picked. A read
  // that is refused counts here as the app's own page.
  const shown = () => {
    app.resolveRendererLoad()
    const page = app.readServedUiFile('index.html')
    return page.ok ? page.bytes.toString() : OWN
  }
  return { ...app, shown }
}

test('a newer page is found, fetched once for all who ask, and shown from then on', async () => {
  publish({ version: NEWER })
  const app = await startApp()
  expect(app.shown()).toBe(OWN)
  expect(await app.checkForUIUpdate()).toEqual({
    updateAvailable: true,
    applied: false,
    newVersion: NEWER,
  })
  // The second call gets the promise of the first, hence a single archive request below.
  expect(await Promise.all([app.applyUIUpdate(), app.applyUIUpdate()])).toEqual([true, true])
  expect(requests.filter((path) => path.endsWith('.gz'))).toHaveLength(1)
  expect(app.shown()).toBe(NEWER)
  expect((await startApp()).shown()).toBe(NEWER)
  // The version is now the installed one, so this apply ends before it downloads. `attempted` was
  // cleared at its start and stays null.
  expect(await app.applyUIUpdate()).toBe(false)
  expect(app.lastUiApplyAttempt()).toBeNull()
})

test.each([
  ['the app’s own', OWN],
  ['an older', daysLater(-1)],
])('%s version is neither offered nor shown', async (_what, version) => {
  publish({ version })
  const app = await startApp()
  expect(await app.checkForUIUpdate()).toEqual({ updateAvailable: false, applied: false })
  // Puts a properly signed page straight into the slot, past the updater, so that the cache itself
  // has to turn it down.
  mkdirSync(cache('current'), { recursive: true })
  writeFileSync(cache('current/index.html'), version)
  signBundle(cache('current'), { version }, privateKey)
  expect(app.shown()).toBe(OWN)
  // A newer app may be taken back.
  expect(existsSync(cache('current'))).toBe(true)
})

/** What the release host serves, changed by whoever holds it but not the key. */
const forgeries: readonly (readonly [string, () => void])[] = [
  [
    'another archive',
    () => writeFileSync(join(home, `host/page-${NEWER}.tar.gz`), 'not what was signed'),
  ],
  ['no archive', () => rmSync(join(home, `host/page-${NEWER}.tar.gz`))],
  [
    'an archive of another signed release',
    () => {
      // NEWER's signed `latest.json` is kept while NEWEST is packed, then put back beside NEWEST's
      // archive under NEWER's name. That archive is validly signed inside, but its digest is not
      // the one that `latest.json` promises.
      const latest = readFileSync(join(home, 'host/latest.json'), 'utf8')
      publish({ version: NEWEST })
      renameSync(join(home, `host/page-${NEWEST}.tar.gz`), join(home, `host/page-${NEWER}.tar.gz`))
      writeFileSync(join(home, 'host/latest.json'), latest)
    },
  ],
]

test.each(forgeries)('%s is not put into service', async (_what, forge) => {
  publish({ version: NEWER })
  forge()
  const app = await startApp()
  expect(await app.applyUIUpdate()).toBe(false)
  // The attempt is noted before the download, so it names the version even though nothing was
  // installed.
  expect(app.lastUiApplyAttempt()).toBe(NEWER)
  expect(app.shown()).toBe(OWN)
  expect(existsSync(cache('staging'))).toBe(false)
})

test('a host that is away is told from one that offers nothing', async () => {
  const app = await startApp()
  expect(await app.hasInternet()).toBe(false)
  expect(await app.checkForUIUpdate()).toMatchObject({ updateAvailable: false, error: true })
  publish({ version: NEWER })
  // Without its signature the answer is refused, not unreachable. The host did reply, so the
  // result carries no `error`.
  const { signature: _signature, ...unsigned } = JSON.parse(
    readFileSync(join(home, 'host/latest.json'), 'utf8'),
  )
  writeFileSync(join(home, 'host/latest.json'), JSON.stringify(unsigned))
  expect(await app.hasInternet()).toBe(true)
  expect(await app.checkForUIUpdate()).toEqual({ updateAvailable: false, applied: false })
})

test('a page that needs a newer server waits for it', async () => {
  publish({ version: NEWER, minServerVersion: '0.26.12.5.1' })
  const app = await startApp()
  expect(await app.checkForUIUpdate()).toMatchObject({
    updateAvailable: false,
    skippedReason: 'server version unknown (need >= 0.26.12.5.1)',
  })
  // Installs the same page by hand, since the updater withholds it while the server's version is
  // unknown.
  mkdirSync(cache(''), { recursive: true })
  renameSync(join(home, 'page'), cache('current'))
  signBundle(cache('current'), { version: NEWER, minServerVersion: '0.26.12.5.1' }, privateKey)
  expect(app.shown()).toBe(OWN)
  expect(await app.verifyServedUiCompat()).toBe('deferred')
  expect(app.shown()).toBe(OWN)
  // `applyNewest` makes this same call after it has activated a page.
  app.openCompatGate(NEWER)
  expect(app.shown()).toBe(NEWER)
})

test('a page that failed goes for good, and the one before it comes back', async () => {
  const app = await startApp()
  for (const version of [NEWER, NEWEST]) {
    publish({ version })
    expect(await app.applyUIUpdate()).toBe(true)
  }
  expect(app.shown()).toBe(NEWEST)
  // Not awaited yet: the failed page must stop being served at once, before the work on the
  // folders is over.
  const rolledBack = app.rollbackUI()
  expect(app.readServedUiFile('index.html')).toMatchObject({ reason: 'not-serving' })
  await rolledBack
  const next = await startApp()
  expect(next.shown()).toBe(NEWER)
  // The host still offers NEWEST, and this app never saw the rollback. The refusal has to outlast
  // a restart.
  expect(await next.checkForUIUpdate()).toMatchObject({ updateAvailable: false })
  expect(await next.applyUIUpdate()).toBe(false)
  publish({ version: daysLater(3) })
  expect(await next.checkForUIUpdate()).toMatchObject({ newVersion: daysLater(3) })
  expect(existsSync(cache('rejected.json'))).toBe(false)
})

test('a failed page that could not be deleted is not shown again', async () => {
  publish({ version: NEWER })
  const app = await startApp()
  await app.applyUIUpdate()
  // A copy taken before the rollback and moved back after it stands for a folder that could not be
  // deleted.
  cpSync(cache('current'), join(home, 'held'), { recursive: true })
  await app.rollbackUI()
  renameSync(join(home, 'held'), cache('current'))
  expect(app.shown()).toBe(OWN)
  publish({ version: NEWEST })
  expect(await app.checkForUIUpdate()).toMatchObject({ newVersion: NEWEST })
  expect((await startApp()).shown()).toBe(OWN)
  expect(await app.applyUIUpdate()).toBe(true)
  // The rejected page must not become the one to fall back to when NEWEST takes its place.
  expect(existsSync(cache('previous'))).toBe(false)
})

test('an open page gets the rest of it while a newer one is put in its place', async () => {
  publish({ version: NEWER })
  const app = await startApp()
  await app.applyUIUpdate()
  expect(app.shown()).toBe(NEWER)
  publish({ version: NEWEST })
  await app.applyUIUpdate()
  // Read without `shown()`, which would resolve anew and switch to NEWEST.
  expect(app.readServedUiFile('index.html')).toMatchObject({ bytes: Buffer.from(NEWER) })
  expect(app.shown()).toBe(NEWEST)
})

test('a damaged page is replaced by the app’s own, and fetched anew', async () => {
  publish({ version: NEWER })
  const app = await startApp()
  await app.applyUIUpdate()
  writeFileSync(cache('current/index.html'), 'damaged')
  expect(app.shown()).toBe(OWN)
  // The host offers the same version as before, and yet it is fetched: a damaged slot must not
  // count as having NEWER installed.
  expect(await app.applyUIUpdate()).toBe(true)
  expect(app.shown()).toBe(NEWER)
})

test('an app that was killed between two steps of a swap finds the page before it', async () => {
  publish({ version: NEWER })
  await (await startApp()).applyUIUpdate()
  // Leaves the disk as it is when the old page has been moved aside and no new one has taken its
  // place.
  renameSync(cache('current'), cache('previous'))
  expect((await startApp()).shown()).toBe(NEWER)
})
