import { type ChildProcess, spawn } from 'node:child_process'
import { createServer, type Server } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { HANDOFF_PROTOCOL } from '../../../shared/server-launch'
import { startServer } from '../server-process'
import { getServerDiagnostics, moveToPort, server } from '../server-state'
import { forceReapServer } from '../server-stop'
import { serverTrial } from './fixtures/server-trial'
import { fakeServer, freePort } from './fixtures/trial'
import { rememberServer } from './last-server'
import { currentOwnerToken } from './owner'
import { isPortFree } from './port-holders'

const trial = serverTrial()

const occupy = (at: number): Promise<Server> =>
  new Promise((resolve) => {
    const other = createServer((_request, response) => response.end('another program'))
    other.listen(at, '127.0.0.1', () => resolve(other))
  })

it('leaves another program alone: names it on a pinned port, moves off any other', async () => {
  const other = await occupy(trial.port)
  try {
    expect(await startServer()).toEqual({
      ok: false,
      port: trial.port,
      reason: `Process ${process.pid} is holding port ${trial.port}. Close it (or restart the machine) and start the backend again.`,
    })
    expect(getServerDiagnostics().portHolderPid).toBe(process.pid)

    delete process.env['BRISEL_SERVER_PORT']
    moveToPort(trial.port, false)
    const moved = await startServer()
    expect(moved).toMatchObject({ ok: true })
    expect(moved.port).not.toBe(trial.port)
  } finally {
    other.close()
  }
})

// Only root can start a program as somebody else.
it.runIf(process.platform === 'linux' && process.getuid?.() === 0)(
  'takes no program of another person for a leftover, though it repeats the owner’s mark',
  async () => {
    const health = {
      owner: currentOwnerToken(),
      app_secret_protocol: HANDOFF_PROTOCOL,
      capabilities: ['coding'],
    }
    const script = `require('http').createServer((request, response) => response.end(process.argv[1]))
      .listen(${trial.port}, '127.0.0.1')`
    const options = { uid: 65_534, gid: 65_534, cwd: '/', env: {}, stdio: 'ignore' } as const
    const other = spawn(process.execPath, ['-e', script, JSON.stringify(health)], options)
    try {
      while (await isPortFree(trial.port)) await sleep(20)
      delete process.env['BRISEL_SERVER_PORT']
      moveToPort(trial.port, false)
      const moved = await startServer()
      expect(moved).toMatchObject({ ok: true })
      expect(moved.port).not.toBe(trial.port)
    } finally {
      other.kill()
    }
  },
)

it.each(['the same', 'another'])(
  'replaces the server that an earlier run left, also when it takes %s port itself',
  async (which) => {
    await startServer()
    const orphan = server.child
    // As after a crash of the app: the process lives, and nobody here knows of it.
    Object.assign(server, { child: null, latestChild: null, started: false, running: null })
    const next = which === 'another' ? await freePort() : trial.port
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
  rememberServer({ port: trial.port, pid: orphan.pid ?? 0 })
  await sleep(50)
  expect(await startServer()).toEqual({ ok: true, port: trial.port })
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
    while (await isPortFree(trial.port)) await sleep(20)
    const starting = startServer()
    await forceReapServer()
    expect(await starting).toMatchObject({ ok: false, port: trial.port })
    expect(getServerDiagnostics().portHolderPid).toBe(foreign.pid)
  } finally {
    foreign.kill()
    await new Promise((resolve) => foreign.once('exit', resolve))
  }
})
