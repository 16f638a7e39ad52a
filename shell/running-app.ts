import { randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { folderNumber } from './folder-number'
import { listenOnLoopback } from './loopback'
import type { Off } from './types'

/** A running app answers at once, unless it hangs or the machine has much else to do. */
const answerMs = 10_000

/**
 * Makes this process the one app of a data folder, and answers how to give that up. Null: another one has
 * it, and has been told that somebody wanted to see it.
 */
export async function claimFolder(userData: string, onCalled: () => void): Promise<Off | null> {
  const file = join(userData, 'running')
  return (await callApp(file)) ? null : answerCalls(file, onCalled)
}

/** The words in the file prove that the caller may read it, so no other person can call. */
async function callApp(file: string): Promise<boolean> {
  const [port, words, folder] = readText(file).split(' ')
  // Older versions name no folder.
  if (!words || (folder && folder !== folderNumber(dirname(file)))) return false
  const socket = connect(Number(port), '127.0.0.1')
  socket.setTimeout(answerMs, () => socket.destroy())
  socket.end(words)
  return text(socket).then(
    (answer) => answer === words,
    () => false,
  )
}

async function answerCalls(file: string, onCalled: () => void): Promise<Off> {
  const words = randomBytes(16).toString('hex')
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    socket.setTimeout(answerMs, () => socket.destroy())
    socket.on('error', () => socket.destroy())
    let heard = ''
    socket.on('data', (piece) => {
      heard = (heard + piece.toString()).slice(0, 100)
    })
    socket.on('end', () => {
      if (heard !== words) return socket.destroy()
      socket.end(words)
      onCalled()
    })
  })
  const port = await listenOnLoopback(server)
  server.unref()
  try {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
    // Nobody else has a use for the name: whatever is left there can go.
    rmSync(file, { recursive: true, force: true })
    writeFileSync(file, `${port} ${words} ${folderNumber(dirname(file))}`, { mode: 0o600 })
  } catch {
    // A full disk keeps the app from being found, not from running.
  }
  return () => {
    if (readText(file).includes(words)) rmSync(file, { force: true })
    server.close()
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
