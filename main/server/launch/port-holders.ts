import { execFile } from 'node:child_process'
import { readdir, readFile, readlink, stat } from 'node:fs/promises'
import { createServer } from 'node:net'
import { basename } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { groupLives, taskkill } from '../../../node/process-tree'
import { AWAY_FROM_STRANGERS } from '../../../node/programs'
import { SERVER_HOST } from '../server-health'

const run = (command: string, args: readonly string[], timeout: number): Promise<string> =>
  new Promise((resolve) => {
    const limits = { timeout, windowsHide: true, maxBuffer: 16 * 1024 * 1024 }
    // A listing that ends with an error may still have told something.
    execFile(command, args, { ...AWAY_FROM_STRANGERS, ...limits }, (_error, stdout) =>
      resolve(stdout),
    )
  })

/** The listening processes in a `netstat -ano` table. Its state column is translated: never read. */
export function parseNetstat(table: string, port: number): readonly number[] {
  return table.split('\n').flatMap((line) => {
    const columns = line.trim().split(/\s+/)
    const [protocol = '', local = '', remote = ''] = columns
    const listens =
      columns.length >= 5 &&
      protocol.toUpperCase().startsWith('TCP') &&
      local.endsWith(`:${port}`) &&
      (remote === '0.0.0.0:0' || remote === '[::]:0')
    const pid = Number(columns.at(-1))
    return listens && pid > 0 ? [pid] : []
  })
}

/** The sockets that listen on a port, by their numbers, in the system's own tables. */
function parseListeningSockets(table: string, port: number): readonly string[] {
  const LISTENING = '0A'
  const suffix = `:${port.toString(16).toUpperCase().padStart(4, '0')}`
  return table.split('\n').flatMap((line) => {
    const columns = line.trim().split(/\s+/)
    const [, local = '', , state] = columns
    const socket = columns[9]
    return state === LISTENING && local.endsWith(suffix) && socket ? [socket] : []
  })
}

/** For a Linux without `lsof`: whose open files are the listening sockets. */
async function readHoldersFromProc(port: number): Promise<readonly number[]> {
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'utf8').catch(() => '')),
  )
  const sockets = new Set(
    tables.flatMap((table) => parseListeningSockets(table, port)).map((id) => `socket:[${id}]`),
  )
  const pids = (await readdir('/proc')).map(Number).filter((pid) => pid > 0)
  const holds = await Promise.all(
    pids.map(async (pid) => {
      // Other people's processes and ended ones can't be read.
      const files = await readdir(`/proc/${pid}/fd`).catch(() => [])
      const targets = files.map((file) => readlink(`/proc/${pid}/fd/${file}`).catch(() => ''))
      return (await Promise.all(targets)).some((target) => sockets.has(target))
    }),
  )
  return pids.filter((_, at) => holds[at])
}

async function askLsof(port: number): Promise<readonly number[]> {
  const listing = await run('lsof', ['-ti', `tcp:${port}`, '-sTCP:LISTEN'], 3000)
  return listing
    .split('\n')
    .map(Number)
    .filter((pid) => pid > 0)
}

/** The processes that listen on a TCP port. Empty also when nothing could be found out. */
export async function findPortHolders(port: number): Promise<readonly number[]> {
  if (await isPortFree(port)) return []
  if (process.platform === 'win32') {
    return [...new Set(parseNetstat(await run('netstat', ['-ano'], 4000), port))]
  }
  const pids = await askLsof(port)
  return pids.length === 0 && process.platform === 'linux' ? readHoldersFromProc(port) : pids
}

/** Whether a process is this person's. Root may end everybody's, so there the process itself must tell. */
async function isOfPerson(pid: number): Promise<boolean> {
  if (process.platform === 'linux') {
    const found = await stat(`/proc/${pid}`).catch(() => null)
    return found?.uid === process.getuid?.()
  }
  return signal(pid, 0)
}

/** Whether a process of this person's listens on a port. The system shows few people those of others. */
export async function isHeldByPerson(port: number): Promise<boolean> {
  const holders = await findPortHolders(port)
  return (await Promise.all(holders.map(isOfPerson))).includes(true)
}

