/*
 * Checks on real folders and sockets that a data folder has one running app at a time. claimFolder
 * answers a function that gives the folder up, or null once a running claim has answered its call.
 * All claims are made in this one process, so they find each other only through the note named
 * running, which holds port, words, folder number, computer and mark. Several tests rewrite that
 * note to play an app that died, moved or is older.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServer, type Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from './loopback'
import { claimFolder } from './running-app'

test('the first app of a folder hears of the later ones, until it leaves', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // What an app left that was killed.
  writeFileSync(join(folder, 'running'), '1 words')
  let calls = 0
  const leave = await claimFolder(folder, () => (calls += 1))
  expect(await claimFolder(folder, () => {})).toBeNull()
  expect(await claimFolder(folder, () => {})).toBeNull()
  const copy = `${folder}-copy`
  // The copied note still names the living port, but also the number of the first folder. So the
  // first app isn't called, and the count below stays at two.
  cpSync(folder, copy, { recursive: true })
  onTestFinished(() => rmSync(copy, { recursive: true }))
  const leaveCopy = await claimFolder(copy, () => {})
  expect(leaveCopy).not.toBeNull()
  leaveCopy?.()
  expect(calls).toBe(2)
  leave?.()
  const leaveToo = await claimFolder(folder, () => {})
  expect(leaveToo).not.toBeNull()
  leaveToo?.()
})

test('of two apps that start at the same moment, one runs and the other calls it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  let calls = 0
  // All three find no note and start to listen, but only one can create the file. The other two go
  // round again and call it, hence two calls.
  const claims = await Promise.all([1, 2, 3].map(() => claimFolder(folder, () => (calls += 1))))
  const [leave, ...others] = claims.filter((claim) => claim !== null)
  expect(others).toEqual([])
  expect(calls).toBe(2)
  leave?.()
})

test('an app that runs on another computer keeps the folder that both have', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'running')
  const leave = await claimFolder(folder, () => {})
  const elsewhere = readFileSync(file, 'utf8').replace(hostname(), 'office-two')
  writeFileSync(file, elsewhere)
  // It is this one, which had another name when the app began.
  expect(await claimFolder(folder, () => {})).toBeNull()
  // Leaving takes the note away and stops the listening, so the note written next has nobody
  // behind it, only a fresh time.
  leave?.()
  writeFileSync(file, elsewhere)
  await expect(claimFolder(folder, () => {})).rejects.toThrow('open on office-two')
  // It was cut off, and shows no more that it runs.
  const before = new Date(Date.now() - 120_000)
  // Two minutes is more than the 90 seconds, three signs of 30, for which a note counts as living.
  utimesSync(file, before, before)
  const leaveToo = await claimFolder(folder, () => {})
  expect(leaveToo).not.toBeNull()
  leaveToo?.()
})

test('whoever listens where an app has ended keeps no other from starting', async () => {
  // Sends back the half it heard, which is not the half that is expected.
  const repeat = (socket: Socket) => socket.pipe(socket)
  // The 17th letter, after about 8.5 seconds, is one more than an answer may have, and the caller
  // hangs up. Hence the longer time limit of this test.
  const trickle = (socket: Socket) => {
    const timer = setInterval(() => socket.write('a'), 500)
    socket.on('close', () => clearInterval(timer))
  }
  const starts = [repeat, trickle].map(async (answer) => {
    const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
    const file = join(folder, 'running')
    const end = await claimFolder(folder, () => {})
    const left = readFileSync(file, 'utf8')
    end?.()
    // The caller ends its side right after the call; half-open sockets let the stranger go on
    // writing.
    const stranger = createServer({ allowHalfOpen: true }, (socket) => {
      socket.on('error', () => {})
      answer(socket)
    })
    const port = await listenOnLoopback(stranger)
    writeFileSync(file, left.replace(/^\d+/, String(port)))
    const leave = await claimFolder(folder, () => {})
    expect(leave).not.toBeNull()
    leave?.()
    stranger.close()
    rmSync(folder, { recursive: true })
  })
  await Promise.all(starts)
}, 20_000)

test('apps of before find a running one, and are found', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'running')
  let calls = 0
  const leave = await claimFolder(folder, () => (calls += 1))
  // Without the mark the whole secret is said and repeated.
  writeFileSync(file, readFileSync(file, 'utf8').replace(/ halves$/, ''))
  // The caller now sends all 32 letters and waits for the same 32.
  expect(await claimFolder(folder, () => {})).toBeNull()
  expect(calls).toBe(1)
  leave?.()
})
