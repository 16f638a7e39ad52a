// Two starts at once would install packages and build in one folder. The second waits until the first has done it.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join, relative } from 'node:path'
import { root } from './setup.mjs'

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

async function othersEnd() {
  const other = connect(place())
  try {
    await once(other, 'connect')
  } catch (error) {
    // Whoever was killed has left it behind. Otherwise it has just ended.
    if (error.code === 'ECONNREFUSED') rmSync(place(), { force: true })
    return
  }
  console.log('Another start is still installing packages or building. This one waits for it…')
  await once(other, 'close').catch(() => {})
}
