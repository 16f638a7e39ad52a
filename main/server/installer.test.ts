/*
 * Runs the whole installer in a trial home with a fake uv and a fake server, and compares what the
 * page was told. The setup writes both programs and names a package; the tests then steer them
 * through FAKE_UV, FAKE_VERSION and FAKE_SERVER, and may run the installer again in the same home
 * to show that it recovers. After each test the server is stopped and no process may be left.
 */
import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Pushes } from '../../shared/ipc-channels'
import type { InstallStep } from '../../shared/ipc-records'
import type { InstallerPage } from './install/run'
import { checkInstallStatus, runInstaller } from './installer'
import {
  fakeServer,
  launcherOf,
  openTrial,
  type Trial,
  writeProgram,
} from './launch/fixtures/trial'
import { isServerRunning, server } from './server-state'
import { stopServer } from './server-stop'
import { findUv } from './uv-paths'

let trial: Trial

/** A `uv` that installs the fake server. FAKE_UV says how: an exit code, or a wait in seconds. */
const uv = (launcher: string) => `#!/bin/sh
case "$1 $2" in
"tool list") test -f "$UV_TOOL_BIN_DIR/brisel-server" && echo "brisel-server v$FAKE_VERSION" ;;
"tool install")
  echo "Installing $3 with $UV_PYTHON_PREFERENCE"
  case "$FAKE_UV" in exit*) exit 2 ;; slow) sleep 30 ;; esac
  mkdir -p "$UV_TOOL_BIN_DIR" && cp "${launcher}" "$UV_TOOL_BIN_DIR/brisel-server" ;;
esac
`

beforeEach(async () => {
  trial = await openTrial()
  const launcher = join(trial.folder, 'launcher')
  writeProgram(launcher, launcherOf(fakeServer))
  // This uv is found through the home folder, so a test that points HOME elsewhere hides it.
  writeProgram(join(trial.folder, '.local/bin/uv'), uv(launcher))
  // With a package named, no index is asked and the release script is left out, so the fake gets
  // `tool install` as its first two arguments. Version 9.9 passes the minimum of 9.1.
  Object.assign(process.env, {
    BRISEL_SERVER_CHANNEL: 'pypi',
    BRISEL_SERVER_PACKAGE: 'brisel-server==9.9',
    BRISEL_SERVER_MIN_VERSION: '9.1',
    FAKE_VERSION: '9.9',
  })
})

afterEach(async () => {
  // Stops the server first, so that a process still listed is one that a test left behind.
  await stopServer()
  expect(trial.processes()).toEqual([])
  trial.end()
})

/** A page that remembers what it was told. */
function openPage() {
  let steps: readonly InstallStep[] = []
  const told = { log: '', ends: [] as string[] }
  const page: InstallerPage = {
    push(channel, ...values) {
      // Each progress push brings the full list of steps, so the newest replaces the one before.
      // What is neither progress nor log is kept as an end, joined with its values, such as
      // `install:error Failed to install uv`.
      if (channel === 'install:progress') [steps] = values as Pushes['install:progress']
      else if (channel === 'install:log') told.log += (values as Pushes['install:log'])[0]
      else told.ends.push([channel, ...values].join(' '))
    },
  }
  const statuses = () => Object.fromEntries(steps.map(({ id, status }) => [id, status]))
  return { page, told, statuses }
}

const installed = { uv: 'done', 'brisel-server': 'done', verify: 'done', server: 'done' }

it('installs the server on a fresh home, and starts it', async () => {
  expect(await checkInstallStatus()).toEqual({ vekkoInstalled: false, serverDepsReady: false })
  const { page, told, statuses } = openPage()
  expect(await runInstaller(page)).toBe(true)
  expect(statuses()).toEqual(installed)
  expect(told.ends).toEqual(['install:done'])
  expect(told.log).toContain('Installing brisel-server==9.9 with only-managed\n')
  expect(isServerRunning()).toBe(true)
  expect(await checkInstallStatus()).toEqual({ vekkoInstalled: true, serverDepsReady: true })

  // A second run over a working server still replaces it: the install step stops the old process
  // and the last step starts another, hence the new pid.
  const replaced = server.child?.pid
  expect(await runInstaller(openPage().page)).toBe(true)
  expect(server.child?.pid).not.toBe(replaced)
})

it('says what failed, and the next try works', async () => {
  // The fake exits with 2, so the run ends at this step. The later ones stay pending, because only
  // a cancel marks them as skipped.
  process.env['FAKE_UV'] = 'exit'
  const failed = openPage()
  expect(await runInstaller(failed.page)).toBe(false)
  expect(failed.told.ends).toEqual(['install:error brisel-server installation failed'])
  expect(failed.statuses()).toMatchObject({ 'brisel-server': 'error', verify: 'pending' })

  // Here uv succeeds, but 9.0 is below 9.1, so the verification is what fails.
  Object.assign(process.env, { FAKE_UV: '', FAKE_VERSION: '9.0' })
  const old = openPage()
  expect(await runInstaller(old.page)).toBe(false)
  expect(old.told.log).toContain('is below the required minimum v9.1.')

  // A server that doesn't start gives a warning, and the run still counts as a success.
  Object.assign(process.env, { FAKE_VERSION: '9.9', FAKE_SERVER: 'refuse' })
  const refused = openPage()
  expect(await runInstaller(refused.page)).toBe(true)
  expect(refused.statuses()).toEqual({ ...installed, server: 'warning' })
})

