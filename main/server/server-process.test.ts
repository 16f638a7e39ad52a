/*
 * Runs the app's own start and stop code against a trial server, from a plain start to a switch of
 * account. The cases set the trial's behaviour, files or environment, call `startServer`, and
 * compare its answer with the recorded state and with what can be seen outside: processes, the
 * port, the log. That state belongs to the imported modules and not to a single case, so what a
 * start or stop leaves behind matters to the next start too.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { appSecretGeneration, serverTrust } from './app-secret'
import { serverTrial } from './launch/fixtures/server-trial'
import { isPortFree } from './launch/port-holders'
import { untilServerStartSettles } from './request-hold'
import { countRunningTasks } from './running-tasks'
import { ensureSidecarOnCurrentAccountRoot } from './server-accounts'
import { authHeader, getServerAuthToken, getWindowProof } from './server-auth'
import { setServerStartedHook, startServer } from './server-process'
import { getServerDiagnostics, isServerRunning, isServerStarting, server } from './server-state'
import { stopServer } from './server-stop'

const trial = serverTrial()

it('starts a server, proves it, and stops it with its work saved', async () => {
  const hooked: boolean[] = []
  setServerStartedHook(async () => void hooked.push(isServerRunning()))
  const starting = startServer()
  // The start first waits for its turn in the lifecycle queue, so `pendingStart` is still null
  // right after the call.
  await sleep(20)
  expect(isServerStarting()).toBe(true)
  expect(untilServerStartSettles()).not.toBeNull()
  expect(await starting).toEqual({ ok: true, port: trial.port })
  expect(untilServerStartSettles()).toBeNull()
  expect(serverTrust()).toBe('protected')
  // To confirm it is no second start: its caller may wait for that with each press.
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
  // One entry for two calls, because `greet` compares the running stores with those it greeted
  // last. It is true because the hook waits until the server counts as started.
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

// The columns are the trial's mode, the expected `lastErrorKind` and the reason given. A null kind
// is still a failure, told by its reason alone.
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
  trial.behave(mode)
  // The silent server has to use up the whole cap, so it gets a short one.
  const result = await startServer(mode === 'silent' ? { readyTimeoutMs: 1500 } : {})
  expect(result).toEqual({ ok: false, port: trial.port, reason: expect.stringMatching(text) })
  expect(getServerDiagnostics()).toMatchObject({ running: false, lastErrorKind: kind })
  expect(untilServerStartSettles()).toBeNull()
  expect(authHeader()).toEqual({})
  expect(await isPortFree(trial.port)).toBe(true)

  // A failed start must leave nothing that blocks the next one on the same port.
  trial.behave('serve')
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
})

it('tells a missing server from one that cannot be launched', async () => {
  const launcher = join(trial.bin, 'brisel-server')
  // The launcher exists but the interpreter it names does not, so a command is found and the spawn
  // fails.
  writeFileSync(launcher, '#!/no/such/program\n')
  expect(await startServer()).toMatchObject({ ok: false, port: trial.port })
  expect(getServerDiagnostics().lastErrorKind).toBe('spawn-error')
  rmSync(launcher)
  // Without a command, `startFailed` is given no port and leaves the key out of the answer.
  expect(await startServer()).not.toHaveProperty('port')
  expect(getServerDiagnostics().lastErrorKind).toBe('not-installed')
})

it('starts a server even where the app can keep nothing', async () => {
  const file = join(trial.folder, 'brisel')
  writeFileSync(file, '')
  // This path runs through a plain file, so no folder can be made beneath it.
  process.env['BRISEL_DEV_HOME'] = join(file, 'home')
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
})

it('keeps a server whose launcher handed it over and went', async () => {
  trial.behave('hand-over')
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
  // `child` turns null once the launcher's exit is seen. The pause after it leaves time for a
  // wrong verdict that the server is down.
  while (server.child) await sleep(20)
  await sleep(100)
  expect(isServerRunning()).toBe(true)
  // A server that was handed over gets no early return: `begin` probes its health, owner and proof
  // again. The single process below shows that it was kept and not replaced.
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
  expect(trial.processes()).toHaveLength(1)
  await stopServer()
  expect(await isPortFree(trial.port)).toBe(true)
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
