import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import {
  fakeServer,
  freePort,
  launcherOf,
  openTrial,
  type Trial,
  writeProgram,
} from './launch/fixtures/trial'
import { rememberServer } from './launch/last-server'
import { keepServerRunning } from './keep-running'
import { currentOwnerToken } from './launch/owner'
import { isPortFree } from './launch/port-holders'
import { untilServerStartSettles } from './request-hold'
import { countRunningTasks } from './running-tasks'
import { ensureSidecarOnCurrentAccountRoot } from './server-accounts'
import { appSecretGeneration, serverTrust } from './app-secret'
import { authHeader, getServerAuthToken, getWindowProof } from './server-auth'
import { setServerStartedHook, startServer } from './server-process'
import {
  getServerDiagnostics,
  isServerRunning,
  isServerStarting,
  server,
  setServerLossHook,
  moveToPort,
} from './server-state'
import { forceReapServer, stopServer } from './server-stop'

let trial: Trial
let port = 0

beforeEach(async () => {
  trial = await openTrial()
  port = trial.port
  process.env['FAKE_REQUESTS'] = join(trial.folder, 'requests')
  writeProgram(join(trial.bin, 'brisel-server'), launcherOf(fakeServer))
})

afterEach(async () => {
  await stopServer()
  setServerStartedHook(async () => {})
  expect(trial.processes()).toEqual([])
  trial.end()
})

const behave = (mode: string) => {
  process.env['FAKE_SERVER'] = mode
}

it('starts a server, proves it, and stops it with its work saved', async () => {
  const hooked: boolean[] = []
  setServerStartedHook(async () => void hooked.push(isServerRunning()))
  const starting = startServer()
  await sleep(20)
  expect(isServerStarting()).toBe(true)
  expect(untilServerStartSettles()).not.toBeNull()
  expect(await starting).toEqual({ ok: true, port })
  expect(untilServerStartSettles()).toBeNull()
  expect(serverTrust()).toBe('protected')
  expect(hooked).toEqual([true])
  expect(await countRunningTasks()).toBe(3)
  expect(trial.processes()).toHaveLength(1)

  const secrets = [getServerAuthToken(), getWindowProof(), appSecretGeneration()]
  const log = readFileSync(join(trial.folder, 'brisel/logs/brisel-server.log'), 'utf8')
  for (const secret of secrets) {
    expect(secret).toMatch(/^[0-9a-f]{64}$/)
    expect([log, ...trial.processes()].join('\n')).not.toContain(secret)
  }

  await stopServer()
  expect(isServerRunning()).toBe(false)
  expect(authHeader()).toEqual({})
  expect(getServerDiagnostics().lastStopIntentional).toBe(true)
  expect(readFileSync(join(trial.folder, 'requests'), 'utf8')).toContain(
    'POST /api/v1/coding/runtime/prepare-shutdown true',
  )
})

it.each([
  [
    'refuse',
    'exited',
    /\(code 3\) after \d+\.\ds\. brisel-server: the hand-off line is malformed$/,
  ],
  ['clear-failed', 'credential-clear', /could not remove the API keys/],
  ['silent', 'timeout', /never answered \/health\.$/],
  ['old', 'incompatible', /too old for this version/],
  ['wrong-proof', null, /did not prove it was started by this app/],
])('a server that would %s fails the start as %s', async (mode, kind, text) => {
  behave(mode)
  const result = await startServer(mode === 'silent' ? { readyTimeoutMs: 1500 } : {})
  expect(result).toEqual({ ok: false, port, reason: expect.stringMatching(text) })
  expect(getServerDiagnostics()).toMatchObject({ running: false, lastErrorKind: kind })
  expect(untilServerStartSettles()).toBeNull()
  expect(authHeader()).toEqual({})
  expect(await isPortFree(port)).toBe(true)

  behave('serve')
  expect(await startServer()).toEqual({ ok: true, port })
})

it('tells a missing server from one that cannot be launched', async () => {
  const launcher = join(trial.bin, 'brisel-server')
  writeFileSync(launcher, '#!/no/such/program\n')
  expect(await startServer()).toMatchObject({ ok: false, port })
  expect(getServerDiagnostics().lastErrorKind).toBe('spawn-error')
  rmSync(launcher)
  expect(await startServer()).not.toHaveProperty('port')
  expect(getServerDiagnostics().lastErrorKind).toBe('not-installed')
})

it('notices a server that ended by itself', async () => {
  await startServer()
  // It ends on this one as if all were well.
  process.kill(server.child?.pid ?? 0, 'SIGINT')
  while (isServerRunning()) await sleep(10)
  expect(authHeader()).toEqual({})
})

it('notices a killed server, keeps the evidence, and starts another', async () => {
  await startServer()
  server.child?.kill('SIGKILL')
  while (isServerRunning()) await sleep(10)
  expect(getServerDiagnostics()).toMatchObject({ lastStopIntentional: false, lastExitCode: null })
  expect(authHeader()).toEqual({})
  await sleep(50)
  expect(readFileSync(join(trial.folder, 'brisel/logs/brisel-server.log'), 'utf8')).toContain(
    'SIGKILL',
  )
  expect(await startServer()).toEqual({ ok: true, port })
  expect(existsSync(join(trial.folder, 'brisel/logs/brisel-server.log.1'))).toBe(true)
})

