// The whole way of a new shell, over a real feed. Only the installer itself is played.
import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appUpdateSettings } from '../../../shared/updates/shell-update-feed'

/** Newer than any build of this century. */
const NEWER = '2.991205.1'
/**
 * Made anew for each run and large enough to be a real transfer. The manifest's digest is computed
 * from these same bytes.
 */
const INSTALLER = randomBytes(300_000)

let home: string
let host: Server
let requests: string[]

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'brisel-shell-'))
  requests = []
  host = createServer((request, response) => {
    requests.push(request.url ?? '')
    // Any path that does not end in '.yml' gets the installer, the events address included. That
    // is why the tests count requests by their '.exe' ending.
    response.end(request.url?.endsWith('.yml') ? manifest(NEWER) : INSTALLER)
  })
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  // Port 0 lets the system choose, so the address is known only after listening has begun, and the
  // settings file has to be written after that.
  const url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  const settings = appUpdateSettings({ channel: 'prod', platform: 'win32', url })
  writeFileSync(join(home, 'app-update.yml'), settings)
  // The cache lies inside the temporary home, so it outlives a launch within a test but goes with
  // the home afterwards.
  vi.stubEnv('LOCALAPPDATA', join(home, 'cache'))
  vi.stubEnv('BRISEL_DEV_HOME', home)
  vi.stubEnv('BRISEL_INSTALL_EVENTS_URL', `${url}/events`)
})
afterEach(() => {
  vi.unstubAllEnvs()
  host.close()
  rmSync(home, { recursive: true, force: true })
})

const manifest = (version: string) => `version: ${version}
files:
  - url: brisel-${version}.exe
    sha512: ${createHash('sha512').update(INSTALLER).digest('base64')}
    size: ${INSTALLER.length}
`

const pending = () => join(home, 'cache/vekko-updater-prod/pending')

/** A launch that remembers nothing but what lies on the disk. `quit` ends it as a person does. */
async function launch(mode: 'auto' | 'manual' = 'auto', toolsAtWork = 0) {
  // Dropping the loaded modules makes the imports below start with fresh state, as a new process
  // would. The folder must be set after this, or it would be set on the discarded copy.
  vi.resetModules()
  const { setFolder } = await import('../../../shell/application')
  setFolder('userData', home)
  const runtime = await import('./shell-auto-update-runtime')
  const { createDefaultShellUpdaterAdapter } = await import('./updater-adapter')
  const { readUpdateSettings } = await import('./update-settings')
  const log: string[] = []
  let quit = () => {}
  const first = runtime.configureShellAutoUpdate(
    {
      enabled: true,
      getMode: () => mode,
      countToolsAtWork: () => toolsAtWork,
      timings: { bootInstallWindowMs: 20_000 },
    },
    {
      isPackaged: true,
      platform: 'win32',
      buildKind: () => 'prod',
      createAdapter: (installsOnQuit) =>
        createDefaultShellUpdaterAdapter(installsOnQuit, {
          platform: 'win32',
          arch: 'x64',
          // Read through a function because first is still being assigned while the adapter is
          // created. Calling it before configureShellAutoUpdate has returned would throw.
          currentVersion: () => first.currentVersion,
          readSettings: (platform) => readUpdateSettings(platform, join(home, 'app-update.yml')),
          stage: async (file, publishers) => {
            // Comparing the bytes shows that what reaches staging is the installer as it was
            // served, not merely a file of the right name.
            const isWhole = readFileSync(file).equals(INSTALLER)
            log.push(`${isWhole ? 'whole' : 'broken'}, to be signed by ${publishers.join()}`)
            return {
              install: (restarts) => log.push(restarts ? 'installed, restarts' : 'installed'),
            }
          },
          quit: () => log.push('quits'),
          // Keeps the step instead of running it, so that a test decides when the app ends.
          atEnd: (step) => void (quit = step),
        }),
    },
  )
  // The wrapper looks up quit when it is called. Handing out the variable itself would fix the
  // empty function if the step were registered later.
  return { ...runtime, first, log, quit: () => quit() }
}

