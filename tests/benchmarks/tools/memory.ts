import { readdirSync, readFileSync } from 'node:fs'

/**
 * The memory in megabytes of all that this process has started, but for the local server. What
 * processes share counts once. Only Linux tells it.
 */
export function memoryOfChildren(): number {
  const parents = new Map<string, string>()
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const [, parent] = /^PPid:\s*(\d+)$/m.exec(read(pid, 'status')) ?? []
    if (parent && !read(pid, 'cmdline').includes('server')) parents.set(pid, parent)
  }
  const isOurs = (pid: string | undefined): boolean =>
    pid !== undefined && (pid === String(process.pid) || isOurs(parents.get(pid)))
  return [...parents]
    .filter(([, parent]) => isOurs(parent))
    .map(([pid]) => Number(/^Pss:\s*(\d+)/m.exec(read(pid, 'smaps_rollup'))?.[1] ?? 0) / 1024)
    .reduce((sum, each) => sum + each, 0)
}

function read(pid: string, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8')
  } catch {
    // It has ended meanwhile.
    return ''
  }
}
