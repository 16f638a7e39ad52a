import { readdirSync, readFileSync } from 'node:fs'

const MS_A_TICK = 10

/** All that this process has started, but for the local server. Only Linux tells it. */
function children(): readonly string[] {
  const parents = new Map<string, string>()
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const [, parent] = /^PPid:\s*(\d+)$/m.exec(read(pid, 'status')) ?? []
    if (parent && !read(pid, 'cmdline').includes('brisel-server')) parents.set(pid, parent)
  }
  const isOurs = (pid: string | undefined): boolean =>
    pid !== undefined && (pid === String(process.pid) || isOurs(parents.get(pid)))
  return [...parents].filter(([, parent]) => isOurs(parent)).map(([pid]) => pid)
}

const sumOf = (value: (pid: string) => number): number =>
  children().reduce((sum, pid) => sum + value(pid), 0)

/** Their memory in megabytes. What processes share counts once. */
export const memoryOfChildren = (): number =>
  sumOf((pid) => Number(/^Pss:\s*(\d+)/m.exec(read(pid, 'smaps_rollup'))?.[1] ?? 0) / 1024)

/** For how many milliseconds they have worked. */
export const workOfChildren = (): number =>
  sumOf((pid) => {
    const [user = 0, system = 0] =
      read(pid, 'stat').split(') ').at(-1)?.split(' ').slice(11, 13) ?? []
    return (Number(user) + Number(system)) * MS_A_TICK
  })

function read(pid: string, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8')
  } catch {
    // It has ended meanwhile.
    return ''
  }
}