test('a new shell is fetched, and installed as the app ends', async () => {
  const app = await launch()
  expect(app.first.phase).toBe('idle')
  await app.checkShellAutoUpdate('boot')
  // Waiting on the snapshot keeps the test independent of whether the check itself waits for the
  // download.
  await vi.waitFor(() =>
    expect(app.getShellAutoUpdateSnapshot()).toMatchObject({
      phase: 'ready-to-install',
      targetVersion: NEWER,
      bytesTransferred: true,
    }),
  )
  // The exact list also proves that no '.part' draft was left behind.
  expect(readdirSync(pending())).toEqual([`brisel-${NEWER}.exe`])
  app.quit()
  expect(app.log).toEqual(['whole, to be signed by Tasmery, Inc.', 'installed'])
})

test('one that a killed app has left is installed at the next start, and only once', async () => {
  await (await launch()).checkShellAutoUpdate('boot')
  // Reading throws until the file exists, and waitFor tries again after a throw. This launch is
  // never told to quit, which plays the killed app.
  await vi.waitFor(() => expect(readFileSync(join(home, 'shell-update-target.json'))).toBeTruthy())
  // The count is taken before the second launch and compared after it, to show that the installer
  // came from the cache and was not fetched again.
  const fetched = requests.filter((path) => path.endsWith('.exe')).length

  const next = await launch()
  expect(next.first).toMatchObject({ phase: 'failed', errorCode: 'install-not-applied' })
  await next.startShellAutoUpdatePolling(Promise.resolve())
  await vi.waitFor(() => expect(next.log).toContain('quits'))
  // The log's 'quits' is just the request to end; the test has to play the ending before the
  // install step runs.
  next.quit()
  expect(next.log.at(-1)).toBe('installed, restarts')
  expect(requests.filter((path) => path.endsWith('.exe'))).toHaveLength(fetched)

  // It did not take: the person is told once, and decides.
  const third = await launch()
  expect(third.first.lastInstall).toMatchObject({ applied: false, source: 'boot' })
  await third.startShellAutoUpdatePolling(Promise.resolve())
  await vi.waitFor(() => expect(third.getShellAutoUpdateSnapshot().phase).toBe('ready-to-install'))
  expect(third.log).not.toContain('quits')
  // A fourth launch no longer carries lastInstall, so the failed install is reported a single
  // time.
  expect((await launch()).first.lastInstall).toBeUndefined()
})

test('in manual mode each step waits for the person, and nothing is installed unasked', async () => {
  const app = await launch('manual', 1)
  expect(await app.checkShellAutoUpdate('manual')).toMatchObject({ phase: 'available' })
  expect(await app.requestShellInstall()).toBe(false)
  expect(await app.downloadShellAutoUpdate()).toMatchObject({ phase: 'ready-to-install' })
  app.quit()
  // The one entry is from staging. Quitting before the person has asked installs nothing.
  expect(app.log).toHaveLength(1)
  // One tool is at work, so the first request answers with a question and its count; force goes
  // past it.
  expect(await app.requestShellInstall()).toEqual({ confirm: true, runningTasks: 1 })
  expect(await app.requestShellInstall({ force: true })).toBe(true)
  app.quit()
  expect(app.log.slice(1)).toEqual(['quits', 'installed, restarts'])
})

test('an installer that was changed on its way is refused for good', async () => {
  const app = await launch()
  // The listener is swapped after the launch, so the manifest still names the true digest while
  // the file is other bytes of equal length. The size cannot give it away, only the hash.
  host.removeAllListeners('request')
  host.on('request', ({ url }, response) =>
    response.end(url?.endsWith('.yml') ? manifest(NEWER) : randomBytes(INSTALLER.length)),
  )
  await app.checkShellAutoUpdate('boot')
  await vi.waitFor(() =>
    expect(app.getShellAutoUpdateSnapshot()).toMatchObject({
      phase: 'failed',
      errorCode: 'artifact-verification-failed',
      recoverable: false,
    }),
  )
  // The empty log shows that staging was never reached, and the empty folder that the draft was
  // removed.
  expect([app.log, readdirSync(pending())]).toEqual([[], []])
})

test('an evidence of another kind of build, or none, begins afresh', async () => {
  const file = join(home, 'shell-update-target.json')
  const evidence = { targetVersion: NEWER, channel: 'stable', downloadedAt: 'then' }
  mkdirSync(home, { recursive: true })
  // Three kinds of useless evidence: the right version from another channel than this 'prod'
  // build, JSON that breaks off, and valid JSON that is a list instead of a record. Each must
  // start as idle rather than fail the launch.
  for (const text of [JSON.stringify(evidence), '{"targetVersion":', '[]']) {
    writeFileSync(file, text)
    expect((await launch()).first.phase).toBe('idle')
  }
})