async function commandLine(pid: number): Promise<readonly string[]> {
  if (process.platform === 'linux') {
    const text = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
    return text.split('\0')
  }
  if (process.platform === 'win32') {
    const query = `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`
    const text = await run('powershell', ['-NoProfile', '-Command', query], 4000)
    return [...text.matchAll(/"([^"]*)"|[^\s"]+/g)].map((part) => part[1] ?? part[0])
  }
  // Arguments come unquoted: a blank inside a path is not followed by a slash or a hyphen.
  const text = await run('ps', ['-ww', '-o', 'command=', '-p', String(pid)], 3000)
  return text.trim().split(/\s+(?=[-/])/)
}

/** Whether a process group lives that such a command leads. What outlived its leader is still its group. */
export async function groupRuns(leader: number, command: RegExp): Promise<boolean> {
  if (process.platform === 'win32' || !groupLives(leader)) return false
  const line = (await commandLine(leader)).join(' ').trim()
  return line === '' || command.test(line)
}

const SERVER_PROGRAM = /^brisel-server(\.[a-z]+)?$/i

/**
 * Whether a command line runs a local server: as a program of its own, or as the script of an
 * interpreter. A name further back is only somebody's argument.
 */
export function runsLocalServer(args: readonly string[]): boolean {
  const [program = '', ...rest] = args
  const script = rest.find((arg) => !arg.startsWith('-')) ?? ''
  return [program, script].some((path) => SERVER_PROGRAM.test(basename(path.replaceAll('\\', '/'))))
}

/**
 * For whom a local server was started. Null where no such process runs, and on Windows, which shows
 * nobody another process's environment.
 */
export async function ownerOfServer(pid: number): Promise<string | null> {
  if (pid === 0 || process.platform === 'win32' || !groupLives(pid)) return null
  if (!runsLocalServer(await commandLine(pid))) return null
  const environment =
    process.platform === 'linux'
      ? await readFile(`/proc/${pid}/environ`, 'utf8').catch(() => '')
      : await run('ps', ['eww', '-o', 'command=', '-p', String(pid)], 3000)
  return /\bBRISEL_SERVER_OWNER=(\w+)/.exec(environment)?.[1] ?? null
}

/** The local servers among the processes that listen on a port. Other programs are not ours to end. */
async function findServersOnPort(port: number): Promise<readonly number[]> {
  const pids = await findPortHolders(port)
  const ours = await Promise.all(pids.map(async (pid) => runsLocalServer(await commandLine(pid))))
  return pids.filter((_, at) => ours[at])
}

function signal(pid: number, name: 'SIGTERM' | 'SIGKILL' | 0): boolean {
  try {
    return process.kill(pid, name)
  } catch {
    return false
  }
}

/** Ends the local servers that listen on a port, and tells which processes it went after. */
export async function killProcessOnPort(
  port: number,
  how: 'SIGTERM' | 'SIGKILL' = 'SIGTERM',
): Promise<readonly number[]> {
  const pids = await findServersOnPort(port)
  if (process.platform === 'win32') {
    await Promise.all(pids.map(taskkill))
    return pids
  }
  return pids.filter((pid) => signal(pid, how))
}

const listenOnce = (port: number): Promise<number> =>
  new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () => resolve(0))
    probe.listen({ port, host: SERVER_HOST, exclusive: true }, () => {
      const address = probe.address()
      const bound = typeof address === 'object' && address !== null ? address.port : 0
      probe.close(() => resolve(bound))
    })
  })

/** A port that the system says is free, or 0. */
export const findFreePort = (): Promise<number> => listenOnce(0)

/** Asking for the port is a thousand times quicker than asking who has it. */
export const isPortFree = async (port: number): Promise<boolean> => (await listenOnce(port)) !== 0

/** Waits until the port can be had, but no longer than the limit. */
async function untilPortFree(port: number, limitMs: number): Promise<boolean> {
  const deadline = Date.now() + limitMs
  while (!(await isPortFree(port))) {
    if (Date.now() >= deadline) return false
    await sleep(50)
  }
  return true
}

/** A server may be saving its work. */
const TERM_GRACE_MS = 6000
const KILL_GRACE_MS = 1500

/** Ends the local servers on a port and waits for it to be free. False when it stays taken. */
export async function endServersOnPort(port: number): Promise<boolean> {
  const ended = await killProcessOnPort(port)
  if (ended.length === 0) return isPortFree(port)
  if (await untilPortFree(port, TERM_GRACE_MS)) return true
  await killProcessOnPort(port, 'SIGKILL')
  return untilPortFree(port, KILL_GRACE_MS)
}
