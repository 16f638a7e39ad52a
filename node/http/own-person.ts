import { readFileSync } from 'node:fs'
import type { Server, Socket } from 'node:net'

/** Connections over IPv4, and those that a program made over IPv6 to an address of IPv4. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6']
const ROOT = 0

/**
 * Turns away what other people's programs ask, before a word is read. Only Linux tells whose they are:
 * elsewhere everybody passes. Root is let in, since it can do everything anyway and passes on what comes
 * from outside a virtual machine.
 */
export function admitOwnPerson<Listening extends Server>(server: Listening): Listening {
  server.prependListener('connection', (socket: Socket) => {
    if (!mayBeOwnPerson(socket)) socket.destroy()
  })
  return server
}

function mayBeOwnPerson({ localAddress, localPort, remoteAddress, remotePort }: Socket): boolean {
  if (process.platform !== 'linux') return true
  const here = endOf(localAddress, localPort)
  const there = endOf(remoteAddress, remotePort)
  const rows = TABLES.flatMap(readRows)
  // Some containers have an empty table, which says nothing.
  if (!rows.some(({ local, remote }) => local.endsWith(here) && remote.endsWith(there))) return true
  const asker = rows.find(({ local, remote }) => local.endsWith(there) && remote.endsWith(here))
  // Whose program has left already counts as root's, and has no number any more.
  if (!asker || asker.inode === '0') return false
  return asker.user === ROOT || asker.user === process.getuid?.()
}

function readRows(table: string) {
  try {
    return readFileSync(table, 'latin1')
      .split('\n')
      .map((line) => {
        const columns = line.trim().split(/\s+/)
        const [, local = '', remote = ''] = columns
        return { local, remote, user: Number(columns[7]), inode: columns[9] ?? '0' }
      })
  } catch {
    return []
  }
}

/** As the tables write it: the address backwards, then the port. */
function endOf(address = '', port = 0): string {
  const bytes = address
    .replace(/^::ffff:/, '')
    .split('.')
    .map(Number)
  const hex = (value: number, digits: number) =>
    value.toString(16).toUpperCase().padStart(digits, '0')
  return `${bytes
    .reverse()
    .map((byte) => hex(byte, 2))
    .join('')}:${hex(port, 4)}`
}
