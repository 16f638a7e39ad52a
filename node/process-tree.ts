import { type ChildProcess, execFile } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { AWAY_FROM_STRANGERS } from './programs'

const TASKKILL_TIMEOUT_MS = 4000

/** Ends a process and all it started, on Windows. False when the tool itself failed. */
export function taskkill(pid: number): Promise<boolean> {
  return new Promise((resolve) => {
    const options = { ...AWAY_FROM_STRANGERS, timeout: TASKKILL_TIMEOUT_MS, windowsHide: true }
    execFile('taskkill', ['/F', '/T', '/PID', String(pid)], options, (error) => resolve(!error))
  })
}

/** The child leads a process group of its own, so that one signal reaches what it started too. */
export async function killTree(
  child: ChildProcess,
  signal: 'SIGTERM' | 'SIGKILL',
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  if (child.pid === undefined) return
  if (platform === 'win32') {
    // No gentle form reaches a whole tree there. After its end the number may be another's.
    if (!hasExited(child) && !(await taskkill(child.pid))) child.kill(signal)
    return
  }
  try {
    process.kill(-child.pid, signal)
  } catch {
    child.kill(signal)
  }
}

const endingWithApp = new Set<ChildProcess>()
process.on('exit', () => {
  for (const child of endingWithApp) void killTree(child, 'SIGTERM')
})

/** A net below the orderly quit: when the app ends without one, its children are told to end too. */
export function endWithApp(child: ChildProcess): void {
  endingWithApp.add(child)
  child.once('exit', () => endingWithApp.delete(child))
}

export const hasExited = (child: ChildProcess): boolean =>
  child.pid === undefined || child.exitCode !== null || child.signalCode !== null

/** Waits for the child's exit, but no longer than the limit. */
export function untilExit(child: ChildProcess, limitMs: number): Promise<void> {
  if (hasExited(child)) return Promise.resolve()
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer)
      child.off('exit', done)
      resolve()
    }
    const timer = setTimeout(done, limitMs)
    child.on('exit', done)
  })
}

const STRAGGLER_GRACE_MS = 500
const GROUP_POLL_MS = 20

/** Whether anything is left of what the leader, a process of this number, has started. */
export function groupLives(pid: number): boolean {
  try {
    process.kill(-pid, 0)
    return true
  } catch {
    return false
  }
}

/** Waits for a group's end, but no longer than the limit. False when something is left of it. */
async function untilGroupEnds(pid: number, limitMs: number): Promise<boolean> {
  const end = performance.now() + limitMs
  while (groupLives(pid)) {
    if (performance.now() >= end) return false
    await sleep(GROUP_POLL_MS)
  }
  return true
}

/** Ends a group that another process has started. */
export async function endGroup(pid: number, graceMs: number): Promise<void> {
  const signal = (name: NodeJS.Signals) => {
    try {
      process.kill(-pid, name)
    } catch {
      // It is gone.
    }
  }
  signal('SIGTERM')
  if (!(await untilGroupEnds(pid, graceMs))) signal('SIGKILL')
}

/** Ends the child and everything in its group: first asked, then forced, each within its time. */
export async function endTree(
  child: ChildProcess,
  termGraceMs: number,
  killGraceMs: number,
): Promise<void> {
  const { pid } = child
  if (pid === undefined) return
  await killTree(child, 'SIGTERM')
  await untilExit(child, termGraceMs)
  if (hasExited(child) && process.platform !== 'win32') {
    // What the child started may still be closing, with the port in its hands.
    if (await untilGroupEnds(pid, STRAGGLER_GRACE_MS)) return
  }
  if (hasExited(child) && process.platform === 'win32') return
  await killTree(child, 'SIGKILL')
  await untilExit(child, killGraceMs)
}
