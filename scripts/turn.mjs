// Two starts at once would install packages and build in one folder. The second waits until the first has done it.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { linkSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join, relative } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { root } from './setup.mjs'

const NEW_MS = 1000

/**
 * Whoever listens there has its turn. That ends with its process, however that ends. It lies in this folder, where
 * no other user of the machine can take it, and has a short name: a long one would be refused.
 */
function place() {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\brisel-${createHash('sha256').update(root).digest('hex')}`
  }
  const notes = join(root, '.cache')
  mkdirSync(notes, { recursive: true })
  return relative(process.cwd(), join(notes, 'turn'))
}

/**
 * Does what holds the process up until it is done, with nobody else at it.
 * @param {() => void} work
 */
export async function inTurn(work) {
  const turn = createServer()
  while (!(await isOurs(turn))) await othersEnd()
  work()
  turn.close()
}

async function isOurs(turn) {
  try {
    await once(turn.listen(place()), 'listening')
    return true
  } catch (error) {
    // Where there can be no such thing, two starts at once are on their own.
    return error.code !== 'EADDRINUSE'
  }
}

/** Another start may have done so by now, and have its turn there: that one is put back. */
async function removeLeft(path) {
  const taken = `${path}-${process.pid}`
  try {
    renameSync(path, taken)
    if (Math.abs(Date.now() - statSync(taken).mtimeMs) < NEW_MS) linkSync(taken, path)
  } catch {
    // Somebody was quicker.
  }
  rmSync(taken, { force: true })
  await wait(NEW_MS / 10)
}

async function othersEnd() {
  const other = connect(place())
  try {
    await once(other, 'connect')
  } catch (error) {
    // Whoever was killed has left it behind. Otherwise it has just ended.
    if (error.code === 'ECONNREFUSED') await removeLeft(place())
    return
  }
  console.log('Another start is still installing packages or building. This one waits for it…')
  await once(other, 'close').catch(() => {})
}
