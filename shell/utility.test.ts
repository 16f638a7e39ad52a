/*
 * Checks that a utility process exchanges messages with its starter, reports its end, and doesn't
 * outlive its starter. The first test talks to a small echo script; the second builds the module
 * so that a separate Node process can start a child with it, then kills that process.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, expect, it } from 'vitest'
import { startUtilityProcess } from './utility'

const folder = mkdtempSync(join(tmpdir(), 'brisel-utility-'))
const script = join(folder, 'echo.mjs')
writeFileSync(
  script,
  `process.on('message', (message) => {
    if (message.crash) process.abort()
    process.send({ ...message, pid: process.pid })
  })
  setInterval(() => {}, 1000)`,
)
afterAll(() => rmSync(folder, { recursive: true }))

it('talks with a script of its own, and hears of its end', async () => {
  const utility = startUtilityProcess(script)
  const answer = new Promise((resolve) => utility.onMessage(resolve))
  utility.post({ type: 'hello' })
  expect(await answer).toMatchObject({ type: 'hello' })
  const exit = new Promise((resolve) => utility.onExit(resolve))
  utility.post({ crash: true })
  // An abort ends the process by a signal, so there is no exit code.
  expect(await exit).toBeNull()
  // Posting and killing after the end must not throw.
  utility.post({ type: 'too late' })
  utility.kill()
})

it('ends with the process that started it, even when that is killed', async () => {
  const ssr = join(import.meta.dirname, 'utility.ts')
  // The parent below runs in plain Node and imports the built `utility.js` from the same folder.
  await build({ configFile: false, logLevel: 'silent', build: { ssr, outDir: folder } })
  // A dead process may keep its number for long. The connections that it held end with it.
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const connect = `import { connect } from 'node:net'\nconnect(${port}, '127.0.0.1')`
  writeFileSync(join(folder, 'connect.mjs'), connect)
  const start = `import { startUtilityProcess } from './utility.js'
    startUtilityProcess('${join(folder, 'connect.mjs')}')`
  writeFileSync(join(folder, 'parent.mjs'), start)
  const parent = spawn(process.execPath, [join(folder, 'parent.mjs')])
  const [held] = (await once(server, 'connection')) as [Socket]
  // Unread data would hold back `close`, hence `resume()`. The wait is set up before the kill, so
  // the event can't be missed.
  const end = once(held.resume(), 'close')
  // SIGKILL can't be caught, so the parent gets no chance to stop its child. If the child lived
  // on, the wait below would run into the test's timeout.
  parent.kill('SIGKILL')
  await end
  server.close()
})
