/*
 * Runs real server processes through one shared trial and checks what is left once they end by a
 * signal, a stop or a forced reap. The tests read the module-wide `server` state and compare it
 * with the log files, the port and the process list of the trial. An exit reaches that state only
 * after the process is gone, so the tests poll `isServerRunning` before they check anything else.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { keepServerRunning } from './keep-running'
import { serverTrial } from './launch/fixtures/server-trial'
import { isPortFree } from './launch/port-holders'
import { authHeader } from './server-auth'
import { startServer } from './server-process'
import {
  getServerDiagnostics,
  isServerRunning,
  isServerStarting,
  server,
  setServerLossHook,
} from './server-state'
import { forceReapServer, stopServer } from './server-stop'

const trial = serverTrial()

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
  // A process that a signal ended has no exit code in Node, hence null and not a number.
  expect(getServerDiagnostics()).toMatchObject({ lastStopIntentional: false, lastExitCode: null })
  expect(authHeader()).toEqual({})
  await sleep(50)
  expect(readFileSync(join(trial.folder, 'brisel/logs/brisel-server.log'), 'utf8')).toContain(
    'SIGKILL',
  )
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
  expect(existsSync(join(trial.folder, 'brisel/logs/brisel-server.log.1'))).toBe(true)
})

it('brings back a server that fell, also when it falls again, and never one that was stopped', async () => {
  keepServerRunning([0, 50, 50, 50])
  onTestFinished(() => setServerLossHook(() => {}))
  await startServer()
  // A pid that is killed twice counts once, so the loop ends only after four different ones were
  // seen.
  const killed = new Set<number | undefined>()
  while (killed.size < 4) {
    while (!isServerRunning()) await sleep(10)
    killed.add(server.child?.pid)
    server.child?.kill('SIGKILL')
    await sleep(20)
  }
  trial.behave('refuse')
  await vi.waitFor(() => expect(getServerDiagnostics().lastErrorKind).toBe('exited'))
  trial.behave('serve')
  await vi.waitFor(() => expect(isServerRunning()).toBe(true))
  server.child?.kill('SIGKILL')
  while (isServerRunning()) await sleep(5)
  // The server has just fallen, so this stop has no running process to end and must call off the
  // return instead. The 200 ms after it are four times the largest number given to
  // `keepServerRunning`.
  await stopServer()
  await sleep(200)
  expect([isServerRunning(), isServerStarting()]).toEqual([false, false])

  // `stopServer` queues for its turn in the lifecycle, while `forceReapServer` waits for none.
  // Both must also end a start that is still under way.
  for (const end of [stopServer, forceReapServer]) {
    trial.behave('refuse')
    const starting = startServer()
    await sleep(20)
    await Promise.all([end(), starting])
    trial.behave('serve')
    await sleep(200)
    expect([isServerRunning(), isServerStarting()]).toEqual([false, false])
  }
})

it('leaves ten quick starts and stops behind without a trace, in whatever order they came', async () => {
  // The flattened list alternates start, stop, start, stop, and nothing is awaited in between. The
  // last of the 20 calls is a stop, so nothing may run at the end.
  const calls = Array.from({ length: 10 }, () => [startServer(), stopServer()]).flat()
  await Promise.all(calls)
  expect(isServerRunning()).toBe(false)
  expect(await isPortFree(trial.port)).toBe(true)
})

it.each([0, 5, 30, 120, 260, 400])('a quit %i ms into a start leaves nothing', async (delay) => {
  const starting = startServer()
  await sleep(delay)
  await forceReapServer()
  await starting
  expect(trial.processes()).toEqual([])
})

// A stop may take 4000 + 6000 + 1500 ms, thus 11.5 s, which is more than the default time limit of
// a vitest test.
it('ends a server that ignores the gentle signal', { timeout: 30_000 }, async () => {
  trial.behave('stubborn')
  await startServer()
  await stopServer()
  expect(trial.processes()).toEqual([])
})
