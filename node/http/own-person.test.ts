/*
 * Tests who is admitted by asking a real server from separate Node programs, since the rule
 * depends on the user that owns the asking process. Each test starts its own server, and the
 * programs print what they were told. The server also collects the paths that reached its handler,
 * so a refused connection can be told from a lost answer.
 */
import { execFile } from 'node:child_process'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { admitOwnPerson } from './own-person'

const NOBODY = 65_534
/**
 * Put into the scripts as source text: under `-e` the first argument after the script stands at
 * index 1, not 2.
 */
const PORT = 'process.argv[1]'

async function startServer() {
  const heard: string[] = []
  const server = createServer(({ url = '' }, response) => {
    heard.push(url)
    response.end('welcome')
  })
  await new Promise<void>((resolve) => admitOwnPerson(server).listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return { heard, port: (server.address() as AddressInfo).port }
}

async function runAs(uid: number | undefined, script: string, port: number): Promise<string> {
  const person = uid === undefined ? {} : { uid, gid: uid }
  // Another user can enter `/` too, which need not hold for the folder the tests run in.
  const options = { ...person, cwd: '/', env: {} }
  const run = promisify(execFile)(process.execPath, ['-e', script, String(port)], options)
  return (await run).stdout
}

const ask = (host: string, path: string) =>
  `fetch('http://${host}:' + ${PORT} + '${path}').then((answer) => answer.text()).then(console.log, () => console.log('refused'))`

test('the person’s own programs are heard', async () => {
  const { port } = await startServer()
  expect(await runAs(undefined, ask('127.0.0.1', '/'), port)).toBe('welcome\n')
  expect(await runAs(undefined, ask('[::ffff:127.0.0.1]', '/'), port)).toBe('welcome\n')
})

// Only root can try it as somebody else.
test.runIf(process.platform === 'linux' && process.getuid?.() === 0)(
  'other people’s are not, also when they leave without an answer',
  async () => {
    const { heard, port } = await startServer()
    // Whose connection closes early enough may end without a word.
    expect(await runAs(NOBODY, ask('127.0.0.1', '/asks'), port)).not.toContain('welcome')
    // Each socket is destroyed once its request is written, so its owner may be gone when the
    // server looks it up.
    const leave = `for (let left = 200; left > 0; left -= 1) {
      const socket = require('net').connect(${PORT}, '127.0.0.1', () => {
        socket.write('GET /leaves HTTP/1.0\\r\\n\\r\\n', () => socket.destroy())
      })
      socket.on('error', () => {})
    }`
    await runAs(NOBODY, leave, port)
    expect(await runAs(undefined, ask('127.0.0.1', '/own'), port)).toBe('welcome\n')
    // Neither `/asks` nor any `/leaves` may have got to the handler.
    expect(heard).toEqual(['/own'])
  },
)
