import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { utimes } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { hostname } from 'node:os'
import { dirname, join } from 'node:path'
import { folderNumber } from './folder-number'
import { listenOnLoopback } from './loopback'
import type { Off } from './types'

/** A running app answers at once, unless it hangs or the machine has much else to do. */
const answerMs = 10_000

/** Marks the file of an app that answers one half of its words with the other. */
const IN_HALVES = 'halves'

/** How often a running app shows that it is: other computers may have the same folder, and can't call it. */
const signMs = 30_000

/**
 * Makes this process the one app of a data folder, and answers how to give that up. Null: another one has
 * it, and has been told that somebody wanted to see it. Rejects where that one runs on another computer.
 */
export async function claimFolder(userData: string, onCalled: () => void): Promise<Off | null> {
  const file = join(userData, 'running')
  for (;;) {
    const found = readText(file)
    if (await callApp(file, found)) return null
    const leave = await answerCalls(file, found, onCalled)
    // Another one that started at the same moment was quicker, and can be called by now.
    if (leave) return leave
  }
}

/**
 * The words in the file prove that the caller may read it, so no other person can call. One half asks, and the other
 * one answers: whoever listens on the port of an app that has ended can't repeat what they hear.
 */
async function callApp(file: string, found: string): Promise<boolean> {
  const [port, words, folder, computer, way] = found.split(' ')
  // Older versions name no folder.
  if (!words || (folder && folder !== folderNumber(dirname(file)))) return false
  const [call, answer] = way === IN_HALVES ? halvesOf(words) : [words, words]
  const isHere = (await ask(Number(port), call, answer.length)) === answer
  // A computer's own name may change while the app is open, as from one network to the next.
  if (!isHere && computer && computer !== hostname() && hasSign(file))
    throw new Error(
      `Brisel is open on ${computer}, with the same files. Quit it there first. If it was cut off there, try again in two minutes.`,
    )
  return isHere
}

const halvesOf = (words: string) => [words.slice(0, 16), words.slice(16)] as const

/** What the port answers, or nothing once that takes too long or grows too long. */
async function ask(port: number, call: string, longest: number): Promise<string> {
  const socket = connect(port, '127.0.0.1')
  // Not since the last letter: they could come one by one, for ever.
  const timer = setTimeout(() => socket.destroy(), answerMs)
  let heard = ''
  socket.on('data', (piece) => {
    heard += piece.toString('latin1')
    if (heard.length > longest) socket.destroy()
  })
  socket.on('error', () => socket.destroy())
  socket.end(call)
  await new Promise((resolve) => socket.once('close', resolve))
  clearTimeout(timer)
  return heard
}

const hasSign = (file: string): boolean =>
  Math.abs(Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0)) < 3 * signMs

async function answerCalls(file: string, found: string, onCalled: () => void): Promise<Off | null> {
  const words = randomBytes(16).toString('hex')
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    socket.setTimeout(answerMs, () => socket.destroy())
    socket.on('error', () => socket.destroy())
    let heard = ''
    socket.on('data', (piece) => {
      heard = (heard + piece.toString()).slice(0, 100)
    })
    socket.on('end', () => {
      const [call, answer] = halvesOf(words)
      // Older versions say all of it, and want to hear it again.
      if (heard !== call && heard !== words) return socket.destroy()
      socket.end(heard === call ? answer : words)
      onCalled()
    })
  })
  const port = await listenOnLoopback(server)
  server.unref()
  if (!leaveNote(file, found, `${port} ${words}`)) {
    server.close()
    return null
  }
  const sign = setInterval(() => {
    utimes(file, new Date(), new Date()).catch(() => undefined)
  }, signMs).unref()
  return () => {
    clearInterval(sign)
    if (readText(file).includes(words)) rmSync(file, { force: true })
    server.close()
  }
}

/** False where another app has left one since the file was read. */
function leaveNote(file: string, found: string, call: string): boolean {
  const folder = dirname(file)
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    // Nobody else has a use for the name: whatever is left there can go.
    if (readText(file) === found) rmSync(file, { recursive: true, force: true })
    const note = `${call} ${folderNumber(folder)} ${hostname()} ${IN_HALVES}`
    writeFileSync(file, note, { mode: 0o600, flag: 'wx' })
    return true
  } catch (error) {
    // A full disk keeps the app from being found, not from running.
    const isThere = error instanceof Error && 'code' in error && error.code === 'EEXIST'
    return !isThere || !existsSync(file)
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