it('brings back a server that fell, also when it falls again, and never one that was stopped', async () => {
  keepServerRunning([0, 50, 50, 50])
  onTestFinished(() => setServerLossHook(() => {}))
  await startServer()
  const killed = new Set<number | undefined>()
  while (killed.size < 4) {
    while (!isServerRunning()) await sleep(10)
    killed.add(server.child?.pid)
    server.child?.kill('SIGKILL')
    await sleep(20)
  }
  behave('refuse')
  await vi.waitFor(() => expect(getServerDiagnostics().lastErrorKind).toBe('exited'))
  behave('serve')
  await vi.waitFor(() => expect(isServerRunning()).toBe(true))
  server.child?.kill('SIGKILL')
  while (isServerRunning()) await sleep(5)
  await stopServer()
  await sleep(200)
  expect([isServerRunning(), isServerStarting()]).toEqual([false, false])

  for (const end of [stopServer, forceReapServer]) {
    behave('refuse')
    const starting = startServer()
    await sleep(20)
    await Promise.all([end(), starting])
    behave('serve')
    await sleep(200)
    expect([isServerRunning(), isServerStarting()]).toEqual([false, false])
  }
})

it('starts a server even where the app can keep nothing', async () => {
  const file = join(trial.folder, 'brisel')
  writeFileSync(file, '')
  process.env['BRISEL_DEV_HOME'] = join(file, 'home')
  expect(await startServer()).toEqual({ ok: true, port })
})

it('keeps a server whose launcher handed it over and went', async () => {
  behave('hand-over')
  expect(await startServer()).toEqual({ ok: true, port })
  while (server.child) await sleep(20)
  await sleep(100)
  expect(isServerRunning()).toBe(true)
  expect(await startServer()).toEqual({ ok: true, port })
  expect(trial.processes()).toHaveLength(1)
  await stopServer()
  expect(await isPortFree(port)).toBe(true)
})

it('leaves ten quick starts and stops behind without a trace, in whatever order they came', async () => {
  const calls = Array.from({ length: 10 }, () => [startServer(), stopServer()]).flat()
  await Promise.all(calls)
  expect(isServerRunning()).toBe(false)
  expect(await isPortFree(port)).toBe(true)
})

it.each([0, 5, 30, 120, 260, 400])('a quit %i ms into a start leaves nothing', async (delay) => {
  const starting = startServer()
  await sleep(delay)
  await forceReapServer()
  await starting
  expect(trial.processes()).toEqual([])
})

it('ends a server that ignores the gentle signal', { timeout: 30_000 }, async () => {
  behave('stubborn')
  await startServer()
  await stopServer()
  expect(trial.processes()).toEqual([])
})

it('moves a running server onto the stores of another account', async () => {
  await startServer()
  expect(await ensureSidecarOnCurrentAccountRoot()).toBe(true)
  const first = server.child?.pid
  const record = { accountId: 'ann', lastAccountId: 'ann' }
  writeFileSync(join(trial.folder, 'brisel/active-account.json'), JSON.stringify(record))
  expect(await ensureSidecarOnCurrentAccountRoot()).toBe(true)
  expect(server.child?.pid).not.toBe(first)
  expect(server.running?.accountDataRoot).toBe(join(trial.folder, 'brisel/accounts/ann'))
})

// --- The port is taken -----------------------------------------------------------------------

const occupy = (at: number): Promise<Server> =>
  new Promise((resolve) => {
    const other = createServer((_request, response) => response.end('another program'))
    other.listen(at, '127.0.0.1', () => resolve(other))
  })

it('leaves another program alone: names it on a pinned port, moves off any other', async () => {
  const other = await occupy(port)
  try {
    expect(await startServer()).toEqual({
      ok: false,
      port,
      reason: `Process ${process.pid} is holding port ${port}. Close it (or restart the machine) and start the backend again.`,
    })
    expect(getServerDiagnostics().portHolderPid).toBe(process.pid)

    delete process.env['BRISEL_SERVER_PORT']
    moveToPort(port, false)
    const moved = await startServer()
    expect(moved).toMatchObject({ ok: true })
    expect(moved.port).not.toBe(port)
  } finally {
    other.close()
  }
})

it.each(['the same', 'another'])(
  'replaces the server that an earlier run left, also when it takes %s port itself',
  async (which) => {
    await startServer()
    const orphan = server.child
    // As after a crash of the app: the process lives, and nobody here knows of it.
    Object.assign(server, { child: null, latestChild: null, started: false, running: null })
    const next = which === 'another' ? await freePort() : port
    expect(await startServer({ port: next })).toEqual({ ok: true, port: next })
    expect(server.child?.pid).not.toBe(orphan?.pid)
    expect(orphan?.exitCode ?? orphan?.signalCode).not.toBeNull()
  },
)

it('ends the server that a killed app left in the middle of its start', async () => {
  const env = {
    ...process.env,
    BRISEL_SERVER_OWNER: currentOwnerToken(),
    FAKE_HANDOFF: '{}',
    FAKE_SERVER: 'silent',
  }
  const orphan = spawn(process.execPath, [fakeServer], { env, stdio: 'ignore', detached: true })
  rememberServer({ port, pid: orphan.pid ?? 0 })
  await sleep(50)
  expect(await startServer()).toEqual({ ok: true, port })
  expect(orphan.signalCode).toBe('SIGTERM')
})

it('never touches the server of another home, however busy that is', async () => {
  const env = {
    ...process.env,
    BRISEL_SERVER_OWNER: 'somebody else',
    FAKE_HANDOFF: '{"app_secret":"x"}',
    FAKE_DELAY_MS: '1000',
    BRISEL_SERVER_HOST: '127.0.0.1',
  }
  const foreign: ChildProcess = spawn(process.execPath, [fakeServer], { env, stdio: 'ignore' })
  try {
    while (await isPortFree(port)) await sleep(20)
    const starting = startServer()
    await forceReapServer()
    expect(await starting).toMatchObject({ ok: false, port })
    expect(getServerDiagnostics().portHolderPid).toBe(foreign.pid)
  } finally {
    foreign.kill()
    await new Promise((resolve) => foreign.once('exit', resolve))
  }
})