// Each row names a text in the log at which the cancel begins, and the statuses it must lead to.
// The `==` matters: the step's own heading says `Installing brisel-server v9.1+`, while the line
// with `==` comes from the fake uv, so that cancel falls while uv runs.
it.each([
  ['Checking for uv', { uv: 'skipped', server: 'skipped' }],
  ['Installing brisel-server==', { uv: 'done', 'brisel-server': 'skipped', verify: 'skipped' }],
  ['Verifying', { 'brisel-server': 'done', verify: 'skipped', server: 'skipped' }],
  ['Starting server', { verify: 'done', server: 'skipped' }],
])('a cancel at "%s" ends all at once, and the next try works', async (moment, statuses) => {
  // `slow` lets the fake sleep for 30 seconds, so it is still at work when the cancel comes.
  process.env['FAKE_UV'] = moment.startsWith('Installing') ? 'slow' : ''
  process.env['FAKE_SERVER'] = 'silent'
  const cancelled = openPage()
  // The log only grows, so once the text is there the answer stays true.
  const shouldAbort = () => cancelled.told.log.includes(moment)
  expect(await runInstaller(cancelled.page, { shouldAbort })).toBe(false)
  expect(cancelled.told.ends).toEqual(['install:cancelled'])
  expect(cancelled.statuses()).toMatchObject(statuses)
  // The step that was cut short may fail inside, but `run.log` shows nothing after a cancel.
  expect(cancelled.told.log).not.toMatch(/ERROR|WARNING/)
  expect(trial.processes()).toEqual([])

  Object.assign(process.env, { FAKE_UV: '', FAKE_SERVER: '' })
  const next = openPage()
  expect(await runInstaller(next.page)).toBe(true)
  expect(next.statuses()).toEqual(installed)
})

// The first moment comes just before the download of uv's install script, the second just before
// the question for the newest release.
it.for(['uv not found', 'Source: '])(
  'a cancel at "%s" waits for no address that never answers',
  async (moment, context) => {
    if (moment === 'uv not found') {
      process.env['HOME'] = join(trial.folder, 'elsewhere')
      // A uv found outside the home would make the download needless, and the moment would never
      // come.
      context.skip(findUv() !== null, 'this machine has a uv of its own')
    }
    // Takes connections and never answers; port 0 lets the system pick a free one.
    const silent = createServer(() => {})
    await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve))
    const address = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`
    Object.assign(process.env, { BRISEL_UV_INSTALL_HOST: address, BRISEL_PACKAGE_INDEX: address })
    // A named package would be installed without asking the index, and the second case would have
    // nothing to wait for.
    delete process.env['BRISEL_SERVER_PACKAGE']
    const cancelled = openPage()
    const startedAt = Date.now()
    const shouldAbort = () => cancelled.told.log.includes(moment)
    expect(await runInstaller(cancelled.page, { shouldAbort })).toBe(false)
    expect(Date.now() - startedAt).toBeLessThan(8000)
    expect(cancelled.told.ends).toEqual(['install:cancelled'])
    // The cancel gave up waiting but did not end the request, so its connection may still be open
    // and would hold up `close`.
    silent.closeAllConnections()
    silent.close()
  },
)

it('installs uv with the one script whose digest is pinned', async (context) => {
  const uvOfTrial = join(trial.folder, '.local/bin/uv')
  process.env['HOME'] = join(trial.folder, 'elsewhere')
  context.skip(findUv() !== null, 'this machine has a uv of its own')
  // Served as the install script, this copies the trial's uv into the new home, where the second
  // look for uv finds it.
  const script = `mkdir -p "$HOME/.local/bin" && cp '${uvOfTrial}' "$HOME/.local/bin/uv"\n`
  const host = createServer((_request, response) => response.end(script))
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  const { port } = host.address() as AddressInfo
  process.env['BRISEL_UV_INSTALL_HOST'] = `http://127.0.0.1:${port}`

  process.env['BRISEL_UV_INSTALL_SHA256'] = '0'.repeat(64)
  const refused = openPage()
  expect(await runInstaller(refused.page)).toBe(false)
  expect(refused.told.ends).toEqual(['install:error Failed to install uv'])
  // The script was fetched but not run, so the new home still has no uv.
  expect(findUv()).toBeNull()

  // Pins the digest of the very text that the host serves, so the same download is now accepted.
  process.env['BRISEL_UV_INSTALL_SHA256'] = createHash('sha256').update(script).digest('hex')
  const next = openPage()
  expect(await runInstaller(next.page)).toBe(true)
  expect(next.statuses()).toEqual(installed)
  host.close()
})
